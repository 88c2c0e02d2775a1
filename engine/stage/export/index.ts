/*
 * Exports a stage in the requested format. It first derives the stage that may go out, wraps it in
 * a job, and lets the format's writer produce text or bytes. The writer and the checks before it
 * collect omissions in that job, and these are returned with the file.
 */
import {
  bytesToBase64,
  type ExportPayload,
  type StageExportFormat,
  type StageExportRequest,
} from "@velmora/format";
import { fileNameFor } from "../../files/fileName";
import type { Draft } from "../draft";
import { assetIdsOf, outgoingStage } from "../publication";
import { reject } from "../reject";
import type { StageView } from "../view";
import { ExportJob } from "./job";
import { writeStagePdf } from "./pdf";
import { writeOfflinePackage, writeSingleFilePlayer } from "./player";
import { writeAppearanceDeck } from "./pptxAppearance";
import { writeEditableDeck } from "./pptxEditable";

interface Exporter {
  extension: string;
  mimeType: string;
  /** Tells the two files of one kind apart. */
  suffix?: string;
  /**
   * A string is returned as `text`, bytes as base64.
   */
  write(job: ExportJob): string | Uint8Array | Promise<Uint8Array>;
}

/** Every route and scene, with the topics that the blocks follow. */
function writeStageJson({ stage, draft }: ExportJob): string {
  const { format, version, id, sourceSheetId, updatedAt } = draft;
  // Only assets that the outgoing scenes show are listed, not all that the draft holds.
  const shownIds = new Set(assetIdsOf(stage.scenes));
  const assets = draft.assets.filter((asset) => shownIds.has(asset.id));
  // `assets` comes last so that the filtered list wins over a field of that name in `stage`.
  return JSON.stringify(
    { format, version, id, sourceSheetId, updatedAt, ...stage, assets },
    null,
    2,
  );
}

const PPTX = {
  extension: "pptx",
  mimeType: "application/vnd.openxmlformats-officedocument.presentationml.presentation",
};
const PDF = { extension: "pdf", mimeType: "application/pdf" };

/**
 * The `Record` type makes the compiler demand an entry for each format.
 */
const EXPORTERS: Record<StageExportFormat, Exporter> = {
  "pptx-editable": { ...PPTX, write: writeEditableDeck },
  "pptx-appearance": { ...PPTX, suffix: "（逐步）", write: writeAppearanceDeck },
  "pdf-final": { ...PDF, write: (job) => writeStagePdf(job, (scene) => [scene.complete()]) },
  "pdf-steps": {
    ...PDF,
    suffix: "（逐步）",
    // Steps give a scene several pages, where the final form gives it one.
    write: (job) => writeStagePdf(job, (scene) => scene.steps()),
  },
  html: { extension: "html", mimeType: "text/html", write: writeSingleFilePlayer },
  "offline-zip": { extension: "zip", mimeType: "application/zip", write: writeOfflinePackage },
  "stage-json": { extension: "stage.json", mimeType: "application/json", write: writeStageJson },
};

export async function exportStage(
  view: StageView,
  draft: Draft,
  request: StageExportRequest,
): Promise<ExportPayload> {
  const { format, audienceBuild } = request;
  // Notes go out only when `audienceBuild` is exactly false; leaving it undefined keeps them back.
  const stage = outgoingStage(view, draft, { withNotes: audienceBuild === false });
  const job = new ExportJob(stage, draft, request);
  // The JSON holds every scene whatever the route, so an empty route does not matter there.
  if (format !== "stage-json" && job.route.mainScenes.length === 0)
    reject("当前演说路线尚无分镜，没有可以导出的内容。");
  // Searches `view` rather than the outgoing stage, so that blocks no longer in the latter still
  // get reported.
  if (view.scenes.some(({ blocks }) => blocks.some(({ sourceMissing }) => sourceMissing))) {
    job.omissions.add("源节点已删除的内容块没有导出。");
  }

  const { extension, mimeType, suffix = "", write } = EXPORTERS[format];
  // Must finish before `omissions` is read below, since writers add to it as they work.
  const content = await write(job);
  return {
    format,
    fileName: fileNameFor(stage.title + suffix, extension),
    mimeType,
    ...(typeof content === "string" ? { text: content } : { bytesBase64: bytesToBase64(content) }),
    omissions: [...job.omissions],
  };
}
