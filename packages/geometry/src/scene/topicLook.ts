import type { DocumentNode, NodeLink } from "@velmora/format";
import { MAP_LAYOUT, type PaletteColors } from "@velmora/tokens";
import type { NodeMeta, TreeRow } from "../layout/types";
import type { MapThemePaint } from "../themePaint";
import { channelsOf, legibleColor } from "./legibleColor";

/** From a topic's outer edge to its content, whatever the border. */
export const TOPIC_INSET = { horizontal: 17, vertical: MAP_LAYOUT.textInset };

const ROOT_FONT = { fontSize: 22, lineHeight: 33, fontWeight: "600" } as const;
const BRANCH_FONT = { fontSize: 17, lineHeight: 25.5, fontWeight: "500" } as const;
const LEAF_FONT = { fontSize: 15, lineHeight: 22.5, fontWeight: "400" } as const;
export const FONT_WEIGHTS = { bold: "700", normal: "400" } as const;

const DARK_INK = "#202723";
const LIGHT_INK = "#F2F6F3";
const LIGHT_LUMA = 0.62;
const LINK_LABEL_LENGTH = 24;

/** As much of a topic's position as decides its look. */
export interface TopicPlace extends TreeRow {
  meta?: Pick<NodeMeta, "tableCell" | "tableHeader">;
}

/** What an editor is doing with a topic. A plain picture has none of it. */
export interface TopicState {
  isSelected?: boolean;
  isEditing?: boolean;
  isHighlighted?: boolean;
  isMultiSelected?: boolean;
  isConnectingSource?: boolean;
  isDraggingSource?: boolean;
  isDropInside?: boolean;
}

export interface TopicBox {
  /** 999 stands for fully rounded ends. */
  borderRadius: number;
  borderWidth: number;
  borderStyle: "solid" | "dashed";
  /** Both may be "transparent". */
  borderColor: string;
  backgroundColor: string;
  /** Where the inner line of a double border runs, 1 wide in the border's colour. */
  innerRing: { inset: number; borderRadius: number } | undefined;
}

/** The own text colour, else one that can be read on the own background, else the fallback. */
export function readableNodeTextColor<Fallback extends string | undefined>(
  color: string | undefined,
  background: string | undefined,
  fallback: Fallback,
): string | Fallback {
  if (color) return color;
  const channels = channelsOf(background);
  if (!channels) return fallback;
  const [red = 0, green = 0, blue = 0] = channels;
  const luma = (0.299 * red + 0.587 * green + 0.114 * blue) / 255;
  return luma >= LIGHT_LUMA ? DARK_INK : LIGHT_INK;
}

export function topicFont(depth: number) {
  return depth === 0 ? ROOT_FONT : depth === 1 ? BRANCH_FONT : LEAF_FONT;
}

/** The colour of a topic's title on its own background or, without one, on the view's surfaces. */
export function titleColor(
  { style }: Pick<DocumentNode, "style">,
  { surface, selected, text }: { surface: string; selected: string; text: string },
): string {
  const { color, backgroundColor: own } = style ?? {};
  if (!color) return readableNodeTextColor(undefined, own, text);
  return legibleColor(color, { ground: own ?? surface, selected: own ?? selected });
}

export function topicTitleLook(node: DocumentNode, depth: number, paint: MapThemePaint) {
  const font = topicFont(depth);
  const weight = node.style?.fontWeight;
  const surface = surfaceOf({ node, depth }, paint);
  return {
    ...font,
    fontWeight: weight ? FONT_WEIGHTS[weight] : font.fontWeight,
    color: titleColor(node, {
      surface: surface === "transparent" ? paint.canvas : surface,
      selected: surfaceOf({ node, depth }, paint, true),
      text: depth === 0 ? paint.rootText : paint.nodeText,
    }),
  };
}

function radiusOf({ node, meta }: TopicPlace, hasImages: boolean): number {
  if (meta?.tableCell) return 0;
  if (node.style?.shape === "rect") return 3;
  if (node.style?.shape !== "pill") return 8;
  return hasImages || node.note?.trim() ? 24 : 999;
}

function surfaceOf({ depth, meta }: TopicPlace, paint: MapThemePaint, selected?: boolean) {
  // Even in a table: the root's title may be legible on no other surface.
  if (depth === 0) return paint.rootSurface;
  if (selected) return paint.nodeSelectedSurface;
  const header = meta?.tableCell && meta.tableHeader;
  return header || depth === 1 ? paint.branchSurface : paint.leafSurface;
}

function restingBorderOf({ depth, meta }: TopicPlace, paint: MapThemePaint) {
  if (!meta?.tableCell) return [paint.rootBorder, paint.branchBorder][depth] ?? paint.leafBorder;
  // Leaves have no border in the palette's paint, but a table needs its lines.
  return paint.leafBorder === "transparent" ? paint.nodeBorder : paint.leafBorder;
}

export function topicBox(
  position: TopicPlace,
  paint: MapThemePaint,
  colors: PaletteColors,
  state: TopicState & { hasImages: boolean },
): TopicBox {
  const { isSelected, isConnectingSource, isDraggingSource } = state;
  const ownBackground = position.node.style?.backgroundColor;
  const inTable = position.meta?.tableCell;
  const marked =
    state.isHighlighted || state.isMultiSelected || isConnectingSource || state.isDropInside;
  const emphasised = marked || isDraggingSource;
  const bareLeaf = !inTable && !paint.hasDocumentTheme && position.depth >= 2 && !ownBackground;
  const borderless = bareLeaf && !(emphasised || isSelected || state.isEditing);

  const baseWidth = inTable ? 1 : borderless ? 0 : paint.effectiveBorderWidth;
  const resting = emphasised ? colors.brand : restingBorderOf(position, paint);
  const dashed = isDraggingSource || isConnectingSource || paint.nodeBorderStyle === "dashed";
  const borderRadius = radiusOf(position, state.hasImages);
  const inset = paint.doubleBorderInset;
  return {
    borderRadius,
    borderWidth: isDraggingSource ? Math.max(1.5, baseWidth) : marked ? 2 : baseWidth,
    borderStyle: dashed ? "dashed" : "solid",
    borderColor: isSelected && paint.hasDocumentTheme ? paint.nodeSelectedBorder : resting,
    backgroundColor: ownBackground ?? surfaceOf(position, paint, isSelected),
    innerRing:
      inset > 0 && !emphasised
        ? { inset, borderRadius: Math.max(1, borderRadius - inset) }
        : undefined,
  };
}

/** The card of a boundary's title or of a summary. Give the group's colour to tint its text. */
export function groupCardLook(paint: MapThemePaint, tint?: string) {
  // The colours on offer are deep ones, which cannot be read on a dark card.
  const onLight = readableNodeTextColor(undefined, paint.nodeSurface, DARK_INK) === DARK_INK;
  return { surface: paint.nodeSurface, text: (onLight && tint) || paint.nodeText };
}

/** A link's own label, else its host, else the beginning of its address. */
export function shortLinkLabel({ href, label }: NodeLink): string {
  if (label?.trim()) return label.trim();
  const address = href.replace(/^https?:\/\/(?:www\.)?/i, "").replace(/^mailto:/i, "");
  const slash = address.indexOf("/");
  return address.slice(0, slash > 0 ? slash : LINK_LABEL_LENGTH);
}
