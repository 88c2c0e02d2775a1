import type { StageAsset, StageColumn } from "@velmora/format";
import {
  detach,
  followsText,
  imageBlocks,
  isTitle,
  reword,
  sourceTextOf,
  titleBlock,
} from "../blocks";
import type { Draft, DraftBlock, DraftScene } from "../draft";
import { reject } from "../reject";
import { sideBlocksOf, switchColumn, withBlocks } from "../scenes";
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

export function registerAsset(draft: Draft, asset: StageAsset): Draft {
  return { ...draft, assets: [...draft.assets.filter(({ id }) => id !== asset.id), asset] };
}

function requireSourceText(block: DraftBlock, source: StageSource): string {
  return sourceTextOf(block, source) ?? reject("这个内容块没有可以跟随的源节点文字。");
}

/** A picture goes on being one when its new topic has a picture. */
function bind(block: DraftBlock, topic: Topic): DraftBlock {
  const bound = { ...detach(block), nodeId: topic.id, originNodeId: undefined };
  const [assetId] = topic.assetIds;
  if (block.role === "image" && assetId) return { ...bound, bindingField: "image", assetId };
  const role = block.role === "image" ? "point" : block.role;
  return { ...bound, role, bindingField: "title", text: topic.title, assetId: null };
}

function inColumn(scene: DraftScene, block: DraftBlock, column: StageColumn): DraftScene {
  if (column === (sideBlocksOf(scene)?.has(block) ? "side" : "main")) return scene;
  return isTitle(block) ? reject("标题横跨整幕，不能移入副栏。") : switchColumn(scene, block);
}

export const CONTENT_COMMANDS: CommandFamily<"block" | "theme" | "asset" | "content" | "source"> = {
  "block.setText": (draft, command, source) =>
    editContent(draft, command, (block) => reword(block, command.text, source)),

  "block.detach": (draft, command) => editContent(draft, command, detach),

  "block.restoreFollow": (draft, command, source) =>
    editContent(draft, command, (block) => reword(block, requireSourceText(block, source), source)),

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
    editScene(draft, target.sceneId, (scene) => {
      const topic = topicIn(source, nodeId);
      return withBlocks(scene, [
        ...scene.blocks,
        titleBlock("point", topic),
        ...imageBlocks(topic),
      ]);
    }),

  // The topic has been changed already. This brings every block that shows it back in line.
  "source.editField": (draft, { nodeId, field, text }, source) => {
    const { id } = topicIn(source, nodeId);
    const showsField = (block: DraftBlock) =>
      followsText(block) && block.nodeId === id && (block.bindingField ?? "title") === field;
    return mapBlocks(draft, (block) => {
      if (!showsField(block)) return block;
      return block.maxLines ? { ...block, rewrittenFrom: undefined } : reword(block, text, source);
    });
  },
};
