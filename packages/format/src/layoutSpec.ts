/*
 * Holds the catalog of layout structures and translates between two ways of storing a layout: the
 * full pair of structure and direction, and the plain base direction. Reading prefers the full
 * pair and falls back to the base direction; `fallbackBaseDirection` goes the other way for
 * writing. The catalog decides which pairs are valid, so a direction added to a structure there is
 * at once accepted by `readLayoutSpec`.
 */
import { isOneOf, isRecord } from "./guards";

export type LayoutStructure =
  "mindmap" | "logic" | "brace" | "orgchart" | "tree" | "timeline" | "fishbone" | "treetable";

/** The direction that a sheet keeps beside its layout, for readers that know no structures. */
export const BASE_DIRECTIONS = ["right", "left", "both", "down"] as const;
export type BaseDirection = (typeof BASE_DIRECTIONS)[number];
/**
 * "up" stays out of the base directions, so it has to be mapped before it can be kept as one.
 */
export type LayoutDirection = BaseDirection | "up";

export interface LayoutSpec {
  structure: LayoutStructure;
  direction: LayoutDirection;
}

export interface StructureCatalogEntry {
  structure: LayoutStructure;
  zh: string;
  en: string;
  pitchZh: string;
  pitchEn: string;
  /**
   * The directions that `readLayoutSpec` accepts for this structure. Their number also decides
   * whether a label names the direction.
   */
  directions: readonly LayoutDirection[];
  defaultDirection: LayoutDirection;
  /**
   * Partial, since a structure labels only the directions it has. A direction without a label here
   * is left out of the displayed name.
   */
  directionLabels: Partial<Record<LayoutDirection, { zh: string; en: string }>>;
}

/**
 * The first entry doubles as the fallback of `structureMeta`, so moving another one to the top
 * changes that fallback. The tuple type guarantees that there is a first entry.
 */
export const STRUCTURE_CATALOG: readonly [StructureCatalogEntry, ...StructureCatalogEntry[]] = [
  {
    structure: "mindmap",
    zh: "思维导图",
    en: "Mind Map",
    pitchZh: "中心向两侧发散，适合头脑风暴与全局梳理",
    pitchEn: "Radiates from center to both sides",
    directions: ["both"],
    defaultDirection: "both",
    directionLabels: { both: { zh: "两侧", en: "Both" } },
  },
  {
    structure: "logic",
    zh: "逻辑图",
    en: "Logic Chart",
    pitchZh: "单向推演，适合提纲整理与因果展开",
    pitchEn: "Unidirectional horizontal tree",
    directions: ["right", "left"],
    defaultDirection: "right",
    directionLabels: { right: { zh: "向右", en: "Right" }, left: { zh: "向左", en: "Left" } },
  },
  {
    structure: "brace",
    zh: "括号图",
    en: "Brace Map",
    pitchZh: "用大括号呈现整体与局部的拆解关系",
    pitchEn: "Whole-to-part breakdown with curly braces",
    directions: ["right", "left"],
    defaultDirection: "right",
    directionLabels: { right: { zh: "向右", en: "Right" }, left: { zh: "向左", en: "Left" } },
  },
  {
    structure: "orgchart",
    zh: "组织架构图",
    en: "Org Chart",
    pitchZh: "上下层级配正交总线，清晰展示隶属分工",
    pitchEn: "Top-down or bottom-up hierarchy with bus lines",
    directions: ["down", "up"],
    defaultDirection: "down",
    directionLabels: { down: { zh: "向下", en: "Down" }, up: { zh: "向上", en: "Up" } },
  },
  {
    structure: "tree",
    zh: "树状图",
    en: "Tree Chart",
    pitchZh: "纵向缩进排列，长文本与深层目录更易读",
    pitchEn: "Indented vertical list with orthogonal stems",
    directions: ["right", "left", "both"],
    defaultDirection: "right",
    directionLabels: {
      right: { zh: "向右", en: "Right" },
      left: { zh: "向左", en: "Left" },
      both: { zh: "两侧", en: "Both" },
    },
  },
  {
    structure: "timeline",
    zh: "时间线",
    en: "Timeline",
    pitchZh: "沿时间或流程主轴串联阶段节点与分支细节",
    pitchEn: "Sequential spine for schedules and milestones",
    directions: ["right", "down"],
    defaultDirection: "right",
    directionLabels: {
      right: { zh: "水平", en: "Horizontal" },
      down: { zh: "垂直", en: "Vertical" },
    },
  },
  {
    structure: "fishbone",
    zh: "鱼骨图",
    en: "Fishbone",
    pitchZh: "围绕结果与主骨拆解成因，适合问题分析与复盘",
    pitchEn: "Ishikawa cause-and-effect diagram",
    directions: ["right", "left"],
    defaultDirection: "right",
    directionLabels: {
      right: { zh: "鱼头在右", en: "Head Right" },
      left: { zh: "鱼头在左", en: "Head Left" },
    },
  },
  {
    structure: "treetable",
    zh: "树形表格",
    en: "Tree Table",
    pitchZh: "按层级切分嵌套表格，适合 SOP 与多维对照",
    pitchEn: "Nested matrix grid derived from the tree",
    directions: ["right", "down"],
    defaultDirection: "right",
    directionLabels: {
      right: { zh: "横向", en: "Horizontal" },
      down: { zh: "纵向", en: "Vertical" },
    },
  },
];

export function structureMeta(structure: LayoutStructure): StructureCatalogEntry {
  // The fallback matters only for a structure that got past the type check; it then passes for a
  // mind map.
  return STRUCTURE_CATALOG.find((entry) => entry.structure === structure) ?? STRUCTURE_CATALOG[0];
}

/** A layout names a structure and one of that structure's directions; anything else is none. */
export function readLayoutSpec(value: unknown): LayoutSpec | undefined {
  if (!isRecord(value)) return undefined;
  const entry = STRUCTURE_CATALOG.find(({ structure }) => structure === value.structure);
  // Both parts must fit together: "up" is valid for an orgchart, but a fishbone with "up" is
  // refused whole, without swapping in the default direction.
  if (!entry || !isOneOf(entry.directions, value.direction)) return undefined;
  // Built anew, so further keys of the stored value are not carried along.
  return { structure: entry.structure, direction: value.direction };
}

/**
 * Each structure named here must list the matching direction in the catalog, or the result would
 * be a pair that `readLayoutSpec` refuses.
 */
const LEGACY_STRUCTURES: Record<BaseDirection, LayoutStructure> = {
  right: "logic",
  left: "logic",
  both: "mindmap",
  down: "orgchart",
};

export function legacyDirectionToSpec(direction: BaseDirection): LayoutSpec {
  return { structure: LEGACY_STRUCTURES[direction], direction };
}

/**
 * Loses the structure: a timeline going "down" keeps only "down", which `legacyDirectionToSpec`
 * reads back as an orgchart.
 */
export function fallbackBaseDirection({ direction }: LayoutSpec): BaseDirection {
  // An orgchart is the one structure that goes up, and "down" at least keeps it vertical.
  if (direction === "up") return "down";
  return isOneOf(BASE_DIRECTIONS, direction) ? direction : "right";
}

/** A sheet's layout: its layout extension when that is valid, else what its base direction means. */
export function resolveSheetLayout(extension: unknown, baseDirection: unknown) {
  // An invalid extension is treated like a missing one: fishbone with "up" on a sheet that goes
  // "left" ends as logic, "left". If the base direction is unknown too, the result is undefined
  // and the caller has to choose.
  const spec = readLayoutSpec(extension);
  if (spec) return spec;
  return isOneOf(BASE_DIRECTIONS, baseDirection) ? legacyDirectionToSpec(baseDirection) : undefined;
}

/** Reads like "逻辑图 · 向右"; a structure with one direction goes by its name alone. */
export function layoutSpecLabel(spec: LayoutSpec, locale: "zh" | "en" = "zh"): string {
  const entry = structureMeta(spec.structure);
  // False for a structure with one direction, undefined for a direction without a label; either
  // way the name stands alone. A fishbone going "left" reads "Fishbone · Head Left" in English.
  const direction = entry.directions.length > 1 && entry.directionLabels[spec.direction];
  return direction ? `${entry[locale]} · ${direction[locale]}` : entry[locale];
}
