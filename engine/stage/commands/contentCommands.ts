/*
 * Carries out the commands that change what a talk shows: blocks, theme, assets and topics placed
 * from the map. Commands that alter a block's text, source or picture go through `editContent` and
 * so reach its linked copies, while style and timing go through `editBlock` and stay with the one
 * addressed. Placing, moving and removing rebuild a single scene's block list. Handlers return a
 * new draft, and a refusal throws before anything is returned.
 */
import type { StageAsset, StageColumn } from "@velmora/format";
import {
  detach,
  followAgain,
  followsText,
  imageBlocks,
  isTitle,
  noteBlock,
  reword,
  sourceTextOf,
  titleBlock,
} from "../blocks";
import type { Draft, DraftBlock, DraftScene } from "../draft";
import { MAX_POINT_LINES, within } from "../excerpt";
import { quoteBlock } from "../notes";
import { reject } from "../reject";
import { appendBlocks, sideBlocksOf, switchColumn, withBlocks } from "../scenes";
import type { StageSource, Topic } from "../source";
import {
  blockIn,
  type CommandFamily,
  editBlock,
  editContent,
  editScene,
  mapBlocks,
  movedTo,
  topicIn,
} from "./editing";

/**
 * An asset registered again replaces the entry with its id and moves to the end, so ids stay
 * unique.
 */
export function registerAsset(draft: Draft, asset: StageAsset): Draft {
  return { ...draft, assets: [...draft.assets.filter(({ id }) => id !== asset.id), asset] };
}

function requireSourceText(block: DraftBlock, source: StageSource): string {
  // Only a missing source text is refused; an empty one passes.
  return sourceTextOf(block, source) ?? reject("这个内容块没有可以跟随的源节点文字。");
}

/** What stands for a topic: its title and pictures, or else its note. */
function blocksFor(topic: Topic): [DraftBlock, ...DraftBlock[]] {
  const title = topic.title.trim() ? [titleBlock("point", topic)] : [];
  const note = topic.note.trim() ? [noteBlock("point", topic)] : [];
  const shown = [...title, ...imageBlocks(topic)];
  // The note steps in only when there is neither title nor picture. A topic with a title and two
  // pictures gives three blocks, one with just a note gives one. The result is never empty, which
  // callers rely on when they take the first.
  const [first, ...others] = shown.length > 0 ? shown : note;
  return first ? [first, ...others] : reject("这个节点还没有内容，请先在脑图中填写。");
}

/** The presenter's notes get the whole of what the scene has no room for. */
function place(scene: DraftScene, topic: Topic, source: StageSource): DraftScene {
  const blocks = blocksFor(topic).map((block) => within(MAX_POINT_LINES, block));
  // The blocks are appended first, then those marked with maxLines are quoted one after another
  // into the notes of that scene.
  return blocks
    .filter(({ maxLines }) => maxLines)
    .reduce((noted, block) => quoteBlock(noted, block, source), appendBlocks(scene, blocks));
}

const isPicture = ({ role }: DraftBlock) => role === "image";

/** A picture goes on being one, with its caption, when its new topic has a picture. */
function bind(block: DraftBlock, topic: Topic): DraftBlock {
  const [first, ...others] = blocksFor(topic);
  // A text block bound to a topic with title and picture takes the title, a picture block the
  // picture. If there is no title, the picture comes first and is shown for either.
  const shown = (isPicture(block) && others.find(isPicture)) || first;
  const { bindingField, assetId } = shown;
  // The new fields must follow the spread to win over the old binding. assetId is written even
  // when undefined, so a picture block that becomes text drops its old picture.
  const bound = {
    ...detach(block),
    nodeId: topic.id,
    originNodeId: undefined,
    bindingField,
    assetId,
  };
  // A picture turned into text becomes a point. Other blocks keep their role, so a title stays a
  // title.
  if (!isPicture(shown))
    return { ...bound, role: isPicture(block) ? "point" : block.role, text: shown.text };
  // Reached only when a picture would be shown, and a title has to be text.
  if (isTitle(block)) reject("这个节点没有标题，请选择另一个节点。");
  return { ...bound, role: "image", text: isPicture(block) ? block.text : "" };
}

function inColumn(scene: DraftScene, block: DraftBlock, column: StageColumn): DraftScene {
  // Without a set of side blocks, each block counts as main. Asking for the column a block is
  // already in changes nothing, so a title can still be reordered.
  if (column === (sideBlocksOf(scene)?.has(block) ? "side" : "main")) return scene;
  return isTitle(block) ? reject("标题横跨整幕，不能移入副栏。") : switchColumn(scene, block);
}

/**
 * The type demands a handler for each command of these five families, so a new command type fails
 * to compile until it is handled.
 */
export const CONTENT_COMMANDS: CommandFamily<"block" | "theme" | "asset" | "content" | "source"> = {
  "block.setText": (draft, command, source) =>
    editContent(draft, command, (block) => reword(block, command.text, source)),

  "block.detach": (draft, command) => editContent(draft, command, detach),

  "block.restoreFollow": (draft, command, source) =>
    editContent(draft, command, (block) => {
      // Called only for its refusal; the text it returns is not needed.
      requireSourceText(block, source);
      return followAgain(block);
    }),

  "block.acknowledgeSource": (draft, command, source) =>
    editContent(draft, command, (block) => {
      requireSourceText(block, source);
      return reword(block, block.text, source);
    }),

  "block.bindSource": (draft, command, source) =>
    editContent(draft, command, (block) => bind(block, topicIn(source, command.nodeId))),

  "block.setAsset": (draft, { assetId, name, mimeType, cached, ...address }) =>
    editContent(
      registerAsset(draft, { id: assetId, name, mimeType, cached }),
      address,
      (block) => ({ ...detach(block), role: "image", assetId }),
    ),

  "block.setStyle": (draft, { align, level, color, ...address }) =>
    editBlock(draft, address, { align, level, color: color || null }),

  "block.setPerformance": (draft, { appearAt, emphasizeAt, focusAt, ...address }) =>
    editBlock(draft, address, { appearAt, emphasizeAt, focusAt }),

  "block.focus": (draft, command) => editBlock(draft, command, { focusAt: command.step }),

  "block.move": (draft, { sceneId, blockId, slot, column }) =>
    editScene(draft, sceneId, (stored) => {
      // Changing the column may give the scene new block objects. The block is looked up again
      // because `movedTo` compares by identity: a stale object would not be taken out and would
      // appear twice.
      const scene = inColumn(stored, blockIn(stored, blockId), column);
      return withBlocks(scene, movedTo(scene.blocks, blockIn(scene, blockId), slot));
    }),

  "block.remove": (draft, { sceneId, blockId }) =>
    editScene(draft, sceneId, (scene) => {
      const removed = blockIn(scene, blockId);
      return withBlocks(
        scene,
        scene.blocks.filter((block) => block !== removed),
      );
    }),

  "theme.set": (draft, { themeId }) => ({ ...draft, themeId }),

  "asset.register": (draft, { asset }) => registerAsset(draft, asset),

  "content.place": (draft, { nodeId, target }, source) =>
    editScene(draft, target.sceneId, (scene) => place(scene, topicIn(source, nodeId), source)),

  // The topic has been changed already. What was written back follows it; other wordings of it stay.
  "source.editField": (draft, { nodeId, field, text }, source) => {
    const { id } = topicIn(source, nodeId);
    // A block without a bindingField counts as bound to the title.
    const isWrittenBack = (block: DraftBlock) =>
      followsText(block) &&
      block.nodeId === id &&
      (block.bindingField ?? "title") === field &&
      block.text === text;
    return mapBlocks(draft, (block) => (isWrittenBack(block) ? followAgain(block) : block));
  },
};
