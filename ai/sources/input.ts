/*
 * Reference material is brought into one normalized shape here, and a fingerprint is derived from
 * that shape. Raw input goes straight to the normalizer, while a file first has its kind inferred
 * from its name or MIME type. Material that fails validation throws an AiApiError with status 400,
 * and the two functions that work on whole files turn any such failure into null or into a result
 * with a message. The fingerprint is taken after normalization, so differences that normalization
 * removes do not count.
 */
import { utf8Bytes } from "@velmora/format";
import type { AiSourceFile } from "@velmora/model";
import { digestOf } from "@velmora/platform/digest";
import { decodeUtf8FromBase64, decodeUtf8FromBase64Async } from "@/device/files/decodeText";
import { AiApiError } from "../service/errors";

export const MAX_PHOTOS = 5;

interface SourceImage {
  name: string;
  mimeType: string;
  dataBase64: string;
  width?: number;
  height?: number;
}

/** Reference material as it is sent for parsing. */
export type AiSourceInput =
  | { kind: "text" | "markdown"; name: string; text: string }
  | { kind: "docx" | "pdf"; name: string; dataBase64: string }
  | { kind: "images"; name: string; images: SourceImage[] };

export interface RawSourceInput {
  kind: AiSourceInput["kind"];
  name: string;
  text?: string;
  dataBase64?: string;
  images?: SourceImage[];
}

export type PreparedAiSourceFile =
  { ok: true; file: AiSourceFile; fingerprint: string } | { ok: false; message: string };

const MIME_TYPES = {
  pdf: "application/pdf",
  docx: "application/vnd.openxmlformats-officedocument.wordprocessingml.document",
  markdown: "text/markdown",
  text: "text/plain",
};

/**
 * The order decides when name and type disagree, because the first row that matches on either
 * wins. "notes.md" with the type "application/pdf" is therefore taken as pdf.
 */
const KIND_SIGNS = [
  ["pdf", /\.pdf$/i, /pdf/i],
  ["docx", /\.docx$/i, /wordprocessingml/i],
  ["markdown", /\.(?:md|markdown)$/i, /markdown/i],
] as const;

const SUPPORTED_NAME = /(?:^|\.)(?:txt|md|markdown|docx|pdf)$/i;

function inferJorAiSourceKind(fileName: string, mimeType = ""): keyof typeof MIME_TYPES {
  const sign = KIND_SIGNS.find(
    ([, name, type]) => name.test(fileName.trim()) || type.test(mimeType),
  );
  return sign?.[0] ?? "text";
}

const invalid = (message: string) => new AiApiError(message, 400, "SOURCE_INVALID");
/**
 * Missing, zero, negative and NaN sizes become undefined, and 1200.6 becomes 1201.
 */
const pixels = (size: number | undefined) => (size && size > 0 ? Math.round(size) : undefined);

function normalizeImages(images: SourceImage[]): SourceImage[] {
  if (images.length === 0) throw invalid("请至少选择 1 张图片后再上传。");
  if (images.length > MAX_PHOTOS) throw invalid("单次最多只能上传 5 张图片。");
  return images.map(({ name, mimeType, dataBase64, width, height }, index) => {
    if (!dataBase64) throw invalid(`第 ${index + 1} 张图片内容无效，请重新选择。`);
    return {
      name: name.trim() || `photo-${index + 1}.jpg`,
      mimeType,
      dataBase64,
      width: pixels(width),
      height: pixels(height),
    };
  });
}

/**
 * Text that is given wins over the bytes, even when it is empty, so "" is rejected instead of
 * being decoded from dataBase64. Leading byte order marks are removed, but other white space
 * stays: trimming only serves the test for emptiness.
 */
export function normalizeAiSourceInput(raw: RawSourceInput): AiSourceInput {
  const { kind, dataBase64 = "" } = raw;
  const name = raw.name.trim() || "未命名资料";
  if (kind === "images") return { kind, name, images: normalizeImages(raw.images ?? []) };
  if (kind === "docx" || kind === "pdf") {
    if (!dataBase64) throw invalid("资料文件字节无效，无法解析。");
    return { kind, name, dataBase64 };
  }
  const text = (raw.text ?? decodeUtf8FromBase64(dataBase64)).replace(/^\uFEFF+/, "");
  if (!text.trim()) throw invalid("文本资料内容为空，无法解析。");
  return { kind, name, text };
}

/** Two inputs with the same fingerprint are the same material. */
export function computeAiSourceFingerprint(input: AiSourceInput): Promise<string> {
  const text = "text" in input ? input.text : null;
  const data = "dataBase64" in input ? input.dataBase64 : null;
  // Image sizes are left out, so the same bytes with other dimensions keep their fingerprint. The
  // other kinds add no fifth element to the array.
  const images =
    input.kind === "images"
      ? [input.images.map(({ name, mimeType, dataBase64 }) => ({ name, mimeType, dataBase64 }))]
      : [];
  return digestOf(utf8Bytes(JSON.stringify([input.kind, input.name, text, data, ...images])));
}

export function normalizeAiSourceFile({ name, mimeType, text, bytesBase64 }: AiSourceFile) {
  const kind = inferJorAiSourceKind(name, mimeType);
  return normalizeAiSourceInput({ kind, name, text, dataBase64: bytesBase64 });
}

/** Null for a file that cannot be used. */
export async function computeJorAiSourceFileFingerprint(
  file: AiSourceFile,
): Promise<string | null> {
  try {
    // The await keeps a rejected digest inside the try, where it becomes null like a validation
    // error.
    return await computeAiSourceFingerprint(normalizeAiSourceFile(file));
  } catch {
    return null;
  }
}

export async function preparePickedAiSourceFile(
  name: string,
  bytesBase64: string,
): Promise<PreparedAiSourceFile> {
  // This has to come first, since kind inference falls back to text for an ending it does not
  // know.
  if (!SUPPORTED_NAME.test(name.trim())) {
    return { ok: false, message: "仅支持 .txt、.md、.markdown、.docx 或 .pdf 格式的参考资料。" };
  }
  try {
    const mimeType = MIME_TYPES[inferJorAiSourceKind(name)];
    // Decoding here, asynchronously, spares the normalizer its synchronous decoding, which runs
    // only when text is absent.
    const text = mimeType.startsWith("text/")
      ? await decodeUtf8FromBase64Async(bytesBase64)
      : undefined;
    const input = normalizeAiSourceFile({ name, mimeType, text, bytesBase64 });
    // The file keeps the normalized name and text, so fingerprinting it again later gives the same
    // value as the one returned here.
    const content = "text" in input ? { text: input.text } : { bytesBase64 };
    const file = { name: input.name, mimeType, ...content };
    return { ok: true, file, fingerprint: await computeAiSourceFingerprint(input) };
  } catch (error) {
    const message = error instanceof Error ? error.message : "无法读取所选参考资料内容。";
    return { ok: false, message };
  }
}
