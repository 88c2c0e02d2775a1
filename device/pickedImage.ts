import { base64ToBytes, inferAssetMimeType, sha256Hex } from "@velmora/format";
import { saveMobileAssetAsync } from "@velmora/storage";

const MAX_IMAGE_BYTES = 5_000_000;

/** Stores the image under its digest. One that is too large is not stored, and gives undefined. */
export async function storePickedImage({
  fileName,
  bytesBase64,
}: {
  fileName: string;
  bytesBase64: string;
}) {
  const bytes = base64ToBytes(bytesBase64);
  const byteLength = bytes.length;
  if (byteLength > MAX_IMAGE_BYTES) return undefined;

  const sha256 = sha256Hex(bytes);
  const image = {
    id: `sha256:${sha256}`,
    mimeType: inferAssetMimeType(fileName),
    bytesBase64,
    byteLength,
  };
  await saveMobileAssetAsync(image);
  return { ...image, sha256 };
}
