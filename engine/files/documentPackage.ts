import { type PortableDocument, utf8Bytes } from "@velmora/format";
import { type Zippable, zipSync } from "fflate";

/** A .tessun file is a ZIP of the portable document and its images: see docs/format.md. */
export const PACKAGE_DOCUMENT = "document.json";

export function packageAssetPath(assetId: string): string {
  return `assets/${assetId.slice("sha256:".length)}`;
}

export function writePackage(document: PortableDocument, images: Map<string, Uint8Array>) {
  const entries: Zippable = { [PACKAGE_DOCUMENT]: utf8Bytes(JSON.stringify(document)) };
  // Pictures are compressed already.
  for (const [id, bytes] of images) entries[packageAssetPath(id)] = [bytes, { level: 0 }];
  return zipSync(entries);
}
