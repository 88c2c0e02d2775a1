import { VelmoraFileBridge } from "@velmora/platform/fileBridge";
import type { FileBridge, OutgoingFile } from "@velmora/platform/fileBridgeContract";
import { shareText } from "@velmora/platform/textShare";
import { failureText } from "./pickResult";

export interface FileShareRequest extends OutgoingFile {
  format: string;
}

/** "launched": the share panel opened, and the receiving application completes the saving. */
export type FileShareResult =
  { ok: true; status: "shared" | "launched" | "canceled" } | { ok: false; message: string };

const BINARY_LABELS = [
  [".pptx", "PPTX"],
  [".pdf", "PDF"],
  [".zip", "ZIP"],
  [".tessun", ".tessun"],
] as const;

async function shareAsText(request: FileShareRequest): Promise<FileShareResult> {
  const name = request.fileName.trim().toLowerCase();
  if (request.mimeType === "text/html" || /\.html?$/.test(name)) {
    return {
      ok: false,
      message:
        "当前环境尚未接入系统文件附件分享，无法将 HTML 独立播放器作为文件发送，请改选 Stage 数据文件 (JSON) 或在完整安装包中导出。",
    };
  }
  if (request.text === undefined) {
    const label =
      BINARY_LABELS.find(([ending]) => name.endsWith(ending))?.[1] ?? request.format.toUpperCase();
    return {
      ok: false,
      message: `当前环境不支持直接分享二进制 ${label} 文件附件，请先导出 JSON / Markdown，或在完整安装包中使用文件分享。`,
    };
  }
  try {
    return { ok: true, status: await shareText(request.fileName, request.text) };
  } catch (failure) {
    return { ok: false, message: failureText(failure, "调用系统分享失败。") };
  }
}

export function hasNativeFileShare(): boolean {
  return VelmoraFileBridge.shareFile !== undefined;
}

export function shareExportFilePayload(request: FileShareRequest): Promise<FileShareResult> {
  return shareThrough(VelmoraFileBridge.shareFile, request);
}

/** The pieces take the place of the request's text. */
export function shareTextPieces(request: FileShareRequest, pieces: readonly string[]) {
  const share = VelmoraFileBridge.shareTextPieces;
  if (share) return shareThrough((file) => share(file, pieces), request);
  return shareExportFilePayload({ ...request, text: pieces.join("") });
}

async function shareThrough(
  shareFile: FileBridge["shareFile"],
  request: FileShareRequest,
): Promise<FileShareResult> {
  if (!shareFile) return shareAsText(request);
  const { fileName, mimeType, text, bytesBase64 } = request;
  try {
    const answer = await shareFile({
      fileName,
      mimeType,
      ...(text !== undefined && { text }),
      ...(bytesBase64 !== undefined && { bytesBase64 }),
    });
    if (answer.status !== "error") return { ok: true, status: answer.status };
    return { ok: false, message: answer.message || "系统文件分享未完成，请重试。" };
  } catch (failure) {
    return { ok: false, message: failureText(failure, "系统文件分享失败。") };
  }
}
