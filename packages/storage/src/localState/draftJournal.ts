import { orAbsent } from "@velmora/format";
import * as v from "valibot";
import { LocalCell, LocalIdSchema, type Ownership } from "./localCell";

export const MAX_LOCAL_TEXT_CHARS = 100_000;

const TextSchema = v.pipe(v.string(), v.maxLength(MAX_LOCAL_TEXT_CHARS));

const DraftSchema = v.nullable(
  v.variant("kind", [
    v.object({ kind: v.literal("node"), id: LocalIdSchema, text: TextSchema, initial: TextSchema }),
    v.object({ kind: v.literal("title"), title: TextSchema, initial: TextSchema }),
    v.object({
      kind: v.literal("properties"),
      id: LocalIdSchema,
      title: TextSchema,
      note: TextSchema,
      noteFormat: orAbsent(v.picklist(["markdown", "plain"])),
      initialTitle: TextSchema,
      initialNote: TextSchema,
    }),
  ]),
);

/** Text that is being typed and is not in the document yet, with what it started from. */
export type EditorDraft = v.InferOutput<typeof DraftSchema>;

export function createEditorDraftJournal(documentId: string, ownership?: Ownership<EditorDraft>) {
  return new LocalCell<EditorDraft>(documentId, {
    ...ownership,
    kind: "draft",
    initial: null,
    schema: DraftSchema,
    maxRecordChars: 1024 * 1024,
    mergeLoaded: (_loaded, current) => current,
    // The record may hold the only copy of something typed; only clearing the draft gives it up.
    canReplaceInvalid: (current) => current === null,
    label: "未提交输入",
    invalidAdvice: "当前输入请先保存到文档，再清理恢复记录。",
    saveFailedMessage: "未提交输入尚未暂存，当前内容仍保留在本页。请重试或先保存文档。",
  });
}
