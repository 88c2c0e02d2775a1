/*
 * Checks theme tokens, a flat map from key to text, and tells a drawing what the named styles
 * mean. The lists of keys and choices serve twice: the types are derived from them, and the
 * routines compare tokens with them at run time. The three readers turn a missing or malformed
 * token into undefined, while checkThemeToken applies the same patterns and lists but answers with
 * a message. A new key in one of the lists therefore reaches both ways of checking.
 */
import { RGB_COLOR_PATTERN } from "./constants";
import { isOneOf } from "./guards";

const THEME_COLOR_KEYS = [
  "canvas.background",
  "node.surface",
  "node.text",
  "node.color",
  "node.border",
  "root.surface",
  "root.text",
  "root.border",
  "branch.color",
  "branch.1",
  "branch.2",
  "branch.3",
  "branch.4",
  "branch.5",
  "branch.6",
  "relation.color",
  "relation.label.surface",
  "relation.label.text",
  "relation.label.border",
  "node.selected.surface",
  "node.selected.border",
  "node.hover.border",
] as const;

const THEME_WIDTH_KEYS = ["line.width", "node.border.width", "relation.line.width"] as const;

export const LINE_SHAPES = ["curve", "straight", "orthogonal"] as const;
const LINE_STYLES = ["solid", "dashed", "dotted"] as const;
const BORDER_STYLES = ["solid", "dashed", "double", "none"] as const;
const RELATION_LABEL_STYLES = ["pill", "plain", "tag", "underline"] as const;

export type LineShape = (typeof LINE_SHAPES)[number];
export type LineStyle = (typeof LINE_STYLES)[number];
export type BorderStyle = (typeof BORDER_STYLES)[number];
export type RelationLabelStyle = (typeof RELATION_LABEL_STYLES)[number];

interface ThemeChoices {
  "line.shape": LineShape;
  "line.style": LineStyle;
  "relation.line.style": LineStyle;
  "node.border.style": BorderStyle;
  "relation.label.style": RelationLabelStyle;
}

/**
 * The mapped type ties each key to its own list, so a key without a list, or a list with a foreign
 * value, does not compile.
 */
const THEME_CHOICES: { [Key in keyof ThemeChoices]: readonly ThemeChoices[Key][] } = {
  "line.shape": LINE_SHAPES,
  "line.style": LINE_STYLES,
  "relation.line.style": LINE_STYLES,
  "node.border.style": BORDER_STYLES,
  "relation.label.style": RELATION_LABEL_STYLES,
};

export type ThemeColorKey = (typeof THEME_COLOR_KEYS)[number];
export type ThemeWidthKey = (typeof THEME_WIDTH_KEYS)[number];

/** Token key to text. The values are unchecked: read them with the routines below. */
export type MapThemeTokens = Readonly<Record<string, string>>;

/**
 * Allows 1 to 4 with at most two decimals: "2.25px" and "4.00px" pass, while "0.5px", "4.01px" and
 * a bare "2" fail.
 */
const WIDTH_PATTERN = /^(?:[1-3](?:\.\d{1,2})?|4(?:\.0{1,2})?)px$/;

export function readThemeColor(tokens: MapThemeTokens | undefined, key: ThemeColorKey) {
  const value = tokens?.[key];
  return value !== undefined && RGB_COLOR_PATTERN.test(value) ? value : undefined;
}

export function readThemeWidth(tokens: MapThemeTokens | undefined, key: ThemeWidthKey) {
  const value = tokens?.[key];
  // The pattern has to come first, because parseFloat ignores whatever follows the number and
  // would also read "9em" as 9.
  return value !== undefined && WIDTH_PATTERN.test(value) ? Number.parseFloat(value) : undefined;
}

export function readThemeChoice<Key extends keyof ThemeChoices>(
  tokens: MapThemeTokens | undefined,
  key: Key,
): ThemeChoices[Key] | undefined {
  // Returns the list's own element, which already has the narrow type. An absent token equals no
  // choice and gives undefined.
  return THEME_CHOICES[key].find((choice) => choice === tokens?.[key]);
}

/** The fault of a token, or undefined when it is sound. */
export function checkThemeToken(key: string, value: unknown): string | undefined {
  if (typeof value !== "string") return "图面样式的取值必须是字符串";
  if (isOneOf(THEME_COLOR_KEYS, key)) {
    return RGB_COLOR_PATTERN.test(value) ? undefined : `${key} 必须是 #RRGGBB`;
  }
  if (isOneOf(THEME_WIDTH_KEYS, key)) {
    return WIDTH_PATTERN.test(value) ? undefined : `${key} 必须是 1px 到 4px`;
  }
  // Searching the entries finds own keys only, so a key such as "toString" is unsupported and not
  // picked up from the prototype.
  const choices = Object.entries(THEME_CHOICES).find(([name]) => name === key)?.[1];
  if (!choices) return `不支持的图面样式项 ${key}`;
  return isOneOf<string>(choices, value) ? undefined : `${key} 只能是 ${choices.join("、")}`;
}

/** What the enumerated styles mean in a drawing. A dash is [on, off]. */
export const LINE_STYLE_DASHES: Record<LineStyle, readonly number[]> = {
  solid: [],
  dashed: [8, 6],
  dotted: [1, 5],
};

/**
 * "none" has the same traits as "solid", so a border can be left out only by looking at the style
 * itself.
 */
export const BORDER_STYLE_TRAITS: Record<
  BorderStyle,
  { dash: readonly number[]; double: boolean }
> = {
  solid: { dash: [], double: false },
  dashed: { dash: [6, 4], double: false },
  double: { dash: [], double: true },
  none: { dash: [], double: false },
};

/** A radius of -1 stands for fully rounded ends. */
export const RELATION_LABEL_TRAITS: Record<
  RelationLabelStyle,
  { radius: number; stroke: number; underline: boolean }
> = {
  pill: { radius: -1, stroke: 1, underline: false },
  plain: { radius: 2, stroke: 0, underline: false },
  tag: { radius: 3, stroke: 1, underline: false },
  underline: { radius: 0, stroke: 0, underline: true },
};

/** The colour slot, 1 to 6, of a first-level branch: the same for its id on every device. */
export function branchPaletteSlot(nodeId: string): number {
  let hash = 0;
  // The shift keeps the hash an unsigned 32-bit number, so the remainder is never negative. "ab"
  // gives 97 * 31 + 98 = 3105, remainder 3, slot 4.
  for (const character of nodeId) hash = (hash * 31 + character.charCodeAt(0)) >>> 0;
  return (hash % 6) + 1;
}
