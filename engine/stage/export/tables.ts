/*
 * Lays a table out in absolute positions: every cell is first measured unwrapped to learn what its
 * column wants, shareWidth fits the columns into the slot, and the rows are then set one below the
 * other at those widths. Row 0 is the header and fixes the number of columns.
 */
import type { InlineSegment, MarkdownTable } from "@velmora/markdown";
import { layOutText, type TextLook } from "../../drawing/richText";
import type { SceneColors } from "./colors";
import { type Slot, type TableItem, textItem } from "./items";

// In font sizes.
const PADDING = { across: 10 / 13, down: 6 / 13 };
const LEAST_COLUMN = 96 / 13;
/** Another font is a little wider, and must not break a line that ours just holds. */
const SLACK = 1.08;

interface TableContent {
  rows: InlineSegment[][][];
  alignments: MarkdownTable["alignments"];
}

/** Narrow columns get what they want, and the wide ones share the rest. */
function shareWidth(wanted: number[], room: number): number[] {
  // For wishes of 100, 400 and 500 in a room of 600: 100 is under 600 / 3 and is granted, 400 is
  // over 500 / 2, so the cap stays 250 and the result is 100, 250, 250. A copy is sorted, since
  // the result must keep the column order.
  let [left, cap] = [room, room];
  for (const [index, width] of [...wanted].sort((a, b) => a - b).entries()) {
    cap = left / (wanted.length - index);
    if (width > cap) break;
    left -= width;
  }
  return wanted.map((width) => Math.min(width, cap));
}

export function tableItem(
  slot: Slot,
  { rows, alignments }: TableContent,
  look: TextLook,
  { theme }: SceneColors,
): TableItem {
  const padding = { across: PADDING.across * look.size, down: PADDING.down * look.size };
  const lookOf = (row: number, column: number): TextLook => ({
    ...look,
    bold: row === 0,
    align: alignments[column] || "left",
  });
  const wanted = (rows[0] ?? []).map((_, column) =>
    rows.reduce((widest, cells, row) => {
      // Infinity lets no line wrap for want of room; a short row's missing cells count as empty.
      const { reach } = layOutText(cells[column] ?? [], lookOf(row, column), Infinity);
      return Math.max(widest, reach * SLACK + 2 * padding.across);
    }, LEAST_COLUMN * look.size),
  );
  const columnWidths = shareWidth(wanted, slot.width);

  let y = slot.y;
  const placed = rows.map((contents, row) => {
    let x = slot.x;
    const cells = columnWidths.map((width, column) => {
      const room = {
        x: x + padding.across,
        y: y + padding.down,
        width: width - 2 * padding.across,
      };
      x += width;
      return textItem(room, contents[column] ?? [], lookOf(row, column));
    });
    const height = Math.max(...cells.map((cell) => cell.height)) + 2 * padding.down;
    y += height;
    return { height, cells };
  });
  return {
    kind: "table",
    ...slot,
    width: columnWidths.reduce((sum, width) => sum + width, 0),
    height: y - slot.y,
    columnWidths,
    rows: placed,
    padding,
    border: theme.border,
    headerFill: theme.surfaceAlt,
  };
}
