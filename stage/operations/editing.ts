/*
 * Opens, builds and changes the talk through the engine. Each operation runs as a queued task,
 * asks the engine for a new stage and passes the answer to accept, which makes it the current one
 * once its store step succeeds. Commands, undo, redo and both imports share one path, driven by
 * the CHANGES table. Opening differs: it first chooses between the drafts of device and cloud, and
 * saves only when the device lacks the result.
 */
import {
  type EngineExtras,
  type EnginePayload,
  estimateBase64ByteLength,
  type ImportedAsset,
  type OpenStageOptions,
  type StageImportMode,
  type StagePayload,
} from "@velmora/format";
import { failure, type Outcome, type StageActions } from "@velmora/model";
import {
  getOrCreateStageTextsCell,
  isStageWritten,
  saveReceivedAssetAsync,
  saveStageAsync,
} from "@velmora/storage";
import { pickLocalImportFile } from "@/device/files";
import type { CurrentStage } from "./CurrentStage";
import { chooseDraft, persistStagePayload } from "./drafts";

const PPTX_TIMEOUT_MS = 60_000;
const CANNOT_OPEN = "当前脑图无法初始化演说模式。";

/** For each change: its refusal on a read-only document, and its failure when the engine says nothing. */
const CHANGES = {
  applyStageCommand: ["当前文档为只读状态，无法修改演说。", "演说修改未生效。"],
  stageUndo: ["当前文档为只读状态，无法撤销演说。", "没有可撤销的演说步骤。"],
  stageRedo: ["当前文档为只读状态，无法重做演说。", "没有可重做的演说步骤。"],
  importStageOutline: ["当前文档为只读状态，无法导入大纲到演说。", "大纲导入演说失败。"],
  importStagePptx: ["当前文档为只读状态，无法导入 PPTX 到演说。", "PPTX 导入演说失败。"],
} as const;

type Change = keyof typeof CHANGES;
type Staged = Outcome<{ stage: StagePayload; hiddenSlideCount?: number }>;

/**
 * Without an open document this is undefined and counts as writable; the engine then has to
 * refuse.
 */
const isReadonly = ({ core }: CurrentStage) => core.latestModel.document?.readonly;

/**
 * Images without a type are stored as PNG. The first failure rejects and leaves the rest unsaved,
 * which makes the whole change fail in accept.
 */
async function storeImportedAssets(assets: ImportedAsset[] = []): Promise<void> {
  for (const { id, mimeType = "image/png", bytesBase64 } of assets) {
    await saveReceivedAssetAsync({
      id,
      mimeType,
      bytesBase64,
      byteLength: estimateBase64ByteLength(bytesBase64),
    });
  }
}

function change<Action extends Change>(
  current: CurrentStage,
  action: Action,
  payload: EnginePayload<Action>,
  timeoutMs?: number,
): Staged {
  const [whenReadonly, fallback] = CHANGES[action];
  return current.queued(async () => {
    // Looked up inside the task, since the document may have changed or become read-only while it
    // waited.
    if (isReadonly(current)) return failure(whenReadonly);
    await current.align();
    // All changes are read as the PPTX reply, the widest one. Imported assets and the hidden slide
    // count are simply absent for the others.
    const extras: EngineExtras<"importStagePptx"> = await current.ask<Change>(
      action,
      payload,
      fallback,
      timeoutMs,
    );
    const stage = await current.accept(async () => {
      // Pictures are stored before the draft that refers to them. If either step fails, accept
      // tries to put the engine back to the last accepted stage.
      await storeImportedAssets(extras.importedAssets);
      return persistStagePayload(current.core, extras.stagePayload);
    });
    return { ok: true, stage, hiddenSlideCount: extras.hiddenSlideCount };
  });
}

/** Nobody has edited the talk, and no typed text that could not be saved yet needs its scenes. */
async function isUntouched(documentId: string, serialized = ""): Promise<boolean> {
  if (isStageWritten(serialized)) return false;
  const texts = getOrCreateStageTextsCell(documentId);
  // The cell has to be started before its snapshot is read, or saved texts could be missed.
  await texts.start();
  return texts.getSnapshot().value.length === 0;
}

async function open(current: CurrentStage, options: OpenStageOptions): Staged {
  const { core } = current;
  const { document } = core.latestModel;
  if (!document) return failure(CANNOT_OPEN);
  // An empty sheet id also falls back to the active sheet.
  const sheetId = options.sheetId || document.activeSheetId;

  if (options.forceRecreate) {
    // Only rebuilding is refused on a read-only document; plain opening goes on below.
    if (document.readonly) return failure("当前文档为只读状态，无法重建演说。");
    // The new talk then counts as made with sight of the one that it replaces.
    await current.align().catch(() => undefined);
    const { stagePayload } = await current.ask(
      "openOrCreateStage",
      { ...options, sheetId },
      CANNOT_OPEN,
    );
    return { ok: true, stage: await current.accept(() => persistStagePayload(core, stagePayload)) };
  }

  const { serialized, isSaved, notice } = await chooseDraft(core, document.id, sheetId);
  // The engine is told that the user is entering only if the caller said so and nothing written
  // would be lost by a fresh build.
  const entering = options.entering && (await isUntouched(document.id, serialized));
  const { stagePayload } = await current.ask(
    "openOrCreateStage",
    { ...options, sheetId, serialized, entering },
    CANNOT_OPEN,
  );
  const stage = await current.accept(async () => {
    // Saves without the noteDraftSaved call that persistStagePayload makes for changes.
    const save = () =>
      saveStageAsync(stagePayload.documentId, stagePayload.serialized, stagePayload.sheetId);
    // A draft that the device lacks must be stored, and a failure here fails the opening. For
    // example, a first opening without any draft has isSaved false and takes this branch.
    if (!isSaved) await save();
    // The talk may have been built anew. It can begin even if the device is full.
    else if (entering && stagePayload.serialized !== serialized)
      await save().catch(() => undefined);
    // The payload is spread last, so a notice of its own would replace this one.
    return notice ? { syncNotice: notice, ...stagePayload } : stagePayload;
  });
  return { ok: true, stage };
}

/** The file is picked before entering the queue, so that the picker holds up no other work. */
async function importPptx(
  current: CurrentStage,
  mode?: StageImportMode,
): ReturnType<StageActions["importStagePptx"]> {
  // Asked before the picker opens, to spare the user a useless choice, and again in change,
  // because the picker may stay open for long.
  if (isReadonly(current)) return failure(CHANGES.importStagePptx[0]);
  const pick = await pickLocalImportFile();
  if (pick.status === "canceled") return { ok: true, canceled: true };
  if (pick.status !== "picked") return failure(pick.message);
  // "Talk.PPTX" gives "Talk", while a file named just ".pptx" gives no title at all.
  const title = pick.fileName.replace(/\.pptx$/i, "").trim() || undefined;
  return change(
    current,
    "importStagePptx",
    { bytesBase64: pick.bytesBase64, mode, title },
    PPTX_TIMEOUT_MS,
  );
}

export function createEditingOperations(current: CurrentStage) {
  return {
    buildStagePresentation: (themeId, strategy) =>
      current.queued(async () => {
        const sheetId = current.core.latestModel.document?.activeSheetId;
        const { stagePayload } = await current.ask(
          "buildStage",
          { themeId, strategy, sheetId },
          "当前脑图无法生成舞台演示。",
        );
        // The built stage becomes current without being written to the device, so the store step
        // only hands it back.
        return { ok: true, stage: await current.accept(async () => stagePayload) };
      }),
    openOrCreateStage: (options = {}) => current.queued(() => open(current, options)),
    applyStageCommand: (command) => change(current, "applyStageCommand", { command }),
    stageUndo: () => change(current, "stageUndo", {}),
    stageRedo: () => change(current, "stageRedo", {}),
    importStageOutline: (outlineText, mode, title) =>
      change(current, "importStageOutline", { outlineText, mode, title: title || undefined }),
    importStagePptx: (mode) => importPptx(current, mode),
  } satisfies Partial<StageActions>;
}
