import { buildAssetDataUri } from "@velmora/format";
import type { CloudAccount, Core, CoreState } from "@velmora/model";
import { loadMobileAssetAsync } from "@velmora/storage";
import { downloadDocumentAsset, uploadDocumentAsset } from "../service/assets";
import { buildAccountScopeKey } from "./metadata";

const memoKey = (account: CloudAccount, documentId: string) =>
  `${buildAccountScopeKey(account)}:${documentId}`;

/** A cloud document that was created anew has none of the images sent to its predecessor. */
export function forgetUploadedImages(
  { sync }: CoreState,
  account: CloudAccount,
  documentId: string,
) {
  sync.uploadedAssetMemo.delete(memoKey(account, documentId));
}

export function sentImages({ sync }: CoreState, account: CloudAccount, documentId: string) {
  return sync.uploadedAssetMemo.get(memoKey(account, documentId)) ?? new Set<string>();
}

/** Sends those of the images that the device has and has not sent yet, so many at a time. */
export async function uploadImages(
  { sync }: CoreState,
  account: CloudAccount,
  { documentId, assetIds }: { documentId: string; assetIds: readonly string[] },
  atOnce: number,
  /** Asked before each image; it throws to stop the rest. */
  ensureWanted: () => void = () => undefined,
): Promise<void> {
  const key = memoKey(account, documentId);
  const uploaded = sync.uploadedAssetMemo.get(key) ?? new Set();
  sync.uploadedAssetMemo.set(key, uploaded);
  const waiting = assetIds.filter((id) => !uploaded.has(id));

  async function work(): Promise<void> {
    for (let id = waiting.shift(); id !== undefined; id = waiting.shift()) {
      const image = await loadMobileAssetAsync(id);
      if (!image) continue;
      ensureWanted();
      await uploadDocumentAsset(account, documentId, id, image.mimeType, image.bytesBase64);
      uploaded.add(id);
    }
  }
  await Promise.all(Array.from({ length: atOnce }, work));
}

/** The document's images that the device does not hold. Undefined when the engine cannot tell. */
export async function missingImagesOf(
  core: Core,
  documentId: string,
): Promise<string[] | undefined> {
  const listing = await core.runBackgroundEngineOperation("listCatalogAssetIds", { documentId });
  const ids = listing.ok ? listing.reply.extras?.catalogAssetIds : undefined;
  if (!ids) return undefined;
  const missing: string[] = [];
  for (const id of ids) if (!(await loadMobileAssetAsync(id).catch(() => null))) missing.push(id);
  return missing;
}

/** A map that came without its cloud's id can never fetch them. `named` have had their own warning. */
export async function warnOfMissingImages(
  core: Core,
  documentId: string | undefined,
  named: readonly string[] = [],
): Promise<string[]> {
  const missing = documentId ? await missingImagesOf(core, documentId) : undefined;
  const { length } = missing?.filter((id) => !named.includes(id)) ?? [];
  return length > 0 ? [`${length} 张图片未包含在内，无法在本机显示。`] : [];
}

/** Every edit asks for the missing images again, and joins the downloads that still run. */
const downloads = new Map<string, Promise<string | undefined>>();

function download(account: CloudAccount, documentId: string, assetId: string) {
  const key = `${memoKey(account, documentId)}:${assetId}`;
  const running =
    downloads.get(key) ??
    downloadDocumentAsset(account, documentId, assetId)
      .then(({ mimeType, bytesBase64 }) => buildAssetDataUri(mimeType, bytesBase64))
      .catch(() => undefined)
      .finally(() => downloads.delete(key));
  downloads.set(key, running);
  return running;
}

/** Stores the images that the cloud has, and gives their data URIs by id. Never fails. */
export async function downloadMissingImages(
  { sync: { accountSession: account } }: CoreState,
  documentId: string,
  assetIds: readonly string[],
): Promise<Record<string, string>> {
  if (!account) return {};
  const arrived = await Promise.all(
    assetIds.map(async (id) => {
      const uri = await download(account, documentId, id);
      return uri ? [[id, uri] as const] : [];
    }),
  );
  return Object.fromEntries(arrived.flat());
}
