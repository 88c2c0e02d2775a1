/*
 * Turns a short design for each theme into the token map of a preset. toPreset spreads a design's
 * few colours over the tokens, lays USUAL_LINES under the design's own lines, and takes the id
 * from the record's key. MAP_THEMES is worked out once, when the module loads, in the order in
 * which DESIGNS lists the themes. Whatever imports it shares the same objects, so they are to be
 * read and not changed.
 */
import type { MapThemePreset, MapThemeTokens } from "@velmora/format";

/**
 * What a theme has to choose. name and pitch go into the preset as they are; the colours feed one
 * or more tokens in toPreset, so changing one can show in several places.
 */
interface ThemeDesign {
  name: string;
  pitch: string;
  canvas: string;
  surface: string;
  text: string;
  border: string;
  /** The root, the trunk lines and the selection. */
  accent: string;
  /**
   * Text of the root, which is filled with accent, so the two have to contrast.
   */
  onAccent: string;
  selected: string;
  /**
   * Colours relation lines and also the border of a topic under the pointer.
   */
  relation: string;
  /**
   * The tuple makes the compiler insist on six colours, which become branch.1 to branch.6.
   */
  branches: [string, string, string, string, string, string];
  /** Where it departs from the usual lines. */
  lines?: MapThemeTokens;
}

/**
 * A base that a design changes token by token: rice-paper sets line.width and relation.label.style
 * and takes the other six from here.
 */
const USUAL_LINES: MapThemeTokens = {
  "line.shape": "curve",
  "line.style": "solid",
  "line.width": "2px",
  "node.border.style": "solid",
  "node.border.width": "1px",
  "relation.line.style": "dashed",
  "relation.line.width": "1.5px",
  "relation.label.style": "pill",
};

/** By id. Documents store it, so it is never changed or reused. */
const DESIGNS: Record<string, ThemeDesign> = {
  lagoon: {
    name: "澜湾",
    pitch: "清透的青绿与水色，适合日常整理",
    canvas: "#F2F8F7",
    surface: "#FFFFFF",
    text: "#17312F",
    border: "#C2DAD6",
    accent: "#0F6B66",
    onAccent: "#FFFFFF",
    selected: "#DCF0EC",
    relation: "#54726F",
    branches: ["#0F857D", "#2B74B8", "#B26A12", "#8259B5", "#C04F5E", "#4F8529"],
  },
  "rice-paper": {
    name: "宣纸",
    pitch: "暖纸配墨色与朱砂，适合读书笔记",
    canvas: "#F7F1E5",
    surface: "#FFFCF5",
    text: "#332A20",
    border: "#DBCDB4",
    accent: "#9E3B2C",
    onAccent: "#FFF9EF",
    selected: "#F6E4D3",
    relation: "#7A6A55",
    branches: ["#A8452F", "#3F6B73", "#946B14", "#5B7340", "#6F5687", "#7A5A43"],
    lines: { "line.width": "1.5px", "relation.label.style": "underline" },
  },
  boardroom: {
    name: "商务蓝",
    pitch: "折线与沉稳的蓝灰，适合方案和汇报",
    canvas: "#F4F6FA",
    surface: "#FFFFFF",
    text: "#1B2638",
    border: "#C7D1E0",
    accent: "#1F4788",
    onAccent: "#FFFFFF",
    selected: "#E1EAF9",
    relation: "#5B6B84",
    branches: ["#2459A9", "#1D7C93", "#5557A6", "#53708F", "#2B7A66", "#A5672A"],
    lines: { "line.shape": "orthogonal", "line.width": "1.5px", "relation.label.style": "tag" },
  },
  orchard: {
    name: "果园",
    pitch: "饱满的果色与粗线条，适合头脑风暴",
    canvas: "#FFF9F2",
    surface: "#FFFFFF",
    text: "#38261E",
    border: "#F0D8C2",
    accent: "#C2410C",
    onAccent: "#FFFFFF",
    selected: "#FFE9D5",
    relation: "#8A6A58",
    branches: ["#DB4A3D", "#C47608", "#3E9142", "#1B86BD", "#8B52CC", "#D1438A"],
    lines: { "line.width": "3px", "node.border.width": "1.5px" },
  },
  pencil: {
    name: "素描",
    pitch: "只留黑白灰与直线，适合打印",
    canvas: "#FFFFFF",
    surface: "#FFFFFF",
    text: "#1C1C1E",
    border: "#9A9AA0",
    accent: "#26262A",
    onAccent: "#FFFFFF",
    selected: "#ECECEF",
    relation: "#66666C",
    branches: ["#303034", "#424248", "#54545A", "#3A3A40", "#4C4C52", "#606066"],
    lines: {
      "line.shape": "straight",
      "line.width": "1.25px",
      "relation.line.style": "dotted",
      "relation.label.style": "plain",
    },
  },
  "deep-sea": {
    name: "深海",
    pitch: "深蓝底色上的微光，适合夜间思考",
    canvas: "#0D1826",
    surface: "#17273A",
    text: "#E4EDF7",
    border: "#31475F",
    accent: "#63C5EA",
    onAccent: "#08202E",
    selected: "#1E3D57",
    relation: "#93A9C1",
    branches: ["#5CC2EC", "#5BD3B4", "#F0BE68", "#AE9BF5", "#F28FA0", "#A3D36F"],
  },
  "pine-night": {
    name: "松夜",
    pitch: "低饱和的墨绿，久看也不刺眼",
    canvas: "#131C18",
    surface: "#1E2B25",
    text: "#E3ECE4",
    border: "#394C42",
    accent: "#A6CF9B",
    onAccent: "#13230F",
    selected: "#2B4234",
    relation: "#9BB0A2",
    branches: ["#93C58A", "#D8BE7C", "#7FBDBA", "#D99C82", "#AFA6D4", "#BCC77B"],
    lines: { "relation.label.style": "underline" },
  },
  ember: {
    name: "炭火",
    pitch: "炭黑衬着琥珀色，适合投屏演示",
    canvas: "#19171A",
    surface: "#272428",
    text: "#F4EFE9",
    border: "#4A444B",
    accent: "#F5AE4B",
    onAccent: "#2A1903",
    selected: "#443624",
    relation: "#B3A8A0",
    branches: ["#F5AE4B", "#F2836B", "#E58BC0", "#7DB9F0", "#72CFA8", "#D6CE6A"],
    lines: { "line.shape": "orthogonal", "line.width": "2.5px", "relation.label.style": "tag" },
  },
};

function toPreset([id, { name, pitch, ...design }]: [string, ThemeDesign]): MapThemePreset {
  // Order matters at the end: the later spread wins, so orchard's 3px line.width replaces the
  // usual 2px. A design without lines, such as lagoon, spreads undefined, which adds nothing. One
  // colour may serve several tokens: text fills node.text, node.color and relation.label.text.
  const tokens = {
    "canvas.background": design.canvas,
    "node.surface": design.surface,
    "node.text": design.text,
    "node.color": design.text,
    "node.border": design.border,
    "node.selected.surface": design.selected,
    "node.selected.border": design.accent,
    "node.hover.border": design.relation,
    "root.surface": design.accent,
    "root.text": design.onAccent,
    "root.border": design.accent,
    "branch.color": design.accent,
    ...Object.fromEntries(design.branches.map((color, i) => [`branch.${i + 1}`, color])),
    "relation.color": design.relation,
    "relation.label.surface": design.surface,
    "relation.label.text": design.text,
    "relation.label.border": design.border,
    ...USUAL_LINES,
    ...design.lines,
  };
  return { id, name, pitch, tokens };
}

/**
 * Object.entries keeps the written order for keys like these, but would put a key that is a whole
 * number, such as "7", ahead of the rest.
 */
export const MAP_THEMES: MapThemePreset[] = Object.entries(DESIGNS).map(toPreset);
