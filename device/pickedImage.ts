import { estimateBase64ByteLength, inferAssetMimeType } from "@velmora/format";
import { digestOfBase64 } from "@velmora/platform/bytes";
import { saveMobileAssetAsync } from "@velmora/storage";

export const MAX_IMAGE_BYTES = 5_000_000;

/** Stores the image under its digest. One that is too large is not stored, and gives undefined. */
export async function storePickedImage({
  fileName,
  bytesBase64,
}: {
  fileName: string;
  bytesBase64: string;
}) {
  const byteLength = estimateBase64ByteLength(bytesBase64);
  if (byteLength > MAX_IMAGE_BYTES) return undefined;

  const sha256 = await digestOfBase64(bytesBase64);
  const image = {
    id: `sha256:${sha256}`,
    mimeType: inferAssetMimeType(fileName),
    bytesBase64,
    byteLength,
  };
  await saveMobileAssetAsync(image);
  return { ...image, sha256 };
}
