import {
  isInlineBlock,
  JsonObject,
  NonEmptyText,
  normalizeStageThemeId,
  orAbsent,
  orNull,
  type PublishedStage,
  readAs,
  readEach,
  STAGE_ALIGNS,
  STAGE_COLUMNS,
  STAGE_TEXT_LEVELS,
  type StageBlock,
  type StageBlockRole,
  type StageLayout,
  type StageRelation,
  type StageScene,
  type StageThemeId,
  type StageTransition,
} from "@velmora/format";
import { literalTitle, parseMarkdownBlocks } from "@velmora/markdown";
import * as v from "valibot";
import { stagePublicationAssetUrl } from "@/cloud/service/stage/links";

// A publication comes from someone else's device, so any value may stand anywhere in it.

/** A publication as scenes that the renderer can draw. */
export interface ViewerStage {
  id: string;
  title: string;
  routeId: string;
  routeName: string;
  themeId: StageThemeId;
  mainScenes: StageScene[];
  detourScenes: StageScene[];
  exploreScenes: StageScene[];
  allScenesById: Map<string, StageScene>;
  assetUris: Record<string, string>;
}

export const DEFAULT_ROUTE_ID = "route-1";

const Finite = v.pipe(v.number(), v.finite());
const Text = v.fallback(v.string(), "");
const Unread = v.optional(v.unknown());
const nameOr = (fallback: string) =>
  v.fallback(v.pipe(v.string(), v.trim(), v.nonEmpty()), fallback);

/** A later version may know more words. They are kept, and drawn like the default. */
const word = <Known extends string>() => v.custom<Known>((value) => typeof value === "string");

const Block = v.object({
  id: v.string(),
  role: v.fallback(word<StageBlockRole>(), "point"),
  text: Text,
  assetId: orNull(v.string()),
  slot: orAbsent(Finite),
  column: v.fallback(v.picklist(STAGE_COLUMNS), "main"),
  appearAt: v.fallback(Finite, 0),
  emphasizeAt: orNull(Finite),
  focusAt: orNull(Finite),
  align: v.fallback(v.picklist(STAGE_ALIGNS), "start"),
  level: v.fallback(v.picklist(STAGE_TEXT_LEVELS), "body"),
  color: orNull(v.string()),
  x: orNull(Finite),
  y: orNull(Finite),
});

const CameraKey = v.object({ step: Finite, scale: Finite, x: Finite, y: Finite });

const Relation = v.pipe(
  JsonObject,
  v.object({ fromBlockId: orNull(v.string()), toBlockId: orNull(v.string()), label: Text }),
);

const Scene = v.object({
  id: v.string(),
  chapter: Text,
  layout: v.fallback(word<StageLayout>(), "thesis"),
  themeId: orAbsent(word<StageThemeId>()),
  transition: v.fallback(word<StageTransition>(), "focus"),
  columnRatio: v.fallback(Finite, 0.56),
  blocks: Unread,
  camera: Unread,
  relations: Unread,
});

const Heading = v.object({
  id: Text,
  title: nameOr("演说演示"),
  routeId: v.fallback(v.string(), DEFAULT_ROUTE_ID),
  routeName: nameOr("主线"),
});

/** A point is published as a block's Markdown, whose escapes a label or a relation would show. */
function withTitleText<Read extends Pick<StageBlock, "role" | "level" | "text">>(block: Read) {
  if (isInlineBlock(block) || !block.text.includes("\\")) return block;
  const [first, ...rest] = parseMarkdownBlocks(block.text);
  const [only, ...more] = first?.type === "paragraph" && rest.length === 0 ? first.children : [];
  return only?.type === "text" && more.length === 0
    ? { ...block, text: literalTitle(only.value), markdown: block.text }
    : block;
}

function readRelations(list: unknown, sceneId: string, blocks: StageBlock[]): StageRelation[] {
  const textOf = (blockId: string | null) => blocks.find(({ id }) => id === blockId)?.text ?? "";
  return (Array.isArray(list) ? list : []).flatMap((entry, position) => {
    const relation = readAs(Relation, entry);
    if (!relation) return [];
    return {
      ...relation,
      id: `pub-rel-${sceneId}-${position}`,
      fromNodeId: "",
      toNodeId: "",
      fromTitle: textOf(relation.fromBlockId),
      toTitle: textOf(relation.toBlockId),
    };
  });
}

function toScene(published: v.InferOutput<typeof Scene>, stageThemeId: StageThemeId): StageScene {
  const { relations: publishedRelations, ...scene } = published;
  const blocks = readEach(Block, scene.blocks)
    .map(withTitleText)
    .map((block, position) => ({
      ...block,
      nodeId: null,
      slot: block.slot ?? position,
    }));
  const heading = blocks.find(({ role, text }) => role === "title" && text.trim());
  const relations = readRelations(publishedRelations, scene.id, blocks);
  return {
    ...scene,
    title: heading?.text.trim() || scene.chapter || "演说幕",
    blocks,
    speakerNotes: "",
    focusNodeId: null,
    themeId: scene.themeId ?? stageThemeId,
    camera: readEach(CameraKey, scene.camera),
    ...(relations.length > 0 && { relations }),
  };
}

function readAssetUris(assets: unknown, publicationId: string, apiBase: string) {
  const entries = readEach(v.object({ id: NonEmptyText }), assets).flatMap(({ id }) => {
    try {
      return [[id, stagePublicationAssetUrl(apiBase, publicationId, id)] as const];
    } catch {
      // Not every text can stand in a path.
      return [];
    }
  });
  return Object.fromEntries(entries);
}

export function publicationToJorScenes(publication: PublishedStage, apiBase: string): ViewerStage {
  const heading = v.parse(Heading, publication);
  const themeId = normalizeStageThemeId(readAs(JsonObject, publication.theme)?.id);
  const allScenesById = new Map(
    readEach(Scene, publication.scenes).map((scene) => [scene.id, toScene(scene, themeId)]),
  );
  const pick = (ids: unknown) =>
    readEach(v.string(), ids).flatMap((id) => allScenesById.get(id) ?? []);
  const mainScenes = pick(publication.sceneOrder);
  return {
    ...heading,
    themeId,
    mainScenes: mainScenes.length > 0 ? mainScenes : [...allScenesById.values()],
    detourScenes: pick(publication.detourSceneIds),
    exploreScenes: pick(publication.exploreSceneIds),
    allScenesById,
    assetUris: heading.id ? readAssetUris(publication.assets, heading.id, apiBase) : {},
  };
}
