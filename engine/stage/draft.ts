import {
  isRecord,
  NonEmptyText,
  orAbsent,
  orNull,
  parseJson,
  readAs,
  readEach,
  STAGE_ALIGNS,
  STAGE_BLOCK_ROLES,
  STAGE_COLUMNS,
  STAGE_LAYOUTS,
  STAGE_TEXT_LEVELS,
  STAGE_TRANSITIONS,
  sortBlocksBySlot,
} from "@velmora/format";
import * as v from "valibot";
import { refuse } from "../documents/refuse";
import { EditsSchema, earlierEdits } from "./edits";

// The presentation as it is stored: see docs/format.md. Drafts also come from the cloud and from
// backups, so a wrong value counts as absent and a wrong entry is skipped.

export const DRAFT_FORMAT = "tessun-stage";
export const DRAFT_VERSION = 1;
export const MAX_STEP = 999;

export const Step = v.pipe(v.number(), v.integer(), v.minValue(0), v.maxValue(MAX_STEP));
export const ThemeId = v.picklist(["paper", "stage-dark"]);
const Finite = v.pipe(v.number(), v.finite());
const Text = v.fallback(v.string(), "");
const OptionalText = orAbsent(NonEmptyText);

function listOf<T>(entry: v.GenericSchema<unknown, T>) {
  return v.pipe(
    v.optional(v.unknown(), null),
    v.transform((list) => readEach(entry, list)),
  );
}

const BlockSchema = v.object({
  id: NonEmptyText,
  role: v.fallback(v.picklist(STAGE_BLOCK_ROLES), "point"),
  text: Text,
  nodeId: orNull(NonEmptyText),
  bindingField: orAbsent(v.picklist(["title", "body", "image"])),
  /** The digest of the topic's text when the author rewrote it. Absent while the block follows. */
  rewrittenFrom: OptionalText,
  /** The block stands for only as much of its topic's text as fits into so many lines. */
  maxLines: orAbsent(v.pipe(v.number(), v.integer(), v.minValue(1))),
  /** The topic that a detached block came from. Its privacy still holds. */
  originNodeId: OptionalText,
  /** Shared by a block and its linked copies, which keep the same text and picture. */
  linkId: OptionalText,
  assetId: orNull(NonEmptyText),
  slot: v.fallback(Finite, 0),
  column: orAbsent(v.picklist(STAGE_COLUMNS)),
  appearAt: v.fallback(Step, 0),
  emphasizeAt: orNull(Step),
  focusAt: orNull(Step),
  align: v.fallback(v.picklist(STAGE_ALIGNS), "start"),
  level: v.fallback(v.picklist(STAGE_TEXT_LEVELS), "body"),
  color: orNull(NonEmptyText),
  x: orNull(Finite),
  y: orNull(Finite),
});

/** A passage of the speaker notes that came from a topic. */
const QuoteSchema = v.object({
  nodeId: NonEmptyText,
  /** Absent for the author's own wording, which does not follow the topic. */
  field: orAbsent(v.picklist(["title", "body", "privateNote"])),
  text: Text,
  withheld: orAbsent(v.literal(true)),
  /** More topics whose words the author's wording repeats. It is withheld with any of them. */
  echoedNodeIds: orAbsent(v.array(NonEmptyText)),
});

const SceneSchema = v.object({
  id: NonEmptyText,
  layout: v.fallback(v.picklist(STAGE_LAYOUTS), "thesis"),
  blocks: v.pipe(
    listOf(BlockSchema),
    v.transform((blocks) => sortBlocksBySlot(blocks)),
  ),
  /** Blocks of private topics, which wait here without the topics' content. */
  withheldBlocks: listOf(BlockSchema),
  /** The scene is about a private topic. */
  withheld: orAbsent(v.literal(true)),
  /** It was hidden in the deck that it came from, and so is not handed to the audience. */
  hiddenSlide: orAbsent(v.literal(true)),
  speakerNotes: Text,
  quotes: listOf(QuoteSchema),
  focusNodeId: orNull(NonEmptyText),
  themeId: orNull(ThemeId),
  chapter: Text,
  /** The topic whose title is the chapter. */
  chapterNodeId: OptionalText,
  transition: v.fallback(v.picklist(STAGE_TRANSITIONS), "focus"),
  columnRatio: v.fallback(Finite, 0.5),
  camera: listOf(v.object({ step: Step, scale: Finite, x: Finite, y: Finite })),
});

const RouteSchema = v.object({
  id: NonEmptyText,
  name: v.fallback(NonEmptyText, "主线"),
  sceneIds: listOf(v.string()),
  detourSceneIds: listOf(v.string()),
  exploreSceneIds: listOf(v.string()),
  audience: Text,
  targetMinutes: orNull(v.pipe(v.number(), v.integer(), v.minValue(1))),
});

export const AssetSchema = v.object({
  id: NonEmptyText,
  name: Text,
  mimeType: Text,
  cached: v.fallback(v.boolean(), true),
});

const StoredDraftSchema = v.object({
  format: v.literal(DRAFT_FORMAT),
  version: v.fallback(v.number(), DRAFT_VERSION),
  id: NonEmptyText,
  sourceSheetId: Text,
  /** Rises with every change by the author. Following the map leaves it alone. */
  updatedAt: Text,
  /** Set by an import that replaced the talk. Otherwise the title is the document's. */
  ownTitle: OptionalText,
  /** Absent in earlier drafts, which hold shortened texts as if they were the author's wording. */
  gistsFollow: orAbsent(v.literal(true)),
  /** Absent in earlier drafts, in which scenes share the title of their topic. */
  separateTitles: orAbsent(v.literal(true)),
  themeId: v.fallback(ThemeId, "paper"),
  themes: listOf(
    v.object({
      id: ThemeId,
      background: OptionalText,
      surface: OptionalText,
      ink: OptionalText,
      muted: OptionalText,
      accent: OptionalText,
      apricot: OptionalText,
    }),
  ),
  routes: v.pipe(listOf(RouteSchema), v.minLength(1)),
  activeRouteId: Text,
  scenes: listOf(SceneSchema),
  assets: listOf(AssetSchema),
  edits: orAbsent(EditsSchema),
  /** By the present id of a topic that was cut and pasted, the one before. An undo brings that back. */
  formerIds: orAbsent(v.record(v.string(), v.string())),
});

const DraftSchema = v.pipe(
  StoredDraftSchema,
  v.transform((draft) => ({ ...draft, edits: draft.edits ?? earlierEdits(draft) })),
);

export type Draft = v.InferOutput<typeof DraftSchema>;
export type DraftRoute = v.InferOutput<typeof RouteSchema>;
export type DraftScene = v.InferOutput<typeof SceneSchema>;
export type DraftBlock = v.InferOutput<typeof BlockSchema>;
export type NoteQuote = v.InferOutput<typeof QuoteSchema>;

/** Undefined for a text that holds no presentation. */
export function readDraft(serialized: string): Draft | undefined {
  const json = parseJson(serialized);
  if (isRecord(json) && typeof json.version === "number" && json.version > DRAFT_VERSION) {
    refuse("FORMAT_VERSION_UNSUPPORTED", "这份演说由更新的版本保存，请升级应用后再打开。");
  }
  return readAs(DraftSchema, json);
}
