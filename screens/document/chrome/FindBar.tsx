/*
 * Draws the search bar for the open sheet, with a row of chips below it for hits on other sheets.
 * It keeps no state of its own: typed text goes to findQuery through editor.set, and the matches,
 * the counter and the cross-sheet hits come back in now. The return key and the two arrows share
 * stepFindMatch, with 1 for forward and -1 for back. The size of the whole column, chips included,
 * is reported as findBar and becomes room at the top of the view.
 */
import { TextField } from "@velmora/platform/TextField";
import {
  Chip,
  ChipRow,
  caretLook,
  FILL_ROW,
  font,
  IconButton,
  perPalette,
  surfaces,
  touches,
  UiIcon,
} from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import { closeFind, findCounter, openCrossSheetHit, stepFindMatch } from "../commands/find";
import type { EditorProps } from "../editorProps";

/**
 * The wide style caps the column at 400 on the end side, and maxWidth keeps it inside a parent
 * that is narrower than that.
 */
const stylesOf = perPalette((colors) =>
  StyleSheet.create({
    column: { gap: 6 },
    wide: { alignSelf: "flex-end", width: 400, maxWidth: "100%" },
    bar: { ...surfaces(colors).island, minHeight: 44, paddingLeft: 14, paddingRight: 4, gap: 2 },
    input: {
      ...FILL_ROW,
      ...font(14, 20),
      color: colors.textPrimary,
      paddingHorizontal: 6,
      paddingVertical: 8,
    },
    hit: { maxWidth: 240 },
  }),
);

/**
 * Submitting does not blur the field, so the return key can be pressed again for the next match.
 * The chips' keys join sheet and node id, so that equal node ids on two sheets could not clash.
 */
export function FindBar({ editor, now, layout, frame }: EditorProps) {
  const { colors } = frame;
  const styles = stylesOf(colors);
  const button = { frame, compact: true, size: 18 };
  // With no matches the arrows are disabled, while the close button takes the plain props and
  // still works.
  const stepper = { ...button, disabled: now.findMatches.length === 0 };
  return (
    <View
      onLayout={(event) => layout.measure("findBar", event)}
      style={[styles.column, layout.wide && styles.wide, touches["box-none"]]}
    >
      <View testID="jor-find-bar" style={styles.bar}>
        <UiIcon name="search" size={17} color={colors.textSecondary} />
        <TextField
          // A bar that reopens while it slides out takes the focus again.
          key={String(layout.shown.findBar)}
          autoFocus={layout.shown.findBar}
          testID="jor-doc-find-input"
          aria-label="页内查找"
          placeholder="在当前图页查找节点或备注…"
          placeholderTextColor={colors.textSecondary}
          {...caretLook(colors.brand)}
          returnKeyType="search"
          blurOnSubmit={false}
          value={now.findQuery}
          onChangeText={(findQuery) => editor.set({ findQuery })}
          onSubmitEditing={() => stepFindMatch(editor, 1)}
          style={styles.input}
        />
        <Text testID="jor-doc-find-count" aria-live="polite" style={frame.styles.caption}>
          {findCounter(now)}
        </Text>
        <IconButton
          {...stepper}
          name="move-up"
          label="上一个匹配"
          testID="jor-doc-find-previous"
          onPress={() => stepFindMatch(editor, -1)}
        />
        <IconButton
          {...stepper}
          name="move-down"
          label="下一个匹配"
          testID="jor-doc-find-next"
          onPress={() => stepFindMatch(editor, 1)}
        />
        <IconButton
          {...button}
          name="close"
          label="关闭页内查找"
          testID="jor-doc-find-close"
          onPress={() => closeFind(editor)}
        />
      </View>
      {now.crossSheetHits.length > 0 && (
        <ChipRow scroll>
          {now.crossSheetHits.map((hit) => (
            <Chip
              key={`${hit.sheetId}/${hit.nodeId}`}
              frame={frame}
              label={`[${hit.sheetTitle}] ${hit.nodeTitle}`}
              testID={`jor-find-hit-${hit.nodeId}`}
              onPress={() => openCrossSheetHit(editor, hit)}
              style={styles.hit}
            />
          ))}
        </ChipRow>
      )}
    </View>
  );
}
