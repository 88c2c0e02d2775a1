// Text in fields that save by themselves. They save through the engine, which hears nothing while
// the application is away, so every keystroke is kept here as well.
import * as v from "valibot";
import { LocalCell, type LocalCellKind, LocalIdSchema, type Ownership } from "./localCell";

const FieldTextSchema = v.object({
  /** The last three are titles typed ahead of their field: for a new child, a new sibling, the topic. */
  kind: v.picklist([
    "speakerNote",
    "link",
    "boundary",
    "summary",
    "relation",
    "child",
    "sibling",
    "topic",
  ]),
  /** Of the group or the relation, or else of the topic. */
  id: LocalIdSchema,
  text: v.string(),
  /** What the field held before the first keystroke. */
  base: v.optional(v.string()),
});

const StageTextSchema = v.object({
  sheetId: v.string(),
  sceneId: v.string(),
  blockId: v.optional(v.string()),
  text: v.string(),
});

export type FieldText = v.InferOutput<typeof FieldTextSchema>;

function journalOf<Entry extends { text: string }>(
  kind: LocalCellKind<unknown>["kind"],
  entry: v.GenericSchema<unknown, Entry>,
  targetOf: (entry: Entry) => string,
) {
  return (documentId: string, ownership?: Ownership<Entry[]>) =>
    new LocalCell<Entry[]>(documentId, {
      ...ownership,
      kind,
      initial: [],
      schema: v.array(entry),
      maxRecordChars: 1024 * 1024,
      mergeLoaded: (loaded, current) => [
        ...new Map([...loaded, ...current].map((one) => [targetOf(one), one])).values(),
      ],
      // Nothing would ever clear such a record, and what is typed now must be kept.
      canReplaceInvalid: () => true,
      label: "未提交输入",
      invalidAdvice: "",
      saveFailedMessage: "未提交输入尚未暂存，当前内容仍保留在本页。请重试或先保存文档。",
    });
}

export const createFieldJournal = journalOf(
  "fields",
  FieldTextSchema,
  ({ kind, id }) => `${kind}:${id}`,
);

export const createStageTextJournal = journalOf(
  "stage-texts",
  StageTextSchema,
  ({ sheetId, sceneId, blockId }) => [sheetId, sceneId, blockId].join(":"),
);
