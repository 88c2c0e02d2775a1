/*
 * Turns a draft and the source it follows into the data that the author's screen shows. viewStage
 * leaves out withheld scenes and builds the others with viewScene, which sends its blocks through
 * viewBlock for their state and through writeBackOf for the text to save. Relations come from the
 * map and are matched to the scene's blocks. The draft and the source are only read: what changes
 * goes into new objects.
 */
import {
  isInlineBlock,
  resolveSheetEntryTitle,
  type StageBlock,
  type StagePayload,
  type StageRelation,
  type StageScene,
} from "@velmora/format";
import { stripInlineMarkdownText, titleInOneLine } from "@velmora/markdown";
import { digestOf, followsText, sourceTextOf, topicOf } from "./blocks";
import type { Draft, DraftBlock, DraftScene } from "./draft";
import { withExcerptAs } from "./excerpt";
import { overflows } from "./fill";
import { mapSceneLists } from "./routes";
import { sideBlocksOf } from "./scenes";
import type { StageSource } from "./source";
import { titleAsMarkdown, withoutEscapes } from "./wording";

/** The presentation as its author sees it. */
export type StageView = Required<
  Omit<StagePayload, "canUndo" | "canRedo" | "syncNotice" | "serialized">
>;

/**
 * A block bound to no topic has nothing to miss. An image block also misses its source when the
 * topic remains but holds no pictures.
 */
function isSourceMissing(block: DraftBlock, source: StageSource): boolean {
  if (block.nodeId === null) return false;
  const topic = topicOf(block, source);
  return !topic || (block.bindingField === "image" && topic.assetIds.length === 0);
}

/**
 * The first case that applies decides, so a block without its source is not also marked as
 * changed.
 */
function viewBlock(block: DraftBlock, source: StageSource): StageBlock {
  const { rewrittenFrom, originNodeId: _origin, linkId: _link, maxLines: _lines, ...shown } = block;
  if (isSourceMissing(block, source)) return { ...shown, sourceMissing: true };
  if (block.bindingField === "title" && !rewrittenFrom && !isInlineBlock(block)) {
    const markdown = titleAsMarkdown(block.text);
    return markdown === block.text ? shown : { ...shown, markdown };
  }
  const sourceText = sourceTextOf(block, source);
  // rewrittenFrom is compared with the digest of the topic's present text, so only rewritten
  // blocks can be marked, and only once that text differs.
  const hasChanged =
    rewrittenFrom && sourceText !== undefined && digestOf(sourceText) !== rewrittenFrom;
  return hasChanged ? { ...shown, sourceChanged: true, sourceText } : shown;
}

/** Writing a block back must neither cut its topic's text short, nor put escapes into a plain note. */
function writeBackOf(block: DraftBlock, source: StageSource): Pick<StageBlock, "writeBackText"> {
  const { text, maxLines, bindingField } = block;
  const sourceText = sourceTextOf(block, source);
  if (sourceText === undefined) return {};
  // With maxLines the block shows an excerpt, so its text has to be joined with the whole source
  // text first.
  const whole = maxLines ? withExcerptAs(text, sourceText, maxLines, bindingField) : text;
  const isPlain = bindingField === "body" && topicOf(block, source)?.isNotePlain;
  const writeBackText = isPlain ? withoutEscapes(whole) : whole;
  // No field means that the block's own text can be written back as it is.
  return writeBackText === text ? {} : { writeBackText };
}

/** The map's relations between the topics of one scene. */
function viewRelations({ blocks }: DraftScene, source: StageSource): StageRelation[] {
  // Body blocks are left out, or a relation could end at a topic's note. If two blocks name one
  // topic, the later one takes the relation.
  const named = blocks.filter((block) => followsText(block) && block.bindingField !== "body");
  const blockOf = new Map(named.map((block) => [block.nodeId, block]));
  return source.relations.flatMap(({ id, from, to, label = "" }) => {
    const [start, end] = [blockOf.get(from), blockOf.get(to)];
    if (!start || !end) return [];
    return {
      id,
      fromNodeId: from,
      toNodeId: to,
      fromBlockId: start.id,
      toBlockId: end.id,
      fromTitle: stripInlineMarkdownText(start.text),
      toTitle: stripInlineMarkdownText(end.text),
      label,
    };
  });
}

function titleAmong(blocks: readonly StageBlock[]): string {
  const heading = blocks.find(({ role, text }) => role === "title" && text.trim());
  return stripInlineMarkdownText(heading?.text.trim() ?? "");
}

function viewScene(scene: DraftScene, source: StageSource): StageScene {
  const { id, layout, speakerNotes, themeId, chapter, transition, columnRatio, camera } = scene;
  // The column in which a block is drawn, whatever an earlier layout has left in the draft.
  const side = sideBlocksOf(scene);
  // The column comes last to override the one in the draft. The set compares objects, so it is
  // asked for the draft's block, not for the copy made here.
  const blocks = scene.blocks.map(
    (block): StageBlock => ({
      ...viewBlock(block, source),
      ...writeBackOf(block, source),
      column: side?.has(block) ? "side" : "main",
    }),
  );
  // A focus on a topic that the source does not hold, such as a private one, becomes null.
  return {
    id,
    title: titleAmong(blocks),
    layout,
    blocks,
    speakerNotes,
    focusNodeId: source.topics.has(scene.focusNodeId ?? "") ? scene.focusNodeId : null,
    themeId,
    chapter,
    transition,
    columnRatio,
    camera,
    layoutPlan: { overflow: overflows(scene.blocks) },
    relations: viewRelations(scene, source),
  };
}

/** The draft must have followed this source. */
export function viewStage(draft: Draft, source: StageSource): StageView {
  const scenes = draft.scenes.filter((scene) => !scene.withheld);
  const shownIds = new Set(scenes.map(({ id }) => id));
  // An empty ownTitle still counts as a title; only null or undefined falls back to the sheet's.
  // Routes lose the ids of withheld scenes, so none points to a scene that is absent below.
  return {
    documentId: source.documentId,
    sheetId: source.sheetId,
    title:
      draft.ownTitle ??
      resolveSheetEntryTitle({
        title: source.title,
        rootTitle: titleInOneLine(source.root?.title ?? ""),
      }),
    themeId: draft.themeId,
    themes: draft.themes,
    routes: draft.routes.map((route) =>
      mapSceneLists(route, (ids) => ids.filter((id) => shownIds.has(id))),
    ),
    activeRouteId: draft.activeRouteId,
    scenes: scenes.map((scene) => viewScene(scene, source)),
  };
}
