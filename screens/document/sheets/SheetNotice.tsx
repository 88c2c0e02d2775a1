import { AlertLine } from "@velmora/ui";
import { StyleSheet, View } from "react-native";
import type { EditorProps } from "../editorProps";

/** The editor's notice, which an open sheet shows under its header in the error banner's place. */
export function SheetNotice({ now, frame }: EditorProps) {
  if (!now.notice) return null;
  return (
    <View style={styles.notice}>
      <AlertLine frame={frame} text={now.notice} testID="jor-sheet-notice" />
    </View>
  );
}

const styles = StyleSheet.create({ notice: { marginHorizontal: 16, marginVertical: 4 } });
