import { ownValue } from "@velmora/format";
import { titleInOneLine } from "@velmora/markdown";
import { followsText, sourceTextOf, topicOf } from "./blocks";
import type { Draft, DraftBlock, DraftScene, NoteQuote } from "./draft";
import { excerptOf } from "./excerpt";
import { followNotes } from "./notes";
import { withBlocks } from "./scenes";
import type { StageSource } from "./source";

function followBlock(block: DraftBlock, source: StageSource): DraftBlock {
  const topic = topicOf(block, source);
  if (!topic) return block;
  if (block.bindingField === "image") {
    const [first] = topic.assetIds;
    return !first || topic.assetIds.includes(block.assetId ?? "")
      ? block
      : { ...block, assetId: first };
  }
  const text = sourceTextOf(block, source) ?? block.text;
  if (block.maxLines && !block.rewrittenFrom) {
    return { ...block, text: excerptOf(text, block.maxLines, block.bindingField) || text };
  }
  if (text === block.text)
    return block.rewrittenFrom ? { ...block, rewrittenFrom: undefined } : block;
  return block.rewrittenFrom ? block : { ...block, text };
}

/** The draft travels to the cloud and into backups, so it forgets what it had from the topic. */
function withhold(block: DraftBlock): DraftBlock {
  if (block.bindingField === "image") return { ...block, assetId: null };
  return followsText(block) && !block.rewrittenFrom ? { ...block, text: "" } : block;
}

function followPrivacy(scene: DraftScene, source: StageSource): DraftScene {
  const isPrivate = (block: DraftBlock) =>
    source.privateIds.has(block.nodeId ?? block.originNodeId ?? "");
  // A private topic that was then deleted stays out for good.
  const isPublic = (block: DraftBlock) =>
    source.topics.has(block.nodeId ?? block.originNodeId ?? "");
  const leaving = scene.blocks.filter(isPrivate);
  const returning = scene.withheldBlocks.filter(isPublic).sort((a, b) => a.slot - b.slot);
  if (leaving.length + returning.length === 0) return scene;

  const blocks = scene.blocks.filter((block) => !isPrivate(block));
  for (const block of returning) blocks.splice(block.slot, 0, block);
  const waiting = scene.withheldBlocks.filter((block) => !isPublic(block));
  return withBlocks({ ...scene, withheldBlocks: [...waiting, ...leaving.map(withhold)] }, blocks);
}

/** A chapter has no mark for a missing source, so it leaves with its topic, private or deleted. */
function followChapter({ chapter, chapterNodeId }: DraftScene, source: StageSource): string {
  if (!chapterNodeId) return chapter;
  return titleInOneLine(source.topics.get(chapterNodeId)?.title ?? "");
}

type CurrentId = <Id extends string | null | undefined>(id: Id) => Id | string;

/**
 * A branch that was cut and pasted has new ids, until that is undone. But what is secret under an id
 * that it had before stays so. Adds to `formerIds` what it needs to find the way back.
 */
function idFinder(
  { topics, privateIds, successors }: StageSource,
  formerIds: Record<string, string>,
): CurrentId {
  return (id) => {
    if (!id) return id;
    const line: string[] = [id];
    for (let at = ownValue(formerIds, id); at && !line.includes(at); at = ownValue(formerIds, at))
      line.push(at);
    const secret = line.find((each) => privateIds.has(each));
    if (secret || topics.has(id)) return secret ?? id;
    const successor = successors.get(id);
    if (!successor) return line.find((former) => topics.has(former)) ?? id;
    formerIds[successor] = id;
    return successor;
  };
}

function followMoves(scene: DraftScene, currentId: CurrentId): DraftScene {
  const followBinding = (block: DraftBlock) => ({
    ...block,
    nodeId: currentId(block.nodeId),
    originNodeId: currentId(block.originNodeId),
  });
  const followQuoted = (quote: NoteQuote) => ({
    ...quote,
    nodeId: currentId(quote.nodeId),
    echoedNodeIds: quote.echoedNodeIds?.map(currentId),
  });
  return {
    ...scene,
    blocks: scene.blocks.map(followBinding),
    withheldBlocks: scene.withheldBlocks.map(followBinding),
    quotes: scene.quotes.map(followQuoted),
    focusNodeId: currentId(scene.focusNodeId),
    chapterNodeId: currentId(scene.chapterNodeId),
  };
}

function followScene(stored: DraftScene, source: StageSource): DraftScene {
  const scene = followPrivacy(stored, source);
  const focusId = scene.focusNodeId ?? "";
  const withheld =
    source.privateIds.has(focusId) || (scene.withheld && !source.topics.has(focusId));
  const blocks = scene.blocks.map((block) => followBlock(block, source));
  return followNotes(
    { ...scene, blocks, chapter: followChapter(scene, source), withheld: withheld || undefined },
    source,
  );
}

/** Brings the draft up to date with the map: texts, pictures, and what has turned private. */
export function followMap(draft: Draft, source: StageSource): Draft {
  if (source.successors.size === 0 && !draft.formerIds)
    return { ...draft, scenes: draft.scenes.map((scene) => followScene(scene, source)) };
  const formerIds = { ...draft.formerIds };
  const currentId = idFinder(source, formerIds);
  const scenes = draft.scenes.map((scene) => followScene(followMoves(scene, currentId), source));
  return { ...draft, formerIds, scenes };
}
