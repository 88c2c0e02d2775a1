import { base64ToBytes, isFiniteNumber } from "@velmora/format";
import { VelmoraFileBridge } from "@velmora/platform/fileBridge";
import type { PhotoRecord } from "@velmora/platform/fileBridgeContract";
import { pickLocalImageFile } from "./pickFile";
import { type PickResult, runPick } from "./pickResult";

export interface PickedPhoto {
  name: string;
  mimeType: "image/png" | "image/webp" | "image/jpeg";
  base64: string;
  width?: number;
  height?: number;
  byteLength: number;
}

const COUNT = { standard: 5, min: 1, max: 5 };
const EDGE = { standard: 1600, min: 320, max: 4096 };
const GALLERY_FAILED = "打开系统多图选择器失败。";

function limited(value: number, { standard, min, max }: typeof COUNT): number {
  return Math.min(max, Math.max(min, Math.floor(value || standard)));
}

function positive(value: number | undefined): number | undefined {
  return isFiniteNumber(value) && value > 0 ? Math.round(value) : undefined;
}

function photoType(mimeType: string, name: string): PickedPhoto["mimeType"] {
  const declared = mimeType.replace(/;.*/, "").trim().toLowerCase();
  if (declared === "image/png" || declared === "image/webp") return declared;
  if (declared === "image/jpeg" || declared === "image/jpg") return "image/jpeg";
  if (/\.png$/i.test(name)) return "image/png";
  return /\.webp$/i.test(name) ? "image/webp" : "image/jpeg";
}

function toPhoto(record: PhotoRecord, position: number): PickedPhoto | undefined {
  if (!record.bytesBase64) return undefined;
  const name = record.name?.trim() || record.fileName?.trim() || `photo-${position + 1}.jpg`;
  const [width, height] = [positive(record.width), positive(record.height)];
  return {
    name,
    mimeType: photoType(record.mimeType ?? "", name),
    base64: record.bytesBase64,
    ...(width && { width }),
    ...(height && { height }),
    byteLength: positive(record.byteLength) ?? base64ToBytes(record.bytesBase64).length,
  };
}

function toPhotos(records: PhotoRecord[], maxCount: number): { photos: PickedPhoto[] } | undefined {
  const photos = records.flatMap((record, position) => toPhoto(record, position) ?? []);
  return photos.length > 0 ? { photos: photos.slice(0, maxCount) } : undefined;
}

export function hasNativeImagePicker(): boolean {
  const { pickImages, pickImage, pickDocument } = VelmoraFileBridge;
  return (pickImages ?? pickImage ?? pickDocument) !== undefined;
}

export function hasNativePhotoCapture(): boolean {
  return VelmoraFileBridge.capturePhoto !== undefined;
}

export async function captureLocalPhoto(
  maxEdge = EDGE.standard,
): Promise<PickResult<{ photo: PickedPhoto }>> {
  const { capturePhoto } = VelmoraFileBridge;
  if (!capturePhoto) {
    return { status: "unsupported", message: "当前运行环境暂不支持直接拍照，请改用相册选图。" };
  }
  return runPick({
    call: () => capturePhoto(limited(maxEdge, EDGE)),
    read(record: PhotoRecord) {
      const photo = toPhoto(record, 0);
      return photo && { photo };
    },
    unreadable: "未能保存拍摄的图片，请重试。",
    failed: "打开系统相机失败，请重试。",
  });
}

/** Whether the system may end our process behind the camera or a picker. */
export function mayLosePhotos(): boolean {
  return VelmoraFileBridge.takeInterruptedPhotos !== undefined;
}

/** Photos that were taken or picked while our process had ended. */
export async function takeInterruptedPhotos(maxEdge = EDGE.standard): Promise<PickedPhoto[]> {
  const answer = await VelmoraFileBridge.takeInterruptedPhotos?.(limited(maxEdge, EDGE));
  return answer?.status === "picked" ? (toPhotos(answer.items, COUNT.max)?.photos ?? []) : [];
}

type GalleryResult = PickResult<{ photos: PickedPhoto[] }>;

async function pickOneImageFile(): Promise<GalleryResult> {
  const file = await pickLocalImageFile();
  if (file.status !== "picked") return file;
  return runPick({
    call: async () => file,
    read: (record: PhotoRecord) => toPhotos([record], 1),
    unreadable: "读取图片数据为空，请重试。",
    failed: GALLERY_FAILED,
  });
}

export function pickLocalImages(
  maxCount = COUNT.standard,
  maxEdge = EDGE.standard,
): Promise<GalleryResult> {
  const { pickImages } = VelmoraFileBridge;
  if (!pickImages) return pickOneImageFile();
  const count = limited(maxCount, COUNT);
  return runPick({
    call: () => pickImages(count, limited(maxEdge, EDGE)),
    read: ({ items }: { items: PhotoRecord[] }) => toPhotos(items, count),
    unreadable: "未能读取所选图片，请重试。",
    failed: GALLERY_FAILED,
  });
}
