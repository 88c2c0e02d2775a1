/*
 * The panel shown during multi-selection: a heading with the number of selected topics, a button
 * that ends the mode, and a scrolling row of actions. The actions come from `batchActions`, which
 * also supplies their labels, so this panel decides only how they look. It reports its own size to
 * the layout.
 */
import {
  CENTERED,
  ChipRow,
  FILL_ROW,
  font,
  PILL,
  perPalette,
  ROW,
  surfaces,
  Tappable,
  toneColor,
} from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import { endMultiSelect } from "../commands/multiSelect";
import type { EditorProps } from "../editorProps";
import { batchActions } from "../menus/batchActions";

/**
 * The exit button is at least 30 high, and its `hitSlop` of 7 on each side makes that 44 to the
 * touch. On a wide layout a chip's side padding drops from 13 to 10, which saves 6 per chip and 36
 * over six chips.
 */
const stylesOf = perPalette((colors) =>
  StyleSheet.create({
    panel: { width: "100%", maxWidth: 540, alignSelf: "center", paddingTop: 4, gap: 2 },
    heading: { ...FILL_ROW, ...font(13, 19, "600"), color: colors.textPrimary },
    exit: { ...CENTERED, ...PILL, minHeight: 30, paddingHorizontal: 8 },
    exitLabel: { ...font(13, 19, "600"), color: colors.brand },
    chip: { ...CENTERED, ...PILL, ...surfaces(colors).inset, minHeight: 40, paddingHorizontal: 13 },
    // All six fit into the wide panel; on a phone a cut chip shows that the row scrolls.
    wideChip: { paddingHorizontal: 10 },
    dangerChip: { borderColor: colors.danger },
    chipLabel: { ...font(13, 18, "500"), color: colors.textPrimary },
  }),
);

/**
 * The set is null outside multi-selection, and the heading then counts 0. In each action `tone` is
 * taken out before the rest is spread onto the button: "danger" adds a red-flag border and marks
 * the button destructive, while any tone at all colours the label. `id` serves as both key and
 * test ID, so it must be unique among the actions.
 */
export function BatchDock({ editor, now, layout, frame }: EditorProps) {
  const { colors } = frame;
  const styles = stylesOf(colors);
  return (
    <View
      testID="jor-batch-dock"
      onLayout={(event) => layout.measure("batchDock", event)}
      style={[frame.styles.notice, styles.panel]}
    >
      <View style={ROW}>
        <Text style={styles.heading}>批量多选 · 已选 {now.multiSelectIds?.size ?? 0} 个节点</Text>
        <Tappable
          frame={frame}
          label="退出多选"
          testID="jor-batch-exit"
          hitSlop={7}
          onPress={() => endMultiSelect(editor)}
          style={styles.exit}
        >
          <Text style={styles.exitLabel}>退出</Text>
        </Tappable>
      </View>
      <ChipRow scroll>
        {batchActions(editor).map(({ id, tone, ...control }) => (
          <Tappable
            {...control}
            key={id}
            frame={frame}
            testID={id}
            destructive={tone === "danger"}
            style={[
              styles.chip,
              layout.wide && styles.wideChip,
              tone === "danger" && styles.dangerChip,
            ]}
          >
            <Text style={[styles.chipLabel, tone && { color: toneColor(colors, tone) }]}>
              {control.label}
            </Text>
          </Tappable>
        ))}
      </ChipRow>
    </View>
  );
}
