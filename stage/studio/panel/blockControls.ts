/*
 * Builds the buttons that edit one block: its style, its place in the scene and the steps in which
 * it appears or is stressed. The exported functions read a scene and a block and return Control
 * objects; nothing changes until a press sends the command inside. Style, move and performance
 * commands carry a full set of values, starting from the block's present ones with one replaced.
 * The controls therefore describe the block as it was when they were built, and have to be built
 * again after an edit.
 */
import {
  resolveStageBlockColor,
  STAGE_COLOR_TOKENS,
  type StageBlock,
  type StageCommand,
  type StageScene,
  type StageThemePalette,
  sortBlocksBySlot,
} from "@velmora/format";
import { STAGE_COLOR_TOKEN_LABELS } from "../../scene/labels";
import type { Control } from "./control";

const LEVELS = [
  ["title", "字级：标题"],
  ["body", "字级：正文"],
  ["caption", "字级：图注"],
] as const;

const ALIGNS = [
  ["start", "左对齐"],
  ["center", "居中"],
  ["end", "右对齐"],
] as const;

const addressOf = (scene: StageScene, block: StageBlock) => ({
  sceneId: scene.id,
  blockId: block.id,
});

/** Each choice sends the whole style, with the block's own values for the rest. */
export function blockStyles(scene: StageScene, block: StageBlock, theme: StageThemePalette) {
  // Defaults stand in for unset fields, so a block without `align` shows the start button as
  // selected and sends "start" along with any other style choice. `||` also turns an empty color
  // into null, the value that the reset button matches.
  const style = {
    align: block.align ?? "start",
    level: block.level ?? "body",
    color: block.color || null,
  };
  // The computed key follows the spread, so it replaces that one field. For a centred body block,
  // choosing the level "title" sends align "center", level "title" and the color unchanged.
  function choice<Field extends keyof typeof style>(
    field: Field,
    value: (typeof style)[Field],
    label: string,
  ): Control {
    return {
      label,
      selected: style[field] === value,
      command: { type: "block.setStyle", ...addressOf(scene, block), ...style, [field]: value },
    };
  }
  // The command carries the token, while the dot shows the color that the token resolves to under
  // the given theme.
  const tokens = STAGE_COLOR_TOKENS.map<Control>((token) => ({
    ...choice("color", token, STAGE_COLOR_TOKEN_LABELS[token]),
    testID: `jor-stage-color-${token}`,
    accessibilityLabel: `设置块颜色为${STAGE_COLOR_TOKEN_LABELS[token]}`,
    dot: resolveStageBlockColor(token, theme),
  }));
  return {
    colors: [...tokens, { ...choice("color", null, "默认配色"), testID: "jor-stage-color-reset" }],
    levels: LEVELS.map(([level, label]) => choice("level", level, label)),
    aligns: ALIGNS.map(([align, label]) => ({
      ...choice("align", align, label),
      testID: `jor-stage-align-${align}`,
    })),
  };
}

export function blockMoves(scene: StageScene, block: StageBlock): Control[] {
  // indexOf compares by identity, so `block` must be the object held by this scene. A copy would
  // give -1, and then neither end of the order would disable its button.
  const index = sortBlocksBySlot(scene.blocks).indexOf(block);
  // A block without a slot takes its sorted position as its slot: third in order counts as slot 2,
  // so up sends 1 and down sends 3.
  const { slot = index, column = "main" } = block;
  const move: StageCommand<"block.move"> = {
    type: "block.move",
    ...addressOf(scene, block),
    slot,
    column,
  };
  const isAside = column === "side";
  return [
    {
      label: "上移块",
      testID: "jor-stage-block-move-up",
      disabled: index === 0,
      command: { ...move, slot: Math.max(0, slot - 1) },
    },
    {
      label: "下移块",
      testID: "jor-stage-block-move-down",
      disabled: index === scene.blocks.length - 1,
      command: { ...move, slot: slot + 1 },
    },
    {
      label: isAside ? "移至主栏" : "移至副栏",
      testID: "jor-stage-block-toggle-column",
      command: { ...move, column: isAside ? "main" : "side" },
    },
  ];
}

/** For the step that a block appears in, with all its other blocks. */
function wholeStep({ id: sceneId, blocks }: StageScene, fromStep: number): Control[] {
  // Blocks can share a step, so duplicates are dropped: appearAt values 0, 0 and 2 give [0, 2].
  // With a single step in use there is nothing to reorder or merge, and the whole group is left
  // out.
  const inUse = [...new Set(blocks.map(({ appearAt = 0 }) => appearAt))];
  if (inUse.length < 2) return [];
  // Reordering aims at the neighbouring number, even if no block uses it, while merging aims at
  // the nearest step in use. With steps 0, 2 and 5, from step 5, the first sends 4 and the second
  // sends 2. The 0 inside Math.max matters when `earlier` is empty, as the maximum of nothing is
  // -Infinity.
  const earlier = inUse.filter((step) => step < fromStep);
  const reorder = { type: "step.reorder", sceneId, fromStep } as const;
  return [
    {
      label: "整步前移",
      testID: "jor-stage-step-reorder-up",
      shown: fromStep > 0,
      command: { ...reorder, toStep: fromStep - 1 },
    },
    {
      label: "整步后移",
      testID: "jor-stage-step-reorder-down",
      shown: fromStep < Math.max(...inUse),
      command: { ...reorder, toStep: fromStep + 1 },
    },
    {
      label: "并入上一步",
      testID: "jor-stage-step-merge-prev",
      shown: earlier.length > 0,
      command: { type: "step.merge", sceneId, fromStep, intoStep: Math.max(0, ...earlier) },
    },
    {
      label: "紧缩空步",
      testID: "jor-stage-step-compact",
      command: { type: "step.compact", sceneId },
    },
  ];
}

export function blockSteps(scene: StageScene, block: StageBlock, inDetour: boolean): Control[] {
  const address = addressOf(scene, block);
  const { appearAt = 0, emphasizeAt = null, focusAt = null } = block;
  // All three values go out together, so a change to one keeps the others. Moving a block from
  // step 2 to step 1 leaves an emphasis at step 3 where it was.
  const perform = {
    type: "block.setPerformance",
    ...address,
    appearAt,
    emphasizeAt,
    focusAt,
  } as const;
  // Clears a mark that is set, and otherwise sets it to the step in which the block appears. The
  // test is against null because 0 is a real step: a truthiness check would take an emphasis at
  // step 0 for none.
  const toggled = (step: number | null) => (step === null ? appearAt : null);
  // The buttons before wholeStep change this block alone; those that it adds move every block
  // sharing the step. The split is left out in a detour, for a title block and for a scene with a
  // single block.
  return [
    {
      label: "提前一步",
      testID: "jor-stage-step-earlier",
      disabled: appearAt === 0,
      command: { ...perform, appearAt: Math.max(0, appearAt - 1) },
    },
    {
      label: "延后一步",
      testID: "jor-stage-step-later",
      command: { ...perform, appearAt: appearAt + 1 },
    },
    {
      label: "强调高亮",
      testID: "jor-stage-block-emphasize",
      selected: emphasizeAt !== null,
      command: { ...perform, emphasizeAt: toggled(emphasizeAt) },
    },
    {
      label: "聚焦特写",
      testID: "jor-stage-block-focus",
      selected: focusAt !== null,
      command: { type: "block.focus", ...address, step: toggled(focusAt) },
    },
    ...wholeStep(scene, appearAt),
    {
      label: "从此块拆成下一幕",
      testID: "jor-stage-block-split-scene",
      shown: !inDetour && block.role !== "title" && scene.blocks.length > 1,
      command: { type: "scene.splitAt", sceneId: scene.id, afterBlockId: block.id },
    },
    {
      label: "删块",
      testID: "jor-stage-delete-block-btn",
      look: "destructive",
      confirm: {
        title: "删除内容块",
        description: "确定要从当前幕移除该内容块吗？",
        confirmLabel: "确认删除",
      },
      command: { type: "block.remove", ...address },
    },
  ];
}
