import { ownValue, type StageBlock } from "@velmora/format";

export interface ImageSources {
  /** Image addresses by asset id. */
  assetDataUris?: Readonly<Record<string, string>>;
  /** The scene comes from someone else's device, and so must not name files of this one. */
  published: boolean;
}

export function resolveBlockImageUri(
  block: Pick<StageBlock, "assetId">,
  { assetDataUris = {}, published }: ImageSources,
): string | undefined {
  const id = block.assetId?.trim();
  if (!id) return undefined;
  const address = ownValue(assetDataUris, id) || id;
  const allowed =
    /^(?:data:|https?:\/\/)/.test(address) || (!published && address.startsWith("file://"));
  return allowed ? address : undefined;
}
