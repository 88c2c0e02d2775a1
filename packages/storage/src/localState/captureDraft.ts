import * as v from "valibot";
import { LocalCell, type Ownership } from "./localCell";

const CaptureSchema = v.object({ title: v.string(), note: v.string(), link: v.string() });

export type CaptureDraft = v.InferOutput<typeof CaptureSchema>;

const EMPTY: CaptureDraft = { title: "", note: "", link: "" };

/** In place of a document's id, since the sheet belongs to none. */
export const QUICK_CAPTURE = "quick-capture";

/** What stands in the quick capture sheet. Its writer often leaves to look something up. */
export function createCaptureDraft(id: string, ownership?: Ownership<CaptureDraft>) {
  return new LocalCell<CaptureDraft>(id, {
    ...ownership,
    kind: "capture",
    initial: EMPTY,
    schema: CaptureSchema,
    maxRecordChars: 1024 * 1024,
    mergeLoaded: (_loaded, current) => current,
    canReplaceInvalid: () => true,
    label: "快速记录",
    invalidAdvice: "",
    saveFailedMessage: "快速记录尚未暂存。",
  });
}

/** Empties the fields that were captured, except where the user has typed on since. */
export function clearCapturedDraft(
  cell: LocalCell<CaptureDraft>,
  captured: Partial<CaptureDraft>,
): void {
  const draft = cell.getSnapshot().value;
  const left = (field: keyof CaptureDraft) =>
    draft[field].trim() === (captured[field] ?? "").trim() ? "" : draft[field];
  const rest = { title: left("title"), note: left("note"), link: left("link") };
  if (rest.title === draft.title && rest.note === draft.note && rest.link === draft.link) return;
  cell.write(rest);
  void cell.flushQuietly();
}
