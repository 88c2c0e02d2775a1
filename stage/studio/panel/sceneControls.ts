/*
 * Builds the buttons that change one scene: how it looks, and what is done with it as a whole.
 * sceneSettings returns the rows of choices, with the present value marked as selected where there
 * is one, and sceneActions returns a single row for steps, order, copying, merging and deletion.
 * Nothing changes here, as each Control just carries a command for the panel to dispatch. The
 * actions also need the scene's place on the main line, because moving and merging depend on its
 * neighbours.
 */
import {
  STAGE_LAYOUTS,
  STAGE_TRANSITIONS,
  type StageScene,
  type StageTransition,
} from "@velmora/format";
import { plainTitle, sceneLayoutLabelZh } from "../../scene/labels";
import type { Control } from "./control";
import type { StudioPanelProps } from "./panelProps";

/**
 * The first of each pair is sent as the command's action and also ends the testID, as in
 * "jor-stage-overflow-split".
 */
const REPAIRS = [
  ["split", "拆分为两幕"],
  ["note", "次要项移入备注"],
  ["condense", "精简文案"],
] as const;

/**
 * null stands for a scene without a theme of its own, so an unset themeId selects that entry; its
 * testID ends in "inherit".
 */
const THEMES = [
  [null, "主题：跟随全局"],
  ["paper", "单幕：暖纸白"],
  ["stage-dark", "单幕：暗夜场"],
] as const;

/**
 * The number is the share of the column named first in the label: 0.35 goes with "35 : 65".
 */
const RATIOS = [
  [0.35, "35 : 65"],
  [0.5, "50 : 50"],
  [0.65, "65 : 35"],
] as const;

/**
 * The Record type demands a label for each transition, so one added to the format fails to compile
 * until it is named here.
 */
const TRANSITION_LABELS: Record<StageTransition, string> = {
  expand: "展开",
  focus: "聚焦",
  emphasize: "强调",
  gather: "汇聚",
};

/** The choices of how a scene looks, by row. */
export function sceneSettings(scene: StageScene) {
  const sceneId = scene.id;
  // Unset values select their defaults: a ratio of 0.5 and the transition "focus". Ratios match
  // within 0.05, as a saved one need not equal a choice exactly: 0.52 selects "50 : 50", while
  // 0.42 is too far from both neighbours and selects none.
  return {
    repairs: REPAIRS.map<Control>(([action, label]) => ({
      label,
      testID: `jor-stage-overflow-${action}`,
      command: { type: "scene.overflow", sceneId, action },
    })),
    layouts: STAGE_LAYOUTS.map<Control>((layout) => ({
      label: sceneLayoutLabelZh(layout),
      testID: `jor-stage-layout-btn-${layout}`,
      selected: scene.layout === layout,
      command: { type: "scene.setLayout", sceneId, layout },
    })),
    themes: THEMES.map<Control>(([themeId, label]) => ({
      label,
      testID: `jor-stage-scene-theme-${themeId ?? "inherit"}`,
      selected: (scene.themeId ?? null) === themeId,
      command: { type: "scene.setTheme", sceneId, themeId },
    })),
    ratios: RATIOS.map<Control>(([columnRatio, label]) => ({
      label,
      testID: `jor-stage-col-ratio-${columnRatio}`,
      selected: Math.abs((scene.columnRatio ?? 0.5) - columnRatio) < 0.05,
      command: { type: "scene.setColumns", sceneId, columnRatio },
    })),
    transitions: STAGE_TRANSITIONS.map<Control>((transition) => ({
      label: TRANSITION_LABELS[transition],
      testID: `jor-stage-transition-${transition}`,
      selected: (scene.transition ?? "focus") === transition,
      command: { type: "scene.setTransition", sceneId, transition },
    })),
  };
}

/**
 * Picked from the panel's props, so SceneCard can pass the whole panel as the place.
 */
type Place = Pick<
  StudioPanelProps,
  "activeRoute" | "activeScenes" | "canSwitchMainIndex" | "inDetour"
>;

function moves(
  sceneId: string,
  { activeRoute, activeScenes, canSwitchMainIndex, inDetour }: Place,
): Control[] {
  // The command names a route, so without an active one there is nothing to reorder. In a detour
  // canSwitchMainIndex points at the scene to return to, and its neighbours are not those of the
  // scene on show.
  if (inDetour || !activeRoute) return [];
  // For index 2 of four scenes the targets are 1 and 3. At either end the target holds no scene,
  // for example -1 from index 0, and that button is disabled but stays in view.
  return [
    { label: "前移幕", testID: "jor-stage-scene-move-up", index: canSwitchMainIndex - 1 },
    { label: "后移幕", testID: "jor-stage-scene-move-down", index: canSwitchMainIndex + 1 },
  ].map(({ index, ...button }) => ({
    ...button,
    disabled: !activeScenes[index],
    command: { type: "scene.move", routeId: activeRoute.id, sceneId, index },
  }));
}

function merge(sceneId: string, { activeScenes, canSwitchMainIndex, inDetour }: Place): Control[] {
  // For the first scene this reads index -1, which is undefined, so the merge button is left out
  // altogether instead of being disabled.
  const previous = activeScenes[canSwitchMainIndex - 1];
  if (inDetour || !previous) return [];
  const description = `将本幕内容并入上一幕「${plainTitle(previous, "上一幕")}」吗？合并后可在演说历史中撤销。`;
  return [
    {
      label: "合并到上一幕",
      testID: "jor-stage-scene-merge-prev",
      confirm: { title: "合并到上一幕", description, confirmLabel: "确认合并" },
      command: { type: "scene.merge", sceneId, intoSceneId: previous.id },
    },
  ];
}

/**
 * `moves` and `merge` return an empty list when they do not apply, so spreading them needs no
 * further check. Merging and deleting ask first; the other buttons act at once.
 */
export function sceneActions(scene: StageScene, place: Place): Control[] {
  const sceneId = scene.id;
  return [
    {
      label: "一键逐条显现",
      testID: "jor-stage-auto-steps-progressive",
      command: { type: "scene.autoSteps", sceneId, mode: "progressive" },
    },
    {
      label: "全部初始显示",
      testID: "jor-stage-auto-steps-all",
      command: { type: "scene.autoSteps", sceneId, mode: "all-at-once" },
    },
    ...moves(sceneId, place),
    {
      label: "关联复制幕",
      testID: "jor-stage-scene-copy-linked",
      command: { type: "scene.copy", sceneId, mode: "linked" },
    },
    {
      label: "独立复制幕",
      testID: "jor-stage-scene-copy-independent",
      command: { type: "scene.copy", sceneId, mode: "independent" },
    },
    ...merge(sceneId, place),
    {
      label: "删除此幕",
      testID: "jor-stage-delete-scene-btn",
      look: "destructive",
      confirm: {
        title: "删除当前幕",
        description: `确定要删除分镜「${plainTitle(scene)}」吗？删除后可在演说撤销历史中撤回。`,
        confirmLabel: "确认删除幕",
      },
      command: { type: "scene.delete", sceneId },
    },
  ];
}
