/*
 * Lays Markdown blocks out as positioned items inside a slot. Blocks are stacked one below
 * another, and each is turned into items according to its type; lists and quotes send their inner
 * blocks through the same stacking in a narrower slot. Where a block has a background, its content
 * is placed first so that the box can be measured around it, yet the box is returned ahead of the
 * content so that it is painted underneath.
 */
import { flattenInlineSegments, type MarkdownBlock, type MarkdownList } from "@velmora/markdown";
import { advanceOf } from "../../drawing/advance";
import { ALIGNMENT } from "../../drawing/drawing";
import { plainText, type TextLook } from "../../drawing/richText";
import { cellsOf, codeText, markerOf } from "./blockText";
import type { SceneColors } from "./colors";
import { around, below, box, inset, type PageItem, type Slot, textItem } from "./items";
import { tableItem } from "./tables";

// Markdown inside a card, in the measures of the screen's note view.

const GAP = 10;
const RADIUS = 8;
const PADDING = 10;
const SMALL = { size: 13, lineHeight: 19 };
const HEADING_SIZES = { 1: 20, 2: 18, 3: 16, 4: 15, 5: 14, 6: 13 };

interface NoteStyle {
  look: TextLook;
  colors: SceneColors;
}

function listItems(list: MarkdownList, slot: Slot, style: NoteStyle): PageItem[] {
  const { look, colors } = style;
  const items: PageItem[] = [];
  list.items.forEach(({ checked, children, subLists }, index) => {
    const row = below(slot, items, GAP / 2);
    const marker = markerOf(list, index);
    // A marker gets at least one font size of width, so narrow bullets line up, while a wide
    // number gets the room it needs. At size 16 a marker 6 wide still takes 16, and the item's
    // text starts 16 + 8 = 24 in.
    const width = Math.max(look.size, advanceOf(marker, look.size));
    const room = inset(row, 0, 0, width + 8);
    // Only a ticked item is muted and struck through; false and null spread nothing into the look.
    const own = { ...look, ...(checked && { color: colors.theme.muted, strike: true }) };
    // Left alignment overrides the inherited one, so the text stays beside its marker even in a
    // centred note.
    const text = textItem(room, flattenInlineSegments(children), { ...own, align: "left" });
    const markerLook = { ...look, color: colors.theme.accent, align: "center" } as const;
    items.push(textItem({ ...row, x: row.x + 2, width }, plainText(marker), markerLook), text);
    // Sublists are stacked in the text's room, not in the whole slot, which indents each level by
    // its parent's marker. They get the plain style, so a ticked parent doesn't strike out its
    // children.
    items.push(...noteItems(subLists, below(room, [text], GAP / 2), style));
  });
  return items;
}

function codeItems(code: string, language: string | undefined, slot: Slot, style: NoteStyle) {
  const { theme } = style.colors;
  const look = { ...style.look, ...SMALL, align: "left", mono: true } as const;
  const label = { ...look, size: 11, lineHeight: 14, color: theme.muted };
  const items: PageItem[] = [];
  if (language) {
    const name = textItem(inset(slot, PADDING, 4), plainText(language.toUpperCase()), label);
    // The hairline spans the whole slot, not the padded width, and so meets both sides of the
    // frame.
    items.push(name, box({ ...below(slot, [name], 4), height: 1 }, 0, theme.border));
  }
  // Without a language the list is still empty here, and the code is placed from the top of the
  // slot.
  items.push(textItem(inset(below(slot, items), PADDING, PADDING), codeText(code), look));
  return [box(around(slot, items, PADDING), RADIUS, theme.surfaceAlt, theme.border), ...items];
}

function blockItems(block: MarkdownBlock, slot: Slot, style: NoteStyle): PageItem[] {
  const { look, colors } = style;
  const { theme } = colors;
  switch (block.type) {
    case "paragraph":
      return [textItem(slot, flattenInlineSegments(block.children), look)];
    case "heading": {
      const size = HEADING_SIZES[block.level];
      // The line height is the size plus 7, so level 1 is set at 20 on 27.
      const heading = { ...look, size, lineHeight: size + 7, bold: true };
      return [textItem(slot, flattenInlineSegments(block.children), heading)];
    }
    case "hr":
      return [box({ ...slot, height: 1 }, 0, theme.border)];
    case "code":
      return codeItems(block.value, block.lang, slot, style);
    case "math": {
      const formula = textItem(
        inset(slot, PADDING, PADDING),
        [{ kind: "math", tex: block.value }],
        {
          ...look,
          align: "center",
          display: true,
        },
      );
      return [box(around(slot, [formula], PADDING), RADIUS, theme.surfaceAlt), formula];
    }
    case "blockquote": {
      // The muted colour is inherited by everything nested in the quote, while the accent colours
      // of markers and rules stay as they are.
      const muted = { look: { ...look, color: theme.muted }, colors };
      const items = noteItems(block.blocks, inset(slot, PADDING, 8, 3), muted);
      const frame = around(slot, items, 8);
      // The accent rule reuses the frame's position and height, and comes after the frame in the
      // result so that it isn't covered.
      const rule = box({ ...frame, width: 3 }, 0, theme.accent);
      return [box(frame, RADIUS, theme.surfaceAlt), rule, ...items];
    }
    case "list":
      return listItems(block, slot, style);
    case "table": {
      const content = { rows: cellsOf(block), alignments: block.alignments };
      // A table's width is known only once it is laid out. It is therefore placed at the left
      // first and, if the alignment moves it, laid out again at the new x. With a factor of 0.5, a
      // slot of 600 and a table of 400, the shift is 0.5 * 200 = 100.
      const place = (x: number) =>
        tableItem({ ...slot, x }, content, { ...look, ...SMALL }, colors);
      const table = place(slot.x);
      const shift = ALIGNMENT[look.align ?? "left"] * (slot.width - table.width);
      return [shift > 0 ? place(slot.x + shift) : table];
    }
  }
}

export function noteItems(blocks: MarkdownBlock[], slot: Slot, style: NoteStyle): PageItem[] {
  const items: PageItem[] = [];
  // One block can yield several items, so the next is placed below all of them, not just below the
  // last.
  for (const block of blocks) items.push(...blockItems(block, below(slot, items, GAP), style));
  return items;
}
