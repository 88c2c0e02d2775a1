/*
 * Exports the current talk as a file: it gathers the pictures and, for PDF, a font, and the engine
 * turns them into the payload.
 */
import type { StageExportFormat } from "@velmora/format";
import type { StageActions } from "@velmora/model";
import { loadMobileAssetsRawMapAsync, readStageAssetIds } from "@velmora/storage";
import { loadExportFont } from "@/device/transfer/exportFont";
import type { CurrentStage } from "./CurrentStage";

const EXPORT_TIMEOUT_MS = 60_000;

/** The map's images count too: a block may have followed its topic to another picture. */
function collectStageAssetIds({ core, payload }: CurrentStage): string[] {
  // The Set loads a shared picture once: a and b from the map with b and c from the talk give a,
  // b, c.
  const ofMap = core.latestModel.document?.assets.map(({ id }) => id) ?? [];
  return [...new Set([...ofMap, ...(readStageAssetIds(payload?.serialized ?? "") ?? [])])];
}

export async function exportStageFile(
  current: CurrentStage,
  format: StageExportFormat,
  audienceBuild?: boolean,
): ReturnType<StageActions["exportStageFile"]> {
  // The engine exports what it holds, so it must match the user's stage first. This function does
  // not enter the queue itself.
  await current.align();
  const stored = await loadMobileAssetsRawMapAsync(collectStageAssetIds(current));
  const assetsMap = Object.fromEntries(
    Object.entries(stored).map(([id, { bytesBase64, mimeType }]) => [
      id,
      { bytesBase64, mimeType },
    ]),
  );
  // Only the two PDF formats load the font; others send none.
  const fontGzBase64 =
    format === "pdf-final" || format === "pdf-steps" ? await loadExportFont() : undefined;
  const request = { format, audienceBuild, assetsMap, fontGzBase64 };
  const { exportPayload } = await current.ask(
    "exportStageFile",
    request,
    "演说导出失败。",
    EXPORT_TIMEOUT_MS,
  );
  return { ok: true, payload: exportPayload };
}
