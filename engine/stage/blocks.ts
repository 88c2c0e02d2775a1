import { type StageBlockRole, sha256Hex, utf8Bytes } from "@velmora/format";
import { newId } from "../documents/ids";
import type { DraftBlock } from "./draft";
import type { StageSource, Topic } from "./source";

export function createBlock(
  role: StageBlockRole,
  text: string,
  fields: Partial<DraftBlock> = {},
): DraftBlock {
  return {
    id: newId("block"),
    role,
    text,
    nodeId: null,
    assetId: null,
    slot: 0,
    appearAt: 0,
    emphasizeAt: null,
    focusAt: null,
    align: "start",
    level: role === "title" ? "title" : role === "detail" ? "caption" : "body",
    color: null,
    x: null,
    y: null,
    ...fields,
  };
}

export function titleBlock(role: StageBlockRole, topic: Topic, fields?: Partial<DraftBlock>) {
  return createBlock(role, topic.title, { nodeId: topic.id, bindingField: "title", ...fields });
}

export function noteBlock(role: StageBlockRole, topic: Topic, fields?: Partial<DraftBlock>) {
  return createBlock(role, topic.note, { nodeId: topic.id, bindingField: "body", ...fields });
}

export function imageBlocks(topic: Topic): DraftBlock[] {
  return topic.assetIds.map((assetId) =>
    createBlock("image", "", { nodeId: topic.id, bindingField: "image", assetId }),
  );
}

export const isTitle = (block: DraftBlock) => block.role === "title";

export function topicOf(block: DraftBlock, source: StageSource): Topic | undefined {
  return block.nodeId === null ? undefined : source.topics.get(block.nodeId);
}

export const followsText = (block: DraftBlock) =>
  block.nodeId !== null && block.bindingField !== "image";

/** The text that the block stands for on the map; undefined when there is none. */
export function sourceTextOf(block: DraftBlock, source: StageSource): string | undefined {
  const topic = followsText(block) ? topicOf(block, source) : undefined;
  return block.bindingField === "body" ? topic?.note : topic?.title;
}

/** Enough to notice a change, without keeping a text that may become private. */
export const digestOf = (text: string) => sha256Hex(utf8Bytes(text)).slice(0, 16);

/** A block that says what its topic says follows it. Any other wording is the author's. */
export function reword(block: DraftBlock, text: string, source: StageSource): DraftBlock {
  if (block.maxLines && !block.rewrittenFrom && text === block.text) return block;
  if (!followsText(block)) return { ...block, text };
  const sourceText = sourceTextOf(block, source);
  if (sourceText === undefined) {
    return { ...block, text, rewrittenFrom: block.rewrittenFrom ?? digestOf(block.text) };
  }
  return text === sourceText
    ? { ...block, text, rewrittenFrom: undefined, maxLines: undefined }
    : { ...block, text, rewrittenFrom: digestOf(sourceText) };
}

/** The block says again what its topic says, shortened if it was so before. */
export const followAgain = (block: DraftBlock): DraftBlock => ({
  ...block,
  rewrittenFrom: undefined,
});

export function detach(block: DraftBlock): DraftBlock {
  const originNodeId = block.nodeId ?? block.originNodeId;
  return {
    ...block,
    nodeId: null,
    bindingField: undefined,
    rewrittenFrom: undefined,
    maxLines: undefined,
    originNodeId,
  };
}

/** The same block once more. Both follow their topic, and neither follows the other. */
export function repeated(block: DraftBlock): DraftBlock {
  return { ...block, id: newId("block"), linkId: undefined };
}

/** A block and its linked copies have the same key. */
export const linkKeyOf = (block: DraftBlock) => block.linkId ?? block.id;

export function linkedCopy(block: DraftBlock): DraftBlock {
  return { ...block, id: newId("block"), linkId: linkKeyOf(block) };
}

export const independentCopy = (block: DraftBlock) => repeated(detach(block));

/** Gives the block an entrance of its own, with its emphasis and focus at that moment. */
export function enterAt(block: DraftBlock, step: number): DraftBlock {
  const moved = (mark: number | null) => (mark === null ? null : step);
  return {
    ...block,
    appearAt: step,
    emphasizeAt: moved(block.emphasizeAt),
    focusAt: moved(block.focusAt),
  };
}
