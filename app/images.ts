/*
 * Keeps the pictures of the shown document in the model, and removes stored pictures that nothing
 * refers to any more. Loading reads from the device first and then downloads what is missing, and
 * a newer call makes the results of an older one void. Collecting gathers references from the
 * engine, the presentation drafts and the clipboard, and gives up if the engine or the drafts
 * cannot provide theirs. Both paths share the runtime: a sequence number for loading, and a flag
 * that admits one collection at a time.
 */
import type { EngineDocument } from "@velmora/format";
import {
  type ActionResult,
  type AssetStoreCounts,
  failure,
  keepIdentity,
  type Outcome,
  reportingFailure,
} from "@velmora/model";
import {
  garbageCollectMobileAssetsAsync,
  inspectAllSavedStageAssetRefsAsync,
  listCutAssetIds,
  listStoredMobileAssetInventoryAsync,
  loadMobileAssetsDataUrisAsync,
  type MobileAssetGcResult,
} from "@velmora/storage";
import { downloadMissingImages } from "@/cloud/sync/imageTransfer";
import type { AppRuntimeState } from "./AppRuntimeState";

// An image is stored before the edit that refers to it, so a young one may not be an orphan.
const MANUAL_GRACE_MS = 60_000;
/**
 * A collection that nobody asked for waits ten times as long, ten minutes instead of one, before
 * it takes a picture for an orphan.
 */
const AUTOMATIC_GRACE_MS = 600_000;

const MEGABYTE = 1024 * 1024;

/** The pictures on screen that the document's presentation brought there. */
function stagePictures(
  { stageImages, latestModel }: AppRuntimeState,
  document: EngineDocument | null,
) {
  // With neither a presentation nor a document both sides are undefined and equal, but ids is then
  // undefined too, and the result is empty.
  const ids = stageImages?.documentId === document?.id ? stageImages?.ids : undefined;
  return Object.fromEntries(
    Object.entries(latestModel.assetDataUris ?? {}).filter(([id]) => ids?.has(id)),
  );
}

function showImages(runtime: AppRuntimeState, uris: Readonly<Record<string, string>>): void {
  runtime.setModel((model) => {
    const assetDataUris = keepIdentity(model.assetDataUris, uris);
    // Returning the model itself when no picture changed spares its listeners a needless update.
    return assetDataUris === model.assetDataUris ? model : { ...model, assetDataUris };
  });
}

/** Fills the model's `assetDataUris` for the shown document. Only the newest call publishes. */
export async function loadDocumentAssetDataUris(
  runtime: AppRuntimeState,
  document: EngineDocument | null,
): Promise<void> {
  // Counted up before anything else, even for a closed document, so that a load still under way
  // finds itself outdated and publishes nothing.
  const sequence = ++runtime.assetLoadSequence;
  const shown = runtime.latestModel.assetDataUris ?? {};
  if (!document || document.assets.length === 0) {
    const assetDataUris = keepIdentity(shown, stagePictures(runtime, document));
    if (assetDataUris !== shown) runtime.setModel({ assetDataUris });
    return;
  }

  // An id names its content, so the megabytes on screen need not be read again after every edit.
  const ids = new Set(document.assets.map(({ id }) => id));
  const kept = Object.fromEntries(Object.entries(shown).filter(([id]) => ids.has(id)));
  // With ids a, b and c and a map that holds a, this gives b and c. It is used for what has to be
  // read from the device and again for what has to be downloaded.
  const missingFrom = (uris: object) => [...ids].filter((id) => !Object.hasOwn(uris, id));
  // Has to be asked after each wait, since the user may have closed the document or opened another
  // one meanwhile.
  const isWanted = () =>
    sequence === runtime.assetLoadSequence && runtime.latestModel.document?.id === document.id;

  const stored = { ...kept, ...(await loadMobileAssetsDataUrisAsync(missingFrom(kept))) };
  if (!isWanted()) return;
  // This replaces the whole map, so pictures of the previous document disappear, while those of
  // this document's presentation are carried over.
  showImages(runtime, { ...stagePictures(runtime, document), ...stored });

  const downloaded = await downloadMissingImages(runtime, document.id, missingFrom(stored));
  // Merged into the newest model and not into the earlier result, because other pictures may have
  // been added during the download.
  if (isWanted()) showImages(runtime, { ...runtime.latestModel.assetDataUris, ...downloaded });
}

function publishCounts(runtime: AppRuntimeState, counts: AssetStoreCounts): void {
  // Kept on the runtime as well, because the storage summary may not exist yet when the counts
  // arrive.
  runtime.assetStoreCounts = counts;
  const summary = runtime.latestModel.localStorageSummary;
  if (summary) runtime.setModel({ localStorageSummary: { ...summary, ...counts } });
}

export async function countStoredImages(runtime: AppRuntimeState): Promise<void> {
  const { manifests, totalBytes } = await listStoredMobileAssetInventoryAsync();
  publishCounts(runtime, { assetCount: manifests.length, assetBytes: totalBytes });
}

function describeCollection({
  removedAssetCount,
  removedChunkCount,
  freedBytes,
}: MobileAssetGcResult): string {
  if (removedAssetCount > 0) {
    // For example, 1,572,864 bytes read as 1.5 MB, and 300 bytes round to 0 but are shown as 1 KB.
    const size =
      freedBytes >= MEGABYTE
        ? `${(freedBytes / MEGABYTE).toFixed(1)} MB`
        : `${Math.max(1, Math.round(freedBytes / 1024))} KB`;
    return `已清理 ${removedAssetCount} 份孤立图片缓存，释放约 ${size}。`;
  }
  if (removedChunkCount > 0) return `已清理 ${removedChunkCount} 条残留图片分片。`;
  return "未发现可清理的孤立图片缓存。";
}

async function removeOrphans(runtime: AppRuntimeState, graceMs: number): Promise<ActionResult> {
  // A request that rejects ends up as undefined and so takes the same way out as a refusal.
  const reply = await runtime.bridge
    .requestEngine("listCatalogAssetIds", { includeRecoverable: true })
    .catch(() => undefined);
  const inDocuments = reply?.ok ? reply.extras?.catalogAssetIds : undefined;
  // A missing list must not pass for an empty one, which would make every picture in the maps look
  // like an orphan.
  if (!Array.isArray(inDocuments)) {
    return failure("未能完整扫描脑图引用清单，为保护图片数据已跳过清理。");
  }
  const inDrafts = await inspectAllSavedStageAssetRefsAsync();
  if (inDrafts.hasCorrupt) return failure("检测到异常演说草稿，为保护图片数据已跳过清理。");

  // The copied branch outlives a restart of the engine, which then no longer knows its images.
  const { assetDataUris = {}, copiedSubtree } = runtime.latestModel;
  const copied = copiedSubtree?.assets.map(({ id }) => id) ?? [];
  const result = await garbageCollectMobileAssetsAsync({
    referencedIds: [...inDocuments, ...inDrafts.assetIds],
    protectedIds: [...Object.keys(assetDataUris), ...copied, ...(await listCutAssetIds())],
    graceMs,
  });
  // The collection already knows what remains, so the store need not be counted again.
  publishCounts(runtime, { assetCount: result.remainingCount, assetBytes: result.remainingBytes });
  return { ok: true, message: describeCollection(result) };
}

/** Only an engine that holds what the device holds can tell which images are still wanted. */
function engineKnowsEveryReference(runtime: AppRuntimeState): boolean {
  return (
    runtime.engineReady &&
    runtime.engineHoldsLibrary &&
    runtime.latestModel.libraryPhase === "ready" &&
    !runtime.writer.saveError
  );
}

export async function collectOrphanImageCache(
  runtime: AppRuntimeState,
  { manual }: { manual: boolean },
): Outcome {
  if (runtime.imageGcRunning) return failure("图片缓存清理正在进行中，请稍候。");
  if (!engineKnowsEveryReference(runtime)) {
    return failure("本地文档尚未就绪，为保护图片数据已跳过清理。");
  }
  // An automatic run gives way to a document that is being synchronised and reports success
  // without having collected; a manual run goes ahead.
  if (!manual && runtime.sync.syncingDocumentId !== null) return { ok: true };

  // Set before the first wait, so that a second call cannot slip in between the check and the
  // start.
  runtime.imageGcRunning = true;
  const graceMs = manual ? MANUAL_GRACE_MS : AUTOMATIC_GRACE_MS;
  const result = await reportingFailure(() => removeOrphans(runtime, graceMs));
  runtime.imageGcRunning = false;
  return result;
}
