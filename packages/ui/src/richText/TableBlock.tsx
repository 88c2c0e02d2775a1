// biome-ignore-all lint/suspicious/noArrayIndexKey: parsed text has no identity but its position
import type { MarkdownTable } from "@velmora/markdown";
import { PixelRatio, ScrollView, StyleSheet, View } from "react-native";
import { type BlockContext, BlockText } from "./BlockText";
import { CELL_FONT_SIZE, CELL_PADDING, columnWidths } from "./columnWidths";

/** More would be too narrow to read on a phone. */
const MAX_FITTED_COLUMNS = 6;

/**
 * Lays out the header and rows as a grid whose column widths are worked out beforehand. Depending
 * on the context and the number of columns, the grid is either squeezed into the available width
 * or scrolled sideways.
 */
export function TableBlock({ table, context }: { table: MarkdownTable; context: BlockContext }) {
  // The header becomes row 0, so it counts towards the column widths, and the drawing below
  // recognises it by that index.
  const rows = [table.headers, ...table.rows];
  const widths = columnWidths(rows, PixelRatio.get());
  const rule = { borderColor: context.border };
  // Seven columns scroll even when `fitWidth` is set.
  const fits = context.fitWidth && widths.length <= MAX_FITTED_COLUMNS;
  // Lines are drawn only between cells and between rows, since the outer border belongs to the box
  // around the grid. When fitted, cells may shrink and their side padding drops from 10 to 5; rows
  // with equally many cells start from the same widths, so they shrink alike and stay aligned.
  const grid = (
    <View>
      {rows.map((cells, row) => (
        <View
          key={row}
          style={[
            styles.row,
            rule,
            row === 0 ? { backgroundColor: context.raised } : styles.ruledAbove,
          ]}
        >
          {cells.map((cell, column) => (
            <View
              key={column}
              style={[
                styles.cell,
                rule,
                { width: widths[column] },
                fits && styles.yielding,
                column < cells.length - 1 && styles.ruledRight,
              ]}
            >
              <BlockText
                nodes={cell}
                context={context}
                fontSize={CELL_FONT_SIZE}
                lineHeight={19}
                textAlign={table.alignments[column] || "left"}
                style={row === 0 ? styles.header : undefined}
              />
            </View>
          ))}
        </View>
      ))}
    </View>
  );
  if (fits) return <View style={[styles.table, styles.fitted, rule]}>{grid}</View>;
  return (
    <ScrollView horizontal style={[styles.table, rule]}>
      {grid}
    </ScrollView>
  );
}

/**
 * `alignSelf` keeps a narrow table at its own width instead of stretching it across the note.
 */
const styles = StyleSheet.create({
  table: {
    flexGrow: 0,
    alignSelf: "flex-start",
    maxWidth: "100%",
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: 8,
  },
  fitted: { overflow: "hidden" },
  yielding: { flexShrink: 1, paddingHorizontal: CELL_PADDING / 2 },
  row: { flexDirection: "row" },
  cell: { paddingHorizontal: CELL_PADDING, paddingVertical: 6, overflow: "hidden" },
  ruledAbove: { borderTopWidth: StyleSheet.hairlineWidth },
  ruledRight: { borderRightWidth: StyleSheet.hairlineWidth },
  header: { fontWeight: "700" },
});
