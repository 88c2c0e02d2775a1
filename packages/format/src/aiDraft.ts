// What passes between the engine and the AI service: see docs/cloud-api.md.
import * as v from "valibot";
import { NonEmptyText, orAbsent } from "./lenient";
import { clip } from "./titles";

export const AI_TASK_TYPES = ["mindmap", "branch", "presentation"] as const;
export type AiTaskType = (typeof AI_TASK_TYPES)[number];

const MAX_ITEMS = 5000;
const MAX_GROUPS = 200;
const MAX_SCENES = 200;

const MAX_NAME_CHARS = 120;
const MAX_WORDING_CHARS = 500;

const Text = v.nullish(v.string(), "");

/** For what names a task, a map or a route. */
export const clipAiName = (text: string) => clip(text, MAX_NAME_CHARS);
/** For the title of a topic, and for a line of a scene. */
export const clipAiWording = (text: string) => clip(text, MAX_WORDING_CHARS);

export const AiName = v.pipe(v.string(), v.transform(clipAiName));
const Wording = v.pipe(v.string(), v.transform(clipAiWording));

function listOf<Item extends v.GenericSchema>(item: Item, maxLength = MAX_ITEMS) {
  return v.pipe(v.array(item), v.maxLength(maxLength));
}

const topicEntries = {
  id: NonEmptyText,
  parentId: v.nullish(NonEmptyText, null),
  title: v.string(),
  note: Text,
};

/** All that the service is told of a document. */
export const AiContextSchema = v.object({
  documentId: NonEmptyText,
  sheetId: NonEmptyText,
  rootNodeId: NonEmptyText,
  cloudDocument: v.boolean(),
  privateExcludedCount: v.number(),
  /** The public topics of the branch, in outline order. */
  nodes: v.array(v.object(topicEntries)),
});

const MapNodeSchema = v.object({
  ...topicEntries,
  title: Wording,
  /** Passages of the reference source that the topic rests on. */
  evidence: orAbsent(listOf(v.object({ blockId: v.string(), quote: Text }))),
});

const index = v.optional(v.pipe(v.number(), v.integer(), v.minValue(0)));

const OperationSchema = v.variant("type", [
  v.object({ type: v.literal("add"), ...topicEntries, parentId: NonEmptyText, index }),
  v.object({
    type: v.literal("update"),
    id: NonEmptyText,
    title: v.optional(v.string()),
    note: v.optional(v.string()),
  }),
  v.object({ type: v.literal("move"), id: NonEmptyText, parentId: NonEmptyText, index }),
  v.object({ type: v.literal("remove"), id: NonEmptyText }),
]);

const GroupSchema = v.object({
  id: NonEmptyText,
  title: AiName,
  reason: v.nullish(Wording, ""),
  dependsOn: v.optional(listOf(v.string(), MAX_GROUPS), () => []),
  operations: listOf(OperationSchema),
});

const SceneSchema = v.object({
  title: v.string(),
  layout: Text,
  /** The topic that the scene is about. */
  nodeId: v.nullish(NonEmptyText),
  points: listOf(v.object({ text: v.string(), nodeId: v.nullish(NonEmptyText) }), 100),
  speakerNotes: Text,
});

const quotedOnDocument = v.object({
  request: v.object({
    context: AiContextSchema,
    parameters: orAbsent(v.object({ audience: Text, targetMinutes: orAbsent(v.number()) })),
  }),
});

const draftEntries = { id: NonEmptyText, title: v.nullish(AiName, "") };

/** The shape alone. Whether its ids and its tree make sense is for the engine to find out. */
export const AiDraftSchema = v.variant("taskType", [
  v.object({
    ...draftEntries,
    taskType: v.literal("mindmap"),
    payload: v.object({ nodes: listOf(MapNodeSchema) }),
  }),
  v.object({
    ...draftEntries,
    taskType: v.literal("branch"),
    quote: quotedOnDocument,
    payload: v.object({ groups: listOf(GroupSchema, MAX_GROUPS) }),
  }),
  v.object({
    ...draftEntries,
    taskType: v.literal("presentation"),
    quote: quotedOnDocument,
    payload: v.object({ scenes: listOf(SceneSchema, MAX_SCENES) }),
  }),
]);

export type AiContext = v.InferOutput<typeof AiContextSchema>;
export type AiMapNode = v.InferOutput<typeof MapNodeSchema>;
export type AiOperation = v.InferOutput<typeof OperationSchema>;
export type AiChangeGroup = v.InferOutput<typeof GroupSchema>;
export type AiScene = v.InferOutput<typeof SceneSchema>;
export type AiDraftOf<Type extends AiTaskType> = Extract<
  v.InferOutput<typeof AiDraftSchema>,
  { taskType: Type }
>;

/** Tells the service that a draft was applied, or reverted. It holds no content. */
export const AiReceiptSchema = v.object({
  id: NonEmptyText,
  kind: v.picklist(["apply", "revert"]),
  /** The permit's id. It is also the `id` of an application's own receipt. */
  applicationId: NonEmptyText,
  draftId: NonEmptyText,
  deviceId: NonEmptyText,
  targetDocumentId: NonEmptyText,
  planHash: NonEmptyText,
  createdAt: v.string(),
});

export type AiReceipt = v.InferOutput<typeof AiReceiptSchema>;
