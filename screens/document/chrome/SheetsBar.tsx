/*
 * Lists the document's sheets as tabs, followed by a button that opens the sheet manager. On wide
 * windows the bar is placed absolutely by layout.sheetTabs; otherwise it is a row in the top
 * stack. Both forms share the same chips, which are disabled while the editor is busy.
 */
import { Chip, DEPTH, ROW } from "@velmora/ui";
import { ScrollView, StyleSheet, View } from "react-native";
import { perform } from "../commands/operations";
import { afterLeavingSheet } from "../commands/sheet";
import type { EditorProps } from "../editorProps";

export function SheetsBar({ editor, now, handlers, layout, frame }: EditorProps) {
  const { sheets, activeSheetId } = now.document;
  // In the stacked form these become negative margins and equal padding inside: with 12 on the
  // left, the scroller starts 12 further out and its first tab 12 further in. The tabs line up
  // with the other rows but can scroll to the edge.
  const { left, right } = layout.edges;
  const pill = { frame, disabled: now.busy, style: styles.pill };
  // Pressing the active tab does nothing. For another one, the switch is passed as a function, so
  // that afterLeavingSheet decides when it runs.
  const select = (sheetId: string) => {
    const turn = () => perform(editor, (actions) => actions.selectSheet(sheetId));
    if (sheetId !== activeSheetId) void afterLeavingSheet(editor, turn);
  };
  return (
    <ScrollView
      horizontal
      testID="jor-sheets-bar"
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      style={
        layout.wide
          ? { position: "absolute", left, ...layout.sheetTabs }
          : [styles.stacked, { marginLeft: -left, marginRight: -right }]
      }
      contentContainerStyle={[
        styles.row,
        !layout.wide && { paddingLeft: left, paddingRight: right },
      ]}
    >
      <View
        role="tablist"
        onLayout={(event) => layout.measure("sheetsBar", event)}
        style={styles.tabs}
      >
        {sheets.map(({ id, title }) => (
          <Chip
            {...pill}
            key={id}
            role="tab"
            label={title}
            testID={`jor-sheet-pill-${id}`}
            selected={id === activeSheetId}
            onPress={() => select(id)}
          />
        ))}
      </View>
      <Chip
        {...pill}
        icon="sheets"
        label="管理"
        accessibilityLabel="管理图页与布局"
        testID="jor-open-sheets-modal"
        onPress={handlers.header.onOpenSheets}
      />
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  // The row's padding only keeps the scroller from cutting the pills' shadows.
  stacked: { flexGrow: 0, marginVertical: -4 },
  row: { ...ROW, gap: 6, paddingVertical: 4, paddingHorizontal: 2 },
  tabs: { ...ROW, gap: 6 },
  pill: { ...DEPTH.control, maxWidth: 190 },
});
