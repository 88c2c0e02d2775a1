import { type StageBlock, type StageRelationItem, stageBlockType } from "@velmora/format";
import type { LayoutRect } from "@velmora/geometry";
import type { SceneColors } from "./colors";
import { MISSING_PICTURE, type SizedPicture } from "./job";
import { lineCountOf, type Paragraph, plain } from "./paragraphs";

// The parts of a page, before it has a file format. Lengths are the screen's, times `scale`.

export interface BoxItem extends LayoutRect {
  kind: "box";
  radius: number;
  fill: string;
  stroke?: string;
  strokeWidth?: number;
}

export interface TextItem extends LayoutRect {
  kind: "text";
  paragraphs: Paragraph[];
  size: number;
  lineHeight: number;
  color: string;
  align: "left" | "center" | "right";
  bold?: boolean;
  italic?: boolean;
}

interface PictureItem extends LayoutRect {
  kind: "picture";
  picture: SizedPicture;
  description: string;
}

export type PageItem = BoxItem | TextItem | PictureItem;

export interface Card {
  /** Absent for the relation panel, which no step changes. */
  block?: StageBlock;
  frame: BoxItem;
  items: PageItem[];
}

export interface CardStyle {
  scale: number;
  colors: SceneColors;
  /** How high a picture may be. */
  pictureHeight: number;
  paragraphsOf(block: StageBlock): Paragraph[];
  pictures: ReadonlyMap<string, SizedPicture>;
}

export type Slot = Omit<LayoutRect, "height">;

export const ALIGNMENTS = { start: "left", center: "center", end: "right" } as const;
const PADDING = { across: 14, down: 10 };
const BADGE_WIDTH = 30;

export const bottomOf = ({ y, height }: LayoutRect) => y + height;

export function textItem(
  slot: Slot,
  paragraphs: Paragraph[],
  style: Pick<TextItem, "size" | "lineHeight" | "color"> & Partial<TextItem>,
): TextItem {
  const lines = paragraphs.reduce(
    (sum, paragraph) => sum + lineCountOf(paragraph, style.size, slot.width),
    0,
  );
  return {
    kind: "text",
    ...slot,
    height: lines * style.lineHeight,
    paragraphs,
    align: "left",
    ...style,
  };
}

/** The picture as large as the room allows, centred across it. */
export function fitInto(room: LayoutRect, picture: SizedPicture): LayoutRect {
  const zoom = Math.min(room.width / picture.width, room.height / picture.height);
  const [width, height] = [picture.width * zoom, picture.height * zoom];
  return { x: room.x + (room.width - width) / 2, y: room.y, width, height };
}

function inset({ x, y, width }: Slot, scale: number, indent = 0): Slot {
  const across = PADDING.across * scale;
  return {
    x: x + across + indent,
    y: y + PADDING.down * scale,
    width: width - 2 * across - indent,
  };
}

function frameAround(
  slot: Slot,
  last: LayoutRect,
  { scale, colors }: CardStyle,
  fill: string,
): BoxItem {
  const height = bottomOf(last) + PADDING.down * scale - slot.y;
  return {
    kind: "box",
    ...slot,
    height,
    radius: 12 * scale,
    fill,
    stroke: colors.theme.border,
    strokeWidth: 1.5,
  };
}

/** `number` is the block's place in a sequence. */
export function blockCard(block: StageBlock, slot: Slot, style: CardStyle, number?: number): Card {
  const { scale, colors } = style;
  const type = stageBlockType(block);
  const font = { size: type.fontSize * scale, lineHeight: type.lineHeight * scale };
  const inner = inset(slot, scale, number ? BADGE_WIDTH * scale : 0);
  const items: PageItem[] = [];

  const picture = style.pictures.get(block.assetId ?? "");
  const pictureRect = picture && fitInto({ ...inner, height: style.pictureHeight }, picture);
  if (pictureRect)
    items.push({ kind: "picture", ...pictureRect, picture, description: block.text });

  const written = style.paragraphsOf(block);
  const paragraphs =
    written.length > 0 || picture
      ? written
      : [plain(block.role === "image" ? MISSING_PICTURE : " ")];
  const textTop = pictureRect
    ? bottomOf(pictureRect) + (paragraphs.length > 0 ? 6 * scale : 0)
    : inner.y;
  const text = textItem({ ...inner, y: textTop }, paragraphs, {
    ...font,
    color: colors.textOf(block),
    align: ALIGNMENTS[block.align ?? "start"],
    bold: type.fontWeight !== "500",
    italic: type.italic,
  });
  if (paragraphs.length > 0) items.push(text);

  if (number) {
    const badge = [plain(String(number).padStart(2, "0"))];
    items.push(
      textItem(inset(slot, scale), badge, {
        ...font,
        size: 13 * scale,
        color: colors.theme.accent,
        bold: true,
      }),
    );
  }
  if (block.role === "quote") {
    const rule = { x: slot.x + 4 * scale, y: inner.y, width: 3 * scale, height: text.height };
    items.push({ kind: "box", ...rule, radius: 1.5 * scale, fill: colors.ruleOf(block) });
  }
  return { block, frame: frameAround(slot, text, style, colors.theme.surface), items };
}

export function describeRelation({ fromTitle, toTitle, label }: StageRelationItem): string {
  return `${fromTitle || "起点节点"} ${label ? `── ${label} ─→` : "──→"} ${toTitle || "目标节点"}`;
}

export function relationCard(relations: StageRelationItem[], slot: Slot, style: CardStyle): Card {
  const { scale, colors } = style;
  const font = { size: 14 * scale, lineHeight: 25 * scale };
  const inner = inset(slot, scale);
  const heading = textItem(inner, [plain(`关联对照 (${relations.length})`)], {
    ...font,
    color: colors.theme.accent,
    bold: true,
  });
  const rows = relations.map((relation) => plain(describeRelation(relation)));
  const list = textItem({ ...inner, y: bottomOf(heading) }, rows, {
    ...font,
    color: colors.theme.ink,
  });
  return { frame: frameAround(slot, list, style, colors.theme.surfaceAlt), items: [heading, list] };
}
