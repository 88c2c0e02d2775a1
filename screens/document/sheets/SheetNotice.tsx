/*
 * Shows one line of warning text inside a sheet, with a retry button beside it while something is
 * unsaved, or nothing at all.
 */
import { AlertLine, FILL_ROW, ROW } from "@velmora/ui";
import { StyleSheet, View } from "react-native";
import { RetrySaveButton } from "../chrome/banners";
import type { EditorProps } from "../editorProps";

/** What an open sheet shows under its header in the error banner's place. */
export function SheetNotice({ leaving, ...props }: EditorProps & { leaving: boolean }) {
  const { now, frame } = props;
  const { notice, model, cellError } = now;
  // A leaving sheet no longer reports save errors, but a `notice` still shows.
  const isUnsaved = !leaving && (model.saveState === "error" || cellError !== undefined);
  // The notice wins over the save error, yet the retry button stays beside it.
  const text = notice || (isUnsaved && (model.saveError || cellError));
  if (!text) return null;
  return (
    <View style={styles.notice}>
      <View style={FILL_ROW}>
        <AlertLine frame={frame} text={text} testID="jor-sheet-notice" />
      </View>
      {isUnsaved && <RetrySaveButton {...props} />}
    </View>
  );
}

const styles = StyleSheet.create({
  notice: { ...ROW, gap: 8, marginHorizontal: 16, marginVertical: 4 },
});
