import { estimateBase64ByteLength, isRecord } from "@velmora/format";
import { applicationId, nativeApplicationVersion, nativeBuildVersion } from "expo-application";
import { getDocumentAsync } from "expo-document-picker";
import { Directory, File, Paths } from "expo-file-system";
import { selectionAsync } from "expo-haptics";
import { ImageManipulator, SaveFormat } from "expo-image-manipulator";
import {
  getPendingResultAsync,
  type ImagePickerAsset,
  launchCameraAsync,
  launchImageLibraryAsync,
  requestCameraPermissionsAsync,
} from "expo-image-picker";
import { clearSharedPayloads, getSharedPayloads, shareAsync } from "expo-sharing";
import { BUILD_SETTINGS } from "./buildSettings";
import { utf8BytesAsync } from "./bytes";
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
  type SizeLimit,
  withoutSystemErrors,
} from "./fileBridgeContract";
import { fileNameOfAddress, isForeignFileAddress, safeFileName, withEnding } from "./fileNames";
import { giveTurn } from "./turn";

const packageName = applicationId ?? BUILD_SETTINGS.applicationId;

/** Pickers leave a copy in the cache, which is of no use once it has been read. */
function discard(uri: string): void {
  try {
    new File(uri).delete();
  } catch {
    // The system empties the cache when it needs the room.
  }
}

async function readFile(
  uri: string,
  fileName?: string,
  limit?: SizeLimit,
): Promise<Answer<FileRecord>> {
  const file = new File(uri);
  if (limit && file.size > limit.maxBytes) return { status: "error", message: limit.message };
  if (file.size > MAX_FILE_BYTES) return FILE_TOO_LARGE;
  const bytesBase64 = await file.base64();
  // Taking over a text of megabytes is work enough for one task.
  await giveTurn();
  return { status: "picked", fileName, bytesBase64 };
}

async function toJpeg(asset: ImagePickerAsset, maxEdge: number): Promise<PhotoRecord> {
  const context = ImageManipulator.manipulate(asset.uri, { maxWidth: maxEdge, maxHeight: maxEdge });
  try {
    const image = await context.renderAsync();
    const saved = await image.saveAsync({
      format: SaveFormat.JPEG,
      compress: PHOTO_QUALITY,
      base64: true,
    });
    image.release();
    discard(saved.uri);
    const bytesBase64 = saved.base64 ?? "";
    return {
      name: asset.fileName ? withEnding(asset.fileName, ".jpg") : undefined,
      mimeType: "image/jpeg",
      bytesBase64,
      byteLength: estimateBase64ByteLength(bytesBase64),
      width: saved.width,
      height: saved.height,
    };
  } finally {
    context.release();
    discard(asset.uri);
  }
}

async function pickDocument(): Promise<Answer<FileRecord>> {
  // Mind-map files have no registered types, so any filter would grey them out.
  const asset = (await getDocumentAsync({ type: "*/*", copyToCacheDirectory: false })).assets?.[0];
  return asset ? readFile(asset.uri, asset.name) : CANCELED;
}

/** What every device of a shared map can show. A camera's HEIC, for one, is converted. */
const PORTABLE_IMAGE_TYPE = /^image\/(jpeg|png|webp|gif)$/;
const CONVERTED_IMAGE_EDGE = 4096;

async function pickImage(limit?: SizeLimit): Promise<Answer<FileRecord>> {
  const asset = (await launchImageLibraryAsync({ mediaTypes: "images", quality: 1 })).assets?.[0];
  if (!asset) return CANCELED;
  const subtype = PORTABLE_IMAGE_TYPE.exec(asset.mimeType ?? "")?.[1];
  if (!subtype) {
    const { name, bytesBase64 } = await toJpeg(asset, CONVERTED_IMAGE_EDGE);
    return { status: "picked", fileName: name, bytesBase64 };
  }
  // Callers tell the type from the name's ending.
  const fileName = withEnding(asset.fileName ?? "image", `.${subtype}`);
  return readFile(asset.uri, fileName, limit).finally(() => discard(asset.uri));
}

/** One at a time: a decoded photo takes some fifty megabytes. */
async function toJpegs(assets: ImagePickerAsset[], maxEdge: number) {
  const items: PhotoRecord[] = [];
  for (const asset of assets) items.push(await toJpeg(asset, maxEdge));
  return { status: "picked", items } as const;
}

async function pickImages(
  maxCount: number,
  maxEdge: number,
): Promise<Answer<{ items: PhotoRecord[] }>> {
  const { assets } = await launchImageLibraryAsync({
    mediaTypes: "images",
    quality: 1,
    allowsMultipleSelection: maxCount > 1,
    selectionLimit: maxCount,
  });
  return assets ? toJpegs(assets.slice(0, maxCount), maxEdge) : CANCELED;
}

/** The camera's file has a random name that would tell the user nothing. */
const unnamed = (asset: ImagePickerAsset) => ({ ...asset, fileName: null });

async function capturePhoto(maxEdge: number): Promise<Answer<PhotoRecord>> {
  if (!(await requestCameraPermissionsAsync()).granted) {
    return { status: "error", message: "未获得相机权限，请在系统设置中开启，或改用相册选图。" };
  }
  try {
    const asset = (await launchCameraAsync({ mediaTypes: "images", quality: 1 })).assets?.[0];
    return asset ? { status: "picked", ...(await toJpeg(unnamed(asset), maxEdge)) } : CANCELED;
  } catch (failure) {
    if (!isRecord(failure) || failure.code !== "ERR_MISSING_ACTIVITY_TO_HANDLE_INTENT")
      throw failure;
    return { status: "error", message: "未找到可用的相机，请改用相册选图。" };
  }
}

async function takeInterruptedPhotos(maxEdge: number): Promise<Answer<{ items: PhotoRecord[] }>> {
  const result = await getPendingResultAsync();
  const assets = result && "assets" in result ? result.assets : null;
  return assets ? toJpegs(assets.map(unnamed), maxEdge) : CANCELED;
}

async function readInboundFile(address: string): Promise<Answer<FileRecord>> {
  if (!isForeignFileAddress(address, packageName)) {
    return { status: "error", message: "无法读取该位置的文件，请改用应用内「导入文件」。" };
  }
  return readFile(address, fileNameOfAddress(address) ?? "imported");
}

const OUTGOING_LIFETIME_MS = 24 * 60 * 60 * 1000;

/** The receiver may read a file long after the share panel has closed, so it stays for a day. */
function newOutgoingFolder(): Directory {
  const outgoing = new Directory(Paths.cache, "outgoing");
  outgoing.create({ idempotent: true });
  for (const earlier of outgoing.list()) {
    if (Date.now() - Number(earlier.name) > OUTGOING_LIFETIME_MS) earlier.delete();
  }
  const folder = new Directory(outgoing, String(Date.now()));
  folder.create({ idempotent: true });
  return folder;
}

async function shareFile(
  { fileName, mimeType, text = "", bytesBase64 }: OutgoingFile,
  pieces: readonly string[] = [text],
) {
  const name = safeFileName(fileName);
  // Given as a name, "[" and "]" would stay unescaped, and Java refuses such an address.
  const file = new File(`${newOutgoingFolder().uri}/${encodeURIComponent(name)}`);
  // As bytes, a long text is encoded in turns, and takes no room on Java's small heap.
  if (bytesBase64) await file.write(bytesBase64, { encoding: "base64" });
  else await file.write(await utf8BytesAsync(pieces));
  await shareAsync(file.uri, { mimeType, dialogTitle: name });
  // Android does not tell whether a receiver was chosen.
  return { status: "launched" } as const;
}

export const VelmoraFileBridge: FileBridge = {
  pickDocument: withoutSystemErrors(pickDocument),
  pickImage: withoutSystemErrors(pickImage),
  pickImages: withoutSystemErrors(pickImages),
  capturePhoto: withoutSystemErrors(capturePhoto),
  takeInterruptedPhotos: withoutSystemErrors(takeInterruptedPhotos),
  readInboundFile: withoutSystemErrors(readInboundFile),
  shareFile: withoutSystemErrors(shareFile),
  shareTextPieces: withoutSystemErrors(shareFile),
  async consumePendingInboundUrl() {
    const [payload] = getSharedPayloads();
    clearSharedPayloads();
    return payload?.value ?? null;
  },
  getAppVersionInfo: async () => ({
    versionName: nativeApplicationVersion ?? "",
    versionCode: Number(nativeBuildVersion),
    packageName,
  }),
  triggerSelectionHaptic: selectionAsync,
};
