/*
 * Edits the content blocks of one scene: buttons to add blocks, a strip of chips to select one,
 * and an editor for the selected block. Actions are described as Control objects that carry either
 * a command or a callback, and the shared row components draw them. Selection and the text being
 * typed live in the panel, so this code keeps no state of its own. The editor is keyed by block id
 * and mounts anew when the selection moves to another block.
 */
import { type StageBlock, type StageScene, sortBlocksBySlot } from "@velmora/format";
import { titleInOneLine } from "@velmora/markdown";
import { blockRoleLabelZh, dotted } from "../../scene/labels";
import { blockMoves, blockSteps, blockStyles } from "./blockControls";
import type { Control } from "./control";
import type { PanelPart } from "./panelProps";
import { ChipStrip, ControlRow, PanelCard, PanelInput, RepairCard } from "./parts";

type SceneProps = PanelPart & { scene: StageScene };
type BlockProps = SceneProps & { block: StageBlock };

export function CanvasTab({ panel, scene }: SceneProps) {
  const { selectedBlock } = panel;
  // The new point is a fixed command with its starting text. The image and the map node need
  // something picked first, so those two call the panel instead.
  const additions: Control[] = [
    {
      label: "+ 要点",
      testID: "jor-stage-add-point-btn",
      command: { type: "scene.addIndependent", sceneId: scene.id, text: "新要点", role: "point" },
    },
    {
      label: "+ 图片",
      testID: "jor-stage-add-image-btn",
      run: panel.onInsertImageBlock,
    },
    {
      label: "+ 从导图插节点",
      testID: "jor-stage-insert-from-map-btn",
      run: () => panel.onOpenSourcePicker("insert"),
    },
  ];
  // Numbers come from the position after sorting by slot, not from the order in scene.blocks: the
  // block sorted second starts with "2." whatever its place in the array. An image is labelled as
  // such even if it has text, and any other block without text is labelled as blank.
  const chips = sortBlocksBySlot(scene.blocks).map<Control>(({ id, role, text }, index) => ({
    label: dotted(
      `${index + 1}. ${blockRoleLabelZh(role)}`,
      role === "image" ? "插图" : titleInOneLine(text) || "空白",
    ),
    maxLabelWidth: 140,
    testID: `jor-stage-block-tab-${id}`,
    selected: id === selectedBlock?.id,
    unlocked: true,
    run: () => panel.onSelectBlock(id),
  }));
  return (
    <PanelCard panel={panel} title={`幕内内容块（${scene.blocks.length}）`}>
      <ControlRow panel={panel} controls={additions} />
      <ChipStrip panel={panel} controls={chips} />
      {selectedBlock && (
        <BlockEditor key={selectedBlock.id} panel={panel} scene={scene} block={selectedBlock} />
      )}
    </PanelCard>
  );
}

/**
 * The field shows panel.textDraft instead of block.text, so unsaved typing appears here before the
 * block itself changes. Leaving the field and pressing the save button call the same commit. The
 * step in the last label is appearAt plus 1: a block with appearAt 2 reads as step 3, and one
 * without appearAt reads as step 1.
 */
function BlockEditor({ panel, scene, block }: BlockProps) {
  const isImage = block.role === "image";
  const { colors, levels, aligns } = blockStyles(scene, block, panel.theme);
  // Writing back needs a node to write to, so that button shows only for a block with a nodeId
  // whose source still exists, and not when the binding is to the node's image. Replacing the
  // picture is offered for image blocks alone.
  const textActions: Control[] = [
    {
      label: "保存文稿修改",
      testID: "jor-stage-block-save-text",
      look: "primary",
      run: panel.onCommitTextDraft,
    },
    {
      label: "写回原脑图节点",
      testID: "jor-stage-edit-source-node-btn",
      shown: Boolean(block.nodeId) && !block.sourceMissing && block.bindingField !== "image",
      run: panel.onCommitSourceNodeEdit,
    },
    {
      label: "替换图片",
      testID: "jor-stage-replace-image-btn",
      shown: isImage,
      run: () => panel.onReplaceBlockImage(block.id),
    },
  ];
  return (
    <>
      <SourceRepair panel={panel} scene={scene} block={block} />
      <PanelInput
        panel={panel}
        ref={panel.textInputRef}
        tall={74}
        testID="jor-stage-block-text-input"
        placeholder={isImage ? "补充插图说明文字（可选）" : "编辑演说内容块文字…"}
        value={panel.textDraft}
        onChangeText={panel.onChangeTextDraft}
        onLeave={panel.onCommitTextDraft}
      />
      <ControlRow panel={panel} controls={textActions} />
      <ControlRow panel={panel} divided label="文字配色（随主题自动适配）" controls={colors} />
      <ControlRow panel={panel} divided controls={levels} />
      <ControlRow panel={panel} controls={aligns} />
      <ControlRow panel={panel} controls={blockMoves(scene, block)} />
      <ControlRow
        panel={panel}
        divided
        label={`分步与演说高亮（第 ${(block.appearAt ?? 0) + 1} 步显现）`}
        controls={blockSteps(scene, block, panel.inDetour)}
      />
    </>
  );
}

/**
 * Shows at most one card. A missing source is tested first, so a block flagged as both missing and
 * changed offers only rebinding or detaching, as there is no source left to follow. With neither
 * flag it draws nothing.
 */
function SourceRepair({ panel, scene, block }: BlockProps) {
  // Every command of both cards targets this block, so the pair of ids is built once and spread
  // into each.
  const address = { sceneId: scene.id, blockId: block.id };
  if (block.sourceMissing) {
    return (
      <RepairCard
        panel={panel}
        tone="danger"
        testID="jor-stage-source-missing-card"
        text="源脑图节点已删除，当前块无法自动更新或导出公开"
        controls={[
          {
            label: "重新绑定节点",
            testID: "jor-stage-rebind-source-btn",
            look: "primary",
            // Opens the same picker as the insert button above; the mode tells the two uses apart.
            run: () => panel.onOpenSourcePicker("rebind"),
          },
          {
            label: "转为独立内容块",
            testID: "jor-stage-detach-source-btn",
            command: { type: "block.detach", ...address },
          },
        ]}
      />
    );
  }
  if (!block.sourceChanged) return null;
  return (
    <RepairCard
      panel={panel}
      tone="warning"
      testID="jor-stage-source-changed-card"
      text="源节点在脑图中已有更新"
      detail={block.sourceText && `最新源文：${block.sourceText}`}
      controls={[
        {
          label: "同步源节点内容",
          testID: "jor-stage-restore-follow-btn",
          look: "primary",
          command: { type: "block.restoreFollow", ...address },
        },
        {
          label: "保留演说改写",
          testID: "jor-stage-ack-source-btn",
          command: { type: "block.acknowledgeSource", ...address },
        },
      ]}
    />
  );
}
