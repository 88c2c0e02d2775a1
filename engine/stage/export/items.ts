import type { LayoutRect } from "@velmora/geometry";
import type { InlineSegment } from "@velmora/markdown";
import { layOutText, type RichText, type TextLook } from "../../drawing/richText";
import type { SizedPicture } from "./job";

// The parts of a page, before it has a file format. Lengths are those of the player's styles.

export interface BoxItem extends LayoutRect {
  kind: "box";
  radius: number;
  fill: string;
  stroke?: string;
  strokeWidth?: number;
}

export interface TextItem extends LayoutRect {
  kind: "text";
  text: RichText;
}

interface PictureItem extends LayoutRect {
  kind: "picture";
  picture: SizedPicture;
  description: string;
}

export interface TableItem extends LayoutRect {
  kind: "table";
  columnWidths: number[];
  /** The first is the header. */
  rows: { height: number; cells: TextItem[] }[];
  /** Around each cell's text. */
  padding: { across: number; down: number };
  border: string;
  headerFill: string;
}

export type PageItem = BoxItem | TextItem | PictureItem | TableItem;

/** Room that is open downwards. */
export type Slot = Omit<LayoutRect, "height">;

export const bottomOf = ({ y, height }: LayoutRect) => y + height;

/** Where the slot goes on after the items. */
export function below(slot: Slot, items: LayoutRect[], gap = 0): Slot {
  if (items.length === 0) return slot;
  return { ...slot, y: items.reduce((lowest, item) => Math.max(lowest, bottomOf(item)), 0) + gap };
}

export function inset({ x, y, width }: Slot, across: number, down = 0, indent = 0): Slot {
  return { x: x + across + indent, y: y + down, width: width - 2 * across - indent };
}

/** The rectangle from the slot's top to `padding` below the items. */
export function around(slot: Slot, items: LayoutRect[], padding: number): LayoutRect {
  const { x, y, width } = slot;
  return { x, y, width, height: below(slot, items).y + padding - y };
}

export function textItem(
  { x, y, width }: Slot,
  content: InlineSegment[],
  look: TextLook,
): TextItem {
  const text = layOutText(content, look, width);
  return { kind: "text", x, y, width, height: text.height, text };
}

export function box(rect: LayoutRect, radius: number, fill: string, stroke?: string): BoxItem {
  return { ...rect, kind: "box", radius, fill, stroke, strokeWidth: 1 };
}

/** The picture as large as the room allows, centred across it. */
export function fitInto(room: LayoutRect, picture: SizedPicture): LayoutRect {
  const zoom = Math.min(room.width / picture.width, room.height / picture.height);
  const [width, height] = [picture.width * zoom, picture.height * zoom];
  return { x: room.x + (room.width - width) / 2, y: room.y, width, height };
}
