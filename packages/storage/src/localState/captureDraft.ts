import * as v from "valibot";
import { LocalCell } from "./localCell";

const CaptureSchema = v.object({ title: v.string(), note: v.string(), link: v.string() });

export type CaptureDraft = v.InferOutput<typeof CaptureSchema>;

const EMPTY: CaptureDraft = { title: "", note: "", link: "" };

/** What stands in the quick capture sheet. Its writer often leaves to look something up. */
export const captureDraftCell = new LocalCell<CaptureDraft>("quick-capture", {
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

/** Empties the fields that were captured, except where the user has typed on since. */
export function clearCapturedDraft(captured: Partial<CaptureDraft>): void {
  const draft = captureDraftCell.getSnapshot().value;
  const left = (field: keyof CaptureDraft) =>
    draft[field].trim() === (captured[field] ?? "").trim() ? "" : draft[field];
  const rest = { title: left("title"), note: left("note"), link: left("link") };
  if (rest.title === draft.title && rest.note === draft.note && rest.link === draft.link) return;
  captureDraftCell.write(rest);
  void captureDraftCell.flushQuietly();
}
