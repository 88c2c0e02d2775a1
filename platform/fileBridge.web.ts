/*
 * Picks, converts and downloads files with the browser's own means and offers them as a
 * `FileBridge`. The pickers share one route through a temporary file input; what it yields is
 * either read unchanged or redrawn as a JPEG, and travels on as Base64. Dropped files arrive by
 * address instead: `consumePendingInboundUrl` gives the address once, and `readInboundFile` then
 * takes the file it stands for. A rejection inside a wrapped method reaches the caller as an error
 * answer without a message.
 */
import { base64ToBytes, bytesToBase64 } from "@velmora/format";
import { takeDroppedFile, takePendingAddress } from "./droppedFiles.web";
import {
  type Answer,
  CANCELED,
  FILE_TOO_LARGE,
  type FileBridge,
  type FileRecord,
  MAX_FILE_BYTES,
  type OutgoingFile,
  PHOTO_QUALITY,
  type PhotoRecord,
  withoutSystemErrors,
} from "./fileBridgeContract";
import { safeFileName, withEnding } from "./fileNames";

type Chooser = Partial<Pick<HTMLInputElement, "accept" | "multiple" | "capture">>;

function chooseFiles(chooser: Chooser): Promise<File[]> {
  const input = Object.assign(document.createElement("input"), { type: "file", hidden: true });
  document.body.append(Object.assign(input, chooser));
  return new Promise<File[]>((resolve) => {
    input.onchange = () => resolve(Array.from(input.files ?? []));
    // Closing the chooser fires no `change`. Without this the promise would stay pending and the
    // input would never leave the document.
    input.oncancel = () => resolve([]);
    input.click();
  }).finally(() => input.remove());
}

const base64Of = async (blob: Blob) => bytesToBase64(new Uint8Array(await blob.arrayBuffer()));

async function readFile(file: File): Promise<Answer<FileRecord>> {
  if (file.size > MAX_FILE_BYTES) return FILE_TOO_LARGE;
  return { status: "picked", fileName: file.name, bytesBase64: await base64Of(file) };
}

async function pickFile(chooser: Chooser): Promise<Answer<FileRecord>> {
  const [file] = await chooseFiles(chooser);
  return file ? readFile(file) : CANCELED;
}

function fitWithin(size: { width: number; height: number }, maxEdge: number) {
  // The longer edge decides, and the cap of 1 keeps small images from being enlarged: 4000 × 3000
  // with a `maxEdge` of 1000 gives 0.25, so 1000 × 750.
  const scale = Math.min(1, maxEdge / Math.max(size.width, size.height));
  // A very thin image could round to 0, which leaves nothing to encode: an edge of 1 at scale 0.2
  // stays 1.
  const scaled = (edge: number) => Math.max(1, Math.round(edge * scale));
  return { width: scaled(size.width), height: scaled(size.height) };
}

async function toJpeg(file: File, maxEdge: number): Promise<PhotoRecord> {
  const image = await createImageBitmap(file);
  const { width, height } = fitWithin(image, maxEdge);
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d");
  if (!context) throw new Error("No canvas to draw on.");
  // JPEG has no transparency, and dark writing on black cannot be read.
  context.fillStyle = "#FFFFFF";
  context.fillRect(0, 0, width, height);
  context.drawImage(image, 0, 0, width, height);
  image.close();
  const jpeg = await canvas.convertToBlob({ type: "image/jpeg", quality: PHOTO_QUALITY });
  const name = withEnding(file.name, ".jpg");
  return { name, mimeType: jpeg.type, bytesBase64: await base64Of(jpeg), width, height };
}

async function pickImages(
  maxCount: number,
  maxEdge: number,
): Promise<Answer<{ items: PhotoRecord[] }>> {
  const files = await chooseFiles({ accept: "image/*", multiple: maxCount > 1 });
  if (files.length === 0) return CANCELED;
  // `multiple` sets no upper limit, so the surplus is cut here. The results keep the order of the
  // files, and one that cannot be decoded fails the whole pick.
  const items = await Promise.all(files.slice(0, maxCount).map((file) => toJpeg(file, maxEdge)));
  return { status: "picked", items };
}

async function capturePhoto(maxEdge: number): Promise<Answer<PhotoRecord>> {
  // `capture` is only a hint: a browser without support for it opens its ordinary chooser.
  const [file] = await chooseFiles({ accept: "image/*", capture: "environment" });
  return file ? { status: "picked", ...(await toJpeg(file, maxEdge)) } : CANCELED;
}

async function readInboundFile(address: string): Promise<Answer<FileRecord>> {
  // Taking removes the entry, so a second read of the same address ends in the error answer.
  const file = takeDroppedFile(address);
  return file ? readFile(file) : { status: "error" };
}

const DOWNLOAD_LIFETIME_MS = 60_000;

async function download({ fileName, mimeType, text = "", bytesBase64 }: OutgoingFile) {
  const content = bytesBase64 ? base64ToBytes(bytesBase64) : text;
  const href = URL.createObjectURL(new Blob([content], { type: mimeType }));
  Object.assign(document.createElement("a"), { href, download: safeFileName(fileName) }).click();
  // The browser may still be reading the blob after the click returns, so its address is released
  // only later.
  setTimeout(() => URL.revokeObjectURL(href), DOWNLOAD_LIFETIME_MS);
  return { status: "shared" } as const;
}

export const VelmoraFileBridge: FileBridge = {
  pickDocument: withoutSystemErrors(() => pickFile({})),
  pickImage: withoutSystemErrors(() => pickFile({ accept: "image/*" })),
  pickImages: withoutSystemErrors(pickImages),
  capturePhoto: withoutSystemErrors(capturePhoto),
  readInboundFile: withoutSystemErrors(readInboundFile),
  shareFile: withoutSystemErrors(download),
  consumePendingInboundUrl: async () => takePendingAddress(),
  // No `getAppVersionInfo`: a browser has no installed package, and so never looks for updates unasked.
  async triggerSelectionHaptic() {
    navigator.vibrate?.(8);
  },
};
