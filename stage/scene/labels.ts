import {
  headingTextOf,
  ownValue,
  type STAGE_COLOR_TOKENS,
  type StageBlockRole,
  type StageLayout,
  type StageScene,
  UNTITLED_SCENE,
} from "@velmora/format";
import { titleInOneLine } from "@velmora/markdown";

export const STAGE_COLOR_TOKEN_LABELS: Record<(typeof STAGE_COLOR_TOKENS)[number], string> = {
  "token:jade": "翡翠强调",
  "token:apricot": "杏橙点缀",
  "token:ink": "主墨色",
  "token:muted": "次柔灰",
};

const STAGE_BLOCK_ROLE_LABELS: Record<StageBlockRole, string> = {
  title: "标题",
  point: "要点",
  statement: "观点",
  evidence: "论据",
  detail: "细节",
  aside: "补充",
  quote: "金句",
  image: "图片",
  caption: "图注",
  relation: "关系",
};

const STAGE_LAYOUT_LABELS: Record<StageLayout, string> = {
  thesis: "中心主旨",
  contrast: "双栏对比",
  sequence: "步骤序列",
  evidence: "图文论据",
  relation: "关联对照",
  free: "自由画布",
};

// A publication may name roles and layouts that this version does not know.

export function blockRoleLabelZh(role: string): string {
  return ownValue(STAGE_BLOCK_ROLE_LABELS, role) ?? STAGE_BLOCK_ROLE_LABELS.point;
}

export function sceneLayoutLabelZh(layout: string): string {
  return ownValue(STAGE_LAYOUT_LABELS, layout) ?? STAGE_LAYOUT_LABELS.thesis;
}

export const twoDigits = (count: number) => String(count).padStart(2, "0");

/** Joins the parts that apply with a middle dot. */
export const dotted = (...parts: (string | false | null | undefined)[]) =>
  parts.filter(Boolean).join(" · ");

/** A scene's title as Markdown. */
export const richTitle = (scene: StageScene, untitled = UNTITLED_SCENE) =>
  headingTextOf(scene) || untitled;

/** A scene's title for a label or a sentence, which show no Markdown. */
export function plainTitle(scene: StageScene, untitled = UNTITLED_SCENE): string {
  return titleInOneLine(headingTextOf(scene)) || untitled;
}
