/*
 * Brings the pictures of a talk into the model's `assetDataUris`, from the device's storage, the
 * cloud or a file that the author picks. Showing a talk loads what the device has stored, then
 * starts an exchange in the background that fetches what is still absent and sends the talk's own
 * pictures. The three sources meet in one step, which records the ids in `core.stageImages` and
 * merges the data URIs into the model.
 */
import { ASSET_ID_PATTERN, buildAssetDataUri, type StagePayload } from "@velmora/format";
import { type Core, failure, type StageActions } from "@velmora/model";
import { loadMobileAssetsDataUrisAsync } from "@velmora/storage";
import { isCloudBoundForAccount } from "@/cloud/sync/accountBinding";
import { sendImages } from "@/cloud/sync/draftUploads";
import { downloadMissingImages } from "@/cloud/sync/imageTransfer";
import { pickLocalImageFile } from "@/device/files";
import { MAX_IMAGE_BYTES, storePickedImage } from "@/device/pickedImage";

/** Adds pictures to `assetDataUris`, and names those that later edits of the map must leave there. */
function showImages(
  core: Core,
  documentId: string,
  ids: string[],
  dataUris: Record<string, string>,
) {
  // Loading and downloading take time, and another document may be open by now; its model must not
  // receive these pictures.
  if (core.latestModel.document?.id !== documentId) return;
  // Ids pile up while the document stays the same and start afresh for another: {a} followed by
  // [a, b] gives {a, b}.
  const earlier = core.stageImages?.documentId === documentId ? core.stageImages.ids : [];
  core.stageImages = { documentId, ids: new Set([...earlier, ...ids]) };
  // The ids are recorded even when no picture came, so the set can name some without data.
  if (Object.keys(dataUris).length === 0) return;
  core.setModel((model) => ({ ...model, assetDataUris: { ...model.assetDataUris, ...dataUris } }));
}

function assetIdsShownBy({ scenes }: StagePayload): string[] {
  return [
    ...new Set(scenes.flatMap(({ blocks }) => blocks.flatMap(({ assetId }) => assetId || []))),
  ];
}

/** Fetches the pictures that the device lacks, and shows them. */
export async function fetchImages(core: Core, documentId: string, ids: string[]): Promise<void> {
  showImages(core, documentId, ids, await downloadMissingImages(core, documentId, ids));
}

/** The talk's own pictures reach the account's other devices beside the map's. Nobody waits for them. */
async function exchangeImages(core: Core, documentId: string, ids: string[]): Promise<void> {
  const { cloudOnline, assetDataUris = {}, document } = core.latestModel;
  if (!cloudOnline || !isCloudBoundForAccount(core, documentId, core.sync.accountSession)) return;
  const absent = ids.filter((id) => !Object.hasOwn(assetDataUris, id) && ASSET_ID_PATTERN.test(id));
  if (absent.length > 0) await fetchImages(core, documentId, absent);
  const ofMap = new Set(document?.assets.map(({ id }) => id));
  // What was absent above has just been asked of the cloud, so it is not sent back there.
  const own = ids.filter((id) => !ofMap.has(id) && !absent.includes(id));
  await sendImages(core, documentId, own);
}

export async function showStageImages(core: Core, stage: StagePayload): Promise<void> {
  const ids = assetIdsShownBy(stage);
  const shown = core.latestModel.assetDataUris ?? {};
  const missing = ids.filter((id) => !Object.hasOwn(shown, id));
  showImages(core, stage.documentId, ids, await loadMobileAssetsDataUrisAsync(missing));
  void exchangeImages(core, stage.documentId, ids);
}

export async function pickAndRegisterStageImage(
  core: Core,
): ReturnType<StageActions["pickAndRegisterStageImage"]> {
  const { document } = core.latestModel;
  if (document?.readonly) return failure("当前文档为只读状态，无法添加图片。");
  const message = "图片超过 5MB 上限，请压缩后再添加。";
  const pick = await pickLocalImageFile({ maxBytes: MAX_IMAGE_BYTES, message });
  // Cancelling counts as success but brings no `assetId`, so callers check `canceled` first.
  if (pick.status === "canceled") return { ok: true, canceled: true };
  if (pick.status !== "picked") return failure(pick.message);

  const image = await storePickedImage(pick);
  if (!image) return failure(message);
  const { id: assetId, mimeType } = image;
  const dataUri = buildAssetDataUri(mimeType, image.bytesBase64);
  if (document) showImages(core, document.id, [assetId], { [assetId]: dataUri });
  return { ok: true, assetId, name: pick.fileName, mimeType, dataUri };
}
