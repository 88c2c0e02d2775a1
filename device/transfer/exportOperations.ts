/*
 * Builds export files, hands them to the system's share sheet and fetches a document's backup from
 * the cloud. For an export, the material that the engine lacks is gathered first: a font for PDF
 * and PNG, images for a package. The engine then answers with a payload, which the caller passes
 * to `shareExportPayload` as a separate step. Building and sharing are kept apart, so a canceled
 * share costs no rebuild.
 */
import type { ExportPayload, ExportRequest } from "@velmora/format";
import {
  type AppActions,
  type Core,
  failure,
  type Outcome,
  reportingFailure,
} from "@velmora/model";
import { loadMobileAssetsRawMapAsync } from "@velmora/storage";
import { withAccount } from "@/cloud/operations/withAccount";
import { fetchCloudDocumentBackupText } from "@/cloud/service/documents";
import { downloadMissingImages } from "@/cloud/sync/imageTransfer";
import { backupFile } from "../backup/formats";
import { shareExportFilePayload } from "../files";
import { loadExportFont } from "./exportFont";

const HEAVY_EXPORT_TIMEOUT_MS = 60_000;
const SIGN_IN_FOR_BACKUP = "请先登录云账户后再下载云端备份。";

/** A failed listing gives no images; the engine then names them among the package's omissions. */
async function imageIdsOf(core: Core, documentId: string | undefined): Promise<string[]> {
  // The open document answers from the model. For another one the engine is asked, as its assets
  // are not in the model.
  const { document } = core.latestModel;
  if (documentId === undefined || documentId === document?.id) {
    return document?.assets.map(({ id }) => id) ?? [];
  }
  const reply = await core.requestEngine("listCatalogAssetIds", { documentId }).catch(() => null);
  return reply?.extras?.catalogAssetIds ?? [];
}

/** Sync brings a map without its images, so those that only the cloud has are fetched. */
async function imagesOf(core: Core, documentId = core.latestModel.document?.id) {
  const ids = await imageIdsOf(core, documentId);
  const held = await loadMobileAssetsRawMapAsync(ids);
  // `ids` is the full list and `held` what this device could read. With ids a, b, c and only a
  // held, b and c are downloaded and just those two are read again. Whatever is still absent then
  // simply stays out of the map.
  const missing = ids.filter((id) => !Object.hasOwn(held, id));
  if (!documentId || missing.length === 0) return held;
  await downloadMissingImages(core, documentId, missing);
  return { ...held, ...(await loadMobileAssetsRawMapAsync(missing)) };
}

/** What the engine needs for a format and does not hold itself. */
async function materialFor(core: Core, { format, id }: ExportRequest) {
  if (format === "pdf" || format === "png") return { fontGzBase64: await loadExportFont() };
  // Other formats need nothing extra, and undefined also tells `exportDocument` to set no longer
  // timeout.
  if (format !== "tessun") return undefined;
  return { assetsMap: await imagesOf(core, id) };
}

async function exportDocument(
  core: Core,
  request: ExportRequest,
): Outcome<{ payload: ExportPayload }> {
  const material = await materialFor(core, request);
  // Spreading an undefined `material` adds no keys, and `material && …` then passes undefined as
  // the timeout. Only exports with a font or images get the 60 seconds.
  const { extras, message } = await core.requestEngine(
    "exportContent",
    { ...request, ...material },
    material && HEAVY_EXPORT_TIMEOUT_MS,
  );
  const payload = extras?.exportPayload;
  return payload ? { ok: true, payload } : failure(message || "导出生成失败。");
}

async function shareExportPayload(payload: ExportPayload): Outcome {
  const shared = await shareExportFilePayload(payload);
  if (!shared.ok) return shared;
  // Canceling is an `ok` result with a flag, not a failure, since the payload can still be shared
  // again.
  if (shared.status === "canceled") {
    return { ok: true, canceled: true, message: "已取消系统分享面板，导出内容仍保留在当前窗口。" };
  }
  const message =
    shared.status === "launched"
      ? `已打开系统分享面板（${payload.fileName}），请在目标应用中完成保存。`
      : `已调用系统文件分享（${payload.fileName}）`;
  return { ok: true, message };
}

function downloadCloudDocumentBackup(core: Core, requestedId: string | undefined): Outcome {
  return withAccount(
    core,
    async (account): Outcome => {
      // The checks run before any request, each with its own message: session, network, then
      // document. Only an explicit `false` counts as offline, so a state not yet known lets the
      // download try.
      const { cloudOnline, document } = core.latestModel;
      // A given ID wins over the open document, which is just the fallback.
      const documentId = requestedId ?? document?.id;
      if (core.sync.authExpired) return failure(SIGN_IN_FOR_BACKUP);
      if (cloudOnline === false) return failure("当前离线，联网后才能下载云端备份。");
      if (!documentId) return failure("请先打开或选择一份云端文档。");

      const text = await fetchCloudDocumentBackupText(account, documentId);
      const shared = await shareExportFilePayload(backupFile("cloud", text));
      if (!shared.ok) return shared;
      return shared.status === "canceled"
        ? { ok: true, canceled: true, message: "已取消系统分享面板。" }
        : { ok: true, message: "已准备好单文档云端备份 JSON。" };
    },
    { refusal: SIGN_IN_FOR_BACKUP },
  );
}

/**
 * `exportDocument` is wrapped because gathering material can throw, as `loadExportFont` does when
 * the font does not load. `satisfies` checks the operations against `AppActions` while keeping
 * their exact types.
 */
export function createExportOperations(core: Core) {
  return {
    exportDocument: (request) => reportingFailure(() => exportDocument(core, request)),
    shareExportPayload,
    downloadCloudDocumentBackup: (documentId) => downloadCloudDocumentBackup(core, documentId),
  } satisfies Partial<AppActions>;
}
