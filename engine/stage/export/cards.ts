/*
 * Builds a scene's heading and cards as positioned page items. Content is laid out from the top
 * down, each part below those before it, and the frame is then drawn around the result, so a card
 * is as tall as its content. Marks that depend on the frame come after it and do not enlarge it. A
 * card's frame is kept apart from its items because it must be drawn first: its fill would cover
 * them.
 */
import {
  hasBullet,
  headingStyleOf,
  type StageBlock,
  type StageRelationItem,
  type StageScene,
} from "@velmora/format";
import { flattenInlineSegments, type MarkdownBlock } from "@velmora/markdown";
import { ALIGNMENT } from "../../drawing/drawing";
import { layOutText, plainText } from "../../drawing/richText";
import { ALIGNMENTS, headingOf, lookOf, relationTexts } from "./blockText";
import type { SceneColors } from "./colors";
import {
  around,
  type BoxItem,
  below,
  box,
  fitInto,
  inset,
  type PageItem,
  type Slot,
  textItem,
} from "./items";
import { MISSING_PICTURE, type SizedPicture } from "./job";
import { noteItems } from "./noteItems";

// The heading and the cards of a scene, as the player draws them.

export interface Card {
  /** Absent for the relation panel, which no step changes. */
  block?: StageBlock;
  frame: BoxItem;
  items: PageItem[];
}

export interface CardStyle {
  colors: SceneColors;
  /**
   * The height reserved for a picture, whatever the picture's own proportions.
   */
  pictureHeight: number;
  scriptGap?: number;
  markdownOf(block: StageBlock): MarkdownBlock[];
  /**
   * Looked up by a block's `assetId`. A block without an entry is laid out without a picture.
   */
  pictures: ReadonlyMap<string, SizedPicture>;
}

/** The border included. */
const PADDING = { across: 15, down: 12 };
const RADIUS = 14;
const MARK_GAP = 12;
const BULLET = 7;
const NUMBER = { width: 30, height: 22 };
const RULE = { width: 36, height: 3 };

export function headingItems(scene: StageScene, slot: Slot, style: CardStyle): PageItem[] {
  const { colors, scriptGap } = style;
  const { scale, align } = headingStyleOf(scene);
  const look = { align: ALIGNMENTS[align], bold: true, scriptGap };
  const items: PageItem[] = [];
  if (scene.chapter) {
    const type = { size: 11, lineHeight: 16, color: colors.theme.accent };
    items.push(textItem(slot, plainText(scene.chapter), { ...look, ...type }));
  }
  const type = { size: 25 * scale, lineHeight: 33 * scale, color: colors.heading };
  const title = flattenInlineSegments(headingOf(scene));
  items.push(textItem(below(slot, items, 4), title, { ...look, ...type }));
  // The rule follows the alignment of the title: in a slot 400 wide that begins at 0, it starts at
  // 0 on the left or at 400 - 36 = 364 on the right.
  const x = slot.x + ALIGNMENT[look.align] * (slot.width - RULE.width);
  // The order of the spreads matters: `below` supplies `y`, and the slot's `x`, width and height
  // are then replaced by the rule's own.
  const rule = { ...below(slot, items, 8), x, ...RULE };
  return [...items, box(rule, RULE.height / 2, colors.theme.apricot)];
}

function contentItems(block: StageBlock, slot: Slot, style: CardStyle): PageItem[] {
  const { colors, pictureHeight: height } = style;
  const look = { ...lookOf(block, colors), scriptGap: style.scriptGap };
  const items: PageItem[] = [];
  const picture = style.pictures.get(block.assetId ?? "");
  if (picture) {
    const room = { ...slot, y: slot.y + 3, height };
    const rect = fitInto(room, picture);
    // Centres the picture in its room: 150 high in a room of 200, it starts 25 below the room's
    // top.
    const y = room.y + (height - rect.height) / 2;
    // The plate goes in before the picture, which would otherwise lie hidden beneath it.
    items.push(box(room, 10, colors.theme.surfaceAlt));
    items.push({ kind: "picture", ...rect, y, picture, description: block.text });
  }
  items.push(...noteItems(style.markdownOf(block), below(slot, items, 8), { look, colors }));
  // With neither picture nor text, a single text item stands in, so the frame has something to
  // enclose. Only an image block says that its picture is missing.
  if (items.length > 0) return items;
  return [textItem(slot, plainText(block.role === "image" ? MISSING_PICTURE : ""), look)];
}

/** `number` is the block's place in a sequence. */
export function blockCard(block: StageBlock, slot: Slot, style: CardStyle, number?: number): Card {
  const { colors } = style;
  const { surface, border, accent, accentSoft } = colors.theme;
  const isBulleted = hasBullet(block);
  // A number takes the place of the bullet, so a card never has both.
  const markWidth = number ? NUMBER.width : isBulleted ? BULLET : 0;
  const inner = inset(slot, PADDING.across, PADDING.down);
  // A number reserves 30 + 12 = 42 units at the left and a bullet 7 + 12 = 19. Without a mark the
  // 0 is passed on, and no gap is left either.
  const items = contentItems(block, inset(inner, 0, 0, markWidth && markWidth + MARK_GAP), style);
  // Computed before the marks are added, because the number is centred on the finished frame and
  // the quote's rule takes its length from it.
  const frame = box(around(slot, items, PADDING.down), RADIUS, surface, border);

  if (number) {
    const pill = { x: inner.x, y: frame.y + (frame.height - NUMBER.height) / 2, ...NUMBER };
    const look = { size: 12, lineHeight: NUMBER.height, color: accent, bold: true };
    // Two digits at least: 3 is shown as "03", 12 stays as it is.
    const digits = plainText(String(number).padStart(2, "0"));
    items.push(box(pill, NUMBER.height / 2, accentSoft));
    items.push(textItem(pill, digits, { ...look, align: "center" }));
  } else if (isBulleted) {
    // Unlike the number, the bullet stays near the top, beside the first line, however tall the
    // card grows.
    const bullet = { x: inner.x, y: inner.y + 9, width: BULLET, height: BULLET };
    items.push(box(bullet, BULLET / 2, accent));
  }
  if (block.role === "quote") {
    // Runs along the card's left edge and stops 10 short of both ends, clear of most of the
    // rounded corners.
    const rule = { x: slot.x, y: slot.y + 10, width: 4, height: frame.height - 20 };
    items.push(box(rule, 2, colors.ruleOf(block)));
  }
  return { block, frame, items };
}

function relationRow(relation: StageRelationItem, slot: Slot, style: CardStyle): PageItem[] {
  const { theme } = style.colors;
  const { from, arrow, to } = relationTexts(relation);
  const inner = inset(slot, 13, 11);
  const end = {
    size: 14,
    lineHeight: 21,
    color: theme.ink,
    bold: true,
    align: "center",
    scriptGap: style.scriptGap,
  } as const;
  const link = { ...end, size: 12, color: theme.accent };
  // The arrow is measured unwrapped and gets 16 units of air, but at most half the row. In a row
  // of 300, an arrow of 84 takes 100 and leaves 100 for each title; one of 200 is held to 150,
  // leaving 75 each.
  const middle = Math.min(inner.width / 2, layOutText(plainText(arrow), link, Infinity).reach + 16);
  const width = (inner.width - middle) / 2;
  const texts = [
    textItem({ ...inner, width }, flattenInlineSegments(from), end),
    textItem({ ...inner, x: inner.x + width, width: middle }, plainText(arrow), link),
    textItem({ ...inner, x: inner.x + width + middle, width }, flattenInlineSegments(to), end),
  ];
  const frame = around(slot, texts, 11);
  // The three texts may wrap to different heights, so they can be centred only once the frame
  // around the tallest is known.
  const centred = texts.map((text) => ({ ...text, y: frame.y + (frame.height - text.height) / 2 }));
  return [box(frame, 10, theme.surface, theme.border), ...centred];
}

export function relationCard(relations: StageRelationItem[], slot: Slot, style: CardStyle): Card {
  const { theme } = style.colors;
  const inner = inset(slot, PADDING.down, PADDING.down);
  const look = { size: 13, lineHeight: 19, color: theme.accent, bold: true };
  const items: PageItem[] = [textItem(inner, plainText(`关联对照 (${relations.length})`), look)];
  // Rows are added one at a time because each starts below the actual height of those before it.
  for (const relation of relations)
    items.push(...relationRow(relation, below(inner, items, 10), style));
  const frame = box(around(slot, items, PADDING.down), RADIUS, theme.surfaceAlt, theme.border);
  return { frame, items };
}
