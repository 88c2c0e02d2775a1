import { VelmoraFileBridge } from "@velmora/platform/fileBridge";
import type { Answer, FileRecord, SizeLimit } from "@velmora/platform/fileBridgeContract";
import { type PickResult, runPick } from "./pickResult";

export type NativePickResult = PickResult<{ fileName: string; bytesBase64: string }>;

const DEFAULT_DOCUMENT_NAME = "imported.tessun";

async function pickFile(
  call: (() => Promise<Answer<FileRecord>>) | undefined,
  defaultName: string,
  unsupported: string,
): Promise<NativePickResult> {
  if (!call) return { status: "unsupported", message: unsupported };
  return runPick({
    call,
    read: ({ fileName, bytesBase64 }: FileRecord) =>
      bytesBase64 ? { fileName: fileName?.trim() || defaultName, bytesBase64 } : undefined,
    unreadable: "未能读取所选文件，请重试。",
    failed: "打开系统文件选择器失败。",
  });
}

export function hasNativeFilePicker(): boolean {
  return VelmoraFileBridge.pickDocument !== undefined;
}

export function pickLocalImportFile(): Promise<NativePickResult> {
  return pickFile(
    VelmoraFileBridge.pickDocument,
    DEFAULT_DOCUMENT_NAME,
    "当前运行环境尚未接入系统文件选择器，请改用「粘贴文本」或「文件链接」导入。",
  );
}

export function pickLocalImageFile(limit?: SizeLimit): Promise<NativePickResult> {
  const { pickImage, pickDocument } = VelmoraFileBridge;
  return pickFile(
    pickImage ? () => pickImage(limit) : pickDocument,
    "image.jpg",
    "当前运行环境尚未接入系统图片选择器。",
  );
}

export function readLocalInboundFile(address: string): Promise<NativePickResult> {
  const { readInboundFile } = VelmoraFileBridge;
  return pickFile(
    readInboundFile && (() => readInboundFile(address)),
    DEFAULT_DOCUMENT_NAME,
    "当前运行环境尚未接入外部文件读取能力，请改用应用内「导入文件」。",
  );
}

export async function consumePendingNativeInboundUrl(): Promise<string | null> {
  const url = await VelmoraFileBridge.consumePendingInboundUrl?.().catch(() => null);
  return url?.trim() || null;
}
