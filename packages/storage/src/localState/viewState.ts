import * as v from "valibot";
import { LocalCell, LocalIdSchema } from "./localCell";

const MAX_COLLAPSED_IDS = 2000;
const MAX_CAMERA_OFFSET = 10_000_000;

const between = (min: number, max: number) => v.pipe(v.number(), v.minValue(min), v.maxValue(max));
const OffsetSchema = between(-MAX_CAMERA_OFFSET, MAX_CAMERA_OFFSET);
const PoseSchema = v.object({
  scale: between(0.2, 4),
  x: OffsetSchema,
  y: OffsetSchema,
  /** The topic that was selected, if the reader had moved on from it. */
  awayFromId: v.optional(LocalIdSchema),
});
type Pose = v.InferOutput<typeof PoseSchema>;

function keepPosedSheets(poses: Record<string, Pose | null | undefined>) {
  const posed = Object.entries(poses).flatMap(([id, pose]) => (pose ? [[id, pose] as const] : []));
  return posed.length > 0 ? Object.fromEntries(posed) : undefined;
}

const ViewStateSchema = v.object({
  view: v.picklist(["map", "outline"]),
  collapsedIds: v.pipe(
    v.array(LocalIdSchema),
    v.maxLength(MAX_COLLAPSED_IDS),
    v.transform((ids) => [...new Set(ids)]),
  ),
  selectedId: v.optional(LocalIdSchema),
  focusRootId: v.optional(LocalIdSchema),
  /** The last camera pose, for sheets that have none of their own. */
  viewport: v.optional(PoseSchema),
  sheetViewports: v.optional(
    v.pipe(v.record(LocalIdSchema, v.nullish(PoseSchema)), v.transform(keepPosedSheets)),
  ),
  /** The sheet last shown. Without it, the first. */
  sheetId: v.optional(LocalIdSchema),
  /** The topics that were selected on the other sheets. */
  sheetSelections: v.optional(v.record(LocalIdSchema, LocalIdSchema)),
});

/** Where the reader left off in a document. */
export type ViewStateValue = v.InferOutput<typeof ViewStateSchema>;

export function createDocumentViewState(documentId: string) {
  // All that was changed here, to be laid over a stored value that arrives late.
  let patches: Partial<ViewStateValue> = {};

  const cell = new LocalCell<ViewStateValue>(documentId, {
    kind: "view",
    initial: { view: "map", collapsedIds: [] },
    schema: ViewStateSchema,
    maxRecordChars: 512 * 1024,
    mergeLoaded: (loaded) =>
      v.parse(ViewStateSchema, {
        ...loaded,
        ...patches,
        sheetViewports: { ...loaded.sheetViewports, ...patches.sheetViewports },
      }),
    canReplaceInvalid: () => true,
    label: "阅读位置",
    invalidAdvice: "可继续阅读，新的视图操作会重新记录。",
    saveFailedMessage: "阅读位置未能记录，文档内容不受影响，可继续编辑或重试。",
  });

  function applyPatch(patch: Partial<ViewStateValue>, silent: boolean): boolean {
    const accepted = cell.write({ ...cell.getSnapshot().value, ...patch }, { silent });
    if (accepted) patches = { ...patches, ...patch };
    return accepted;
  }

  return Object.assign(cell, {
    update: (patch: Partial<ViewStateValue>) => applyPatch(patch, false),
    /** Causes no redraw. Without a pose it clears the document's. */
    updateViewport(viewport?: Pose, sheetId?: string): boolean {
      if (!viewport || !sheetId) return applyPatch({ viewport }, true);
      const sheetViewports = { ...cell.getSnapshot().value.sheetViewports, [sheetId]: viewport };
      return applyPatch({ viewport, sheetViewports }, true);
    },
  });
}
