/*
 * Resolves the colours, widths and dashes that a map is drawn with. There are two separate
 * sources: a theme's tokens with fixed defaults, or the application's palette, with some colours
 * blended towards the canvas. Both yield the same complete record, so drawing code need not know
 * which was used, save through one flag. Small helpers shared by both turn a border, line or label
 * style into numbers.
 */
import {
  type BorderStyle,
  LINE_STYLE_DASHES,
  type LineShape,
  type LineStyle,
  type MapThemeTokens,
  RELATION_LABEL_TRAITS,
  type RelationLabelStyle,
  readThemeChoice,
  readThemeColor,
  readThemeWidth,
  type ThemeColorKey,
} from "@velmora/format";
import { isDarkColors, type PaletteColors } from "@velmora/tokens";

export interface RelationLabelPaint {
  surface: string;
  text: string;
  border: string;
  style: RelationLabelStyle;
  radius: number;
  borderWidth: number;
  underline: boolean;
}

/** The resolved style of a map. Colours are "#RRGGBB" or "transparent", dashes "on,off". */
export interface MapThemePaint {
  /**
   * True when the paint came from tokens. Topic boxes read it: without a theme, plain deeper
   * topics lose their border, and a selected topic keeps its resting border colour.
   */
  hasDocumentTheme: boolean;
  canvas: string;
  rootSurface: string;
  rootText: string;
  rootBorder: string;
  /** First-level nodes, and table header cells. */
  branchSurface: string;
  branchBorder: string;
  /** Deeper nodes, and table cells. */
  leafSurface: string;
  leafBorder: string;
  /** Badges on nodes. */
  nodeSurface: string;
  nodeText: string;
  nodeBorder: string;
  nodeBorderStyle: BorderStyle;
  nodeBorderWidth: number;
  /** The width to draw: the inner ring of a double border is drawn apart. */
  effectiveBorderWidth: number;
  /**
   * Zero unless the border is double, and topic boxes draw an inner ring only above zero.
   */
  doubleBorderInset: number;
  nodeSelectedSurface: string;
  nodeSelectedBorder: string;
  connector: string;
  /** Slot k of `branchPaletteSlot` takes entry k − 1. */
  branches: readonly string[];
  lineShape: LineShape;
  lineWidth: number;
  lineDash: string | undefined;
  relationColor: string;
  relationLineWidth: number;
  relationLineDash: string | undefined;
  relationLabel: RelationLabelPaint;
}

const LINE_WIDTH = 1.5;
const RELATION_DASH = "4,3";
const FULLY_ROUNDED = 999;
/**
 * The order fixes the places in `branches`, so slot 1 must come first.
 */
const BRANCH_SLOTS = [1, 2, 3, 4, 5, 6] as const;

const LIGHT_MAP = {
  nodeSurface: "#FFFFFF",
  nodeBorder: "#D2D8C2",
  rootSurface: "#EFF0DE",
  rootText: "#26391F",
  relationColor: "#59664E",
  connector: "#74836F",
  branches: ["#536D32", "#6579A0", "#99714B", "#89739D", "#4D8187", "#A06E7A"],
};

const DARK_MAP: typeof LIGHT_MAP = {
  nodeSurface: "#1F2D1B",
  nodeBorder: "#4A5E42",
  rootSurface: "#2E4325",
  rootText: "#F5F4EB",
  relationColor: "#B3BFAA",
  connector: "#899E84",
  branches: ["#A8BF64", "#A3B6DB", "#D3B18A", "#BAA7D2", "#91BEC4", "#D4A7B2"],
};

/** `weight` of the first colour, the rest of the second. */
function mixHex(a: string, b: string, weight: number): string {
  // Reads the pairs after the "#", so both colours must be "#RRGGBB"; "transparent" would give
  // NaN. For the light root border, red is 38 × 0.24 + 239 × 0.76 = 190.76, rounded to 191, which
  // is "bf".
  const channels = [1, 3, 5].map((at) => {
    const read = (color: string) => Number.parseInt(color.slice(at, at + 2), 16);
    const mixed = Math.round(read(a) * weight + read(b) * (1 - weight));
    // Without the padding a channel below 16 would give one digit and shorten the colour.
    return mixed.toString(16).padStart(2, "0");
  });
  return `#${channels.join("")}`;
}

function dashOf(style: LineStyle): string | undefined {
  // A style without dashes joins to an empty string, which becomes undefined so that no dash is
  // set.
  return LINE_STYLE_DASHES[style].join(",") || undefined;
}

function labelShape(style: RelationLabelStyle) {
  const { radius, stroke, underline } = RELATION_LABEL_TRAITS[style];
  // A negative radius in the traits marks fully rounded ends and becomes 999.
  return { style, radius: radius < 0 ? FULLY_ROUNDED : radius, borderWidth: stroke, underline };
}

function nodeBorders(style: BorderStyle, themeWidth?: number) {
  const double = style === "double";
  // The style "none" wins over a width from the theme: "2px" still gives 0. Without a width, a
  // double border takes 3 and others take 1.
  const width = style === "none" ? 0 : (themeWidth ?? (double ? 3 : 1));
  // For a double border the full width only sets how far in the ring lies: 4 gives an inset of 3,
  // while 1 is raised to the minimum of 2. The outer line is drawn 1 wide whatever the width.
  return {
    nodeBorderStyle: style,
    nodeBorderWidth: width,
    effectiveBorderWidth: double ? 1 : width,
    doubleBorderInset: double ? Math.max(2, Math.round(width) - 1) : 0,
  };
}

function palettePaint(colors: PaletteColors): MapThemePaint {
  const own = isDarkColors(colors) ? DARK_MAP : LIGHT_MAP;
  const { canvas } = colors;
  // The spread brings the colours that the application's palette does not supply; the blends below
  // derive from them and the canvas, so they follow a change to either.
  return {
    ...own,
    ...nodeBorders("solid"),
    hasDocumentTheme: false,
    canvas,
    rootBorder: mixHex(own.rootText, own.rootSurface, 0.24),
    branchSurface: mixHex(own.nodeSurface, canvas, 0.48),
    branchBorder: mixHex(own.nodeBorder, canvas, 0.32),
    leafSurface: "transparent",
    leafBorder: "transparent",
    nodeText: colors.textPrimary,
    nodeSelectedSurface: colors.selected,
    nodeSelectedBorder: colors.brand,
    lineShape: "curve",
    lineWidth: LINE_WIDTH,
    lineDash: undefined,
    relationLineWidth: LINE_WIDTH,
    relationLineDash: RELATION_DASH,
    relationLabel: {
      ...labelShape("pill"),
      surface: canvas,
      text: own.relationColor,
      border: mixHex(own.relationColor, canvas, 0.42),
    },
  };
}

function tokenPaint(tokens: MapThemeTokens): MapThemePaint {
  // Gives undefined for a token that is absent or not accepted, so each `??` below moves on to the
  // next choice.
  const color = (key: ThemeColorKey) => readThemeColor(tokens, key);
  const canvas = color("canvas.background") ?? "#FAFBF8";
  const surface = color("node.surface") ?? "#E8F2ED";
  const text = color("node.text") ?? color("node.color") ?? "#173F32";
  // Text must be resolved first, because a theme that sets only a text colour also gets its
  // borders in that colour.
  const border = color("node.border") ?? text;
  const connector = color("branch.color") ?? "#71947F";
  const relationColor = color("relation.color") ?? "#5F6F67";
  // Also the default width of relations, so a theme that sets only "line.width" to 3.25px widens
  // both.
  const lineWidth = readThemeWidth(tokens, "line.width") ?? LINE_WIDTH;
  // Kept undefined when unset, since that differs from "solid": unset leaves relations dashed
  // "4,3", while "solid" removes the dashes.
  const relationStyle = readThemeChoice(tokens, "relation.line.style");
  return {
    ...nodeBorders(
      readThemeChoice(tokens, "node.border.style") ?? "solid",
      readThemeWidth(tokens, "node.border.width"),
    ),
    hasDocumentTheme: true,
    canvas,
    rootSurface: color("root.surface") ?? surface,
    rootText: color("root.text") ?? text,
    rootBorder: color("root.border") ?? color("root.surface") ?? border,
    branchSurface: surface,
    branchBorder: border,
    leafSurface: surface,
    leafBorder: border,
    nodeSurface: surface,
    nodeText: text,
    nodeBorder: border,
    nodeSelectedSurface: color("node.selected.surface") ?? surface,
    nodeSelectedBorder: color("node.selected.border") ?? text,
    connector,
    branches: BRANCH_SLOTS.map((slot) => color(`branch.${slot}`) ?? connector),
    lineShape: readThemeChoice(tokens, "line.shape") ?? "curve",
    lineWidth,
    lineDash: dashOf(readThemeChoice(tokens, "line.style") ?? "solid"),
    relationColor,
    relationLineWidth: readThemeWidth(tokens, "relation.line.width") ?? lineWidth,
    relationLineDash: relationStyle ? dashOf(relationStyle) : RELATION_DASH,
    relationLabel: {
      ...labelShape(readThemeChoice(tokens, "relation.label.style") ?? "pill"),
      surface: color("relation.label.surface") ?? canvas,
      text: color("relation.label.text") ?? relationColor,
      border: color("relation.label.border") ?? relationColor,
    },
  };
}

/** The paint of a theme's tokens or, without any, of the application's palette. */
export function resolveMapThemePaint(
  tokens: MapThemeTokens | undefined,
  colors: PaletteColors,
): MapThemePaint {
  // One key is enough to leave the palette entirely, even if its value cannot be read. The two
  // sources are never mixed, so `colors` then has no effect.
  return tokens && Object.keys(tokens).length > 0 ? tokenPaint(tokens) : palettePaint(colors);
}
