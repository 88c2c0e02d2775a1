import { bytesToBase64, type ImportedAsset, sha256Hex } from "@velmora/format";

const SIGNATURES: [RegExp, string][] = [
  [/^\x89PNG/, "image/png"],
  [/^\xff\xd8\xff/, "image/jpeg"],
  [/^GIF8[79]a/, "image/gif"],
  [/^RIFF.{4}WEBP/s, "image/webp"],
  [/^.{4}ftypavi[fs]/s, "image/avif"],
  [/^BM.{4}\0{4}/s, "image/bmp"],
  [/^\0\0.\0/s, "image/x-icon"],
  [/^(\xef\xbb\xbf)?\s*(<[?!].*)?<svg[\s>]/s, "image/svg+xml"],
];

/** The type that the bytes really have; undefined for anything that is no picture we can show. */
export function sniffImageType(bytes: Uint8Array): string | undefined {
  const start = String.fromCharCode(...bytes.subarray(0, 1024));
  return SIGNATURES.find(([signature]) => signature.test(start))?.[1];
}

const assetIdOf = (bytes: Uint8Array) => `sha256:${sha256Hex(bytes)}`;

/** The pictures found in a file, each once, named by its digest. */
export class ImageCollection {
  private readonly byId = new Map<string, Required<ImportedAsset>>();

  /** Answers the picture's id, or undefined when the bytes are none. */
  add(bytes: Uint8Array | undefined): string | undefined {
    const mimeType = bytes && sniffImageType(bytes);
    if (!bytes || !mimeType) return undefined;
    const id = assetIdOf(bytes);
    this.keep(id, bytes, mimeType);
    return id;
  }

  /** Takes a picture that a document names already, provided that these really are its bytes. */
  addAs(id: string, bytes: Uint8Array | undefined, mimeType: string): boolean {
    if (!bytes || assetIdOf(bytes) !== id) return false;
    this.keep(id, bytes, mimeType);
    return true;
  }

  private keep(id: string, bytes: Uint8Array, mimeType: string): void {
    if (this.byId.has(id)) return;
    const bytesBase64 = bytesToBase64(bytes);
    this.byId.set(id, { id, mimeType, bytesBase64, byteLength: bytes.length });
  }

  list(): Required<ImportedAsset>[] {
    return [...this.byId.values()];
  }
}
