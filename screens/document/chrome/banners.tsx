/*
 * Holds the notices that hang under the header: an unsaved draft, a relation being drawn, and an
 * error. Each banner reads its condition from now and returns null when it does not apply, so they
 * can all be mounted at once. While shown, each one reports its height, because their texts can
 * wrap or grow. The buttons act through commands or editor.set, and the banner goes away once the
 * state behind it is cleared.
 */
import { CENTERED, DEPTH, FILL_ROW, font, PILL, ROW, Tappable, TextButton } from "@velmora/ui";
import { ScrollView, StyleSheet, Text, View } from "react-native";
import { retrySave } from "../commands/layers";
import { discardRecovery, offeredText, restoreInput } from "../commands/recovery";
import type { EditorProps } from "../editorProps";
import { canRetrySave, errorBannerText } from "../state/status";

/**
 * Restoring writes to the document and is therefore barred when it is read-only, while discarding
 * waits only for busy to end. A long draft scrolls within a height of 96, which keeps the buttons
 * in reach.
 */
export function RecoveryBanner({ editor, now, layout, frame }: EditorProps) {
  if (!now.recovery) return null;
  return (
    <View
      testID="jor-recovery-banner"
      onLayout={(event) => layout.measure("recoveryBanner", event)}
      style={[frame.styles.notice, styles.card]}
    >
      <Text style={frame.styles.rowTitle}>上次编辑尚未提交</Text>
      <ScrollView style={styles.draft}>
        <Text selectable style={frame.styles.secondary}>
          {offeredText(now)}
        </Text>
      </ScrollView>
      <View style={frame.styles.noticeRow}>
        <TextButton
          primary
          frame={frame}
          label="继续编辑"
          testID="jor-restore-draft"
          disabled={now.busy || now.readonly}
          onPress={() => restoreInput(editor)}
        />
        <TextButton
          frame={frame}
          destructive
          label="丢弃草稿"
          testID="jor-discard-draft"
          disabled={now.busy}
          onPress={() => discardRecovery(editor)}
        />
      </View>
    </View>
  );
}

/**
 * Stands for as long as connectingFromId holds a topic. Cancelling sets it to null, which ends the
 * connecting and removes the banner.
 */
export function ConnectBanner({ editor, now, layout, frame }: EditorProps) {
  if (!now.connectingFromId) return null;
  const ink = [styles.connectText, frame.styles.primaryLabel];
  return (
    <View
      testID="jor-connect-banner"
      onLayout={(event) => layout.measure("connectBanner", event)}
      style={[styles.connect, frame.styles.primaryButton]}
    >
      <Text numberOfLines={1} style={ink}>
        点击目标节点建立跨分支关系线
      </Text>
      <Tappable
        filled
        frame={frame}
        label="取消连接关系线"
        testID="jor-connect-cancel"
        onPress={() => editor.set({ connectingFromId: null })}
        style={styles.connectCancel}
      >
        <Text style={[ink, styles.underlined]}>取消</Text>
      </Tappable>
    </View>
  );
}

/**
 * Busy disables it in every case. Otherwise a read-only document disables it unless saveState is
 * "error", and an editable one leaves it enabled.
 */
export function RetrySaveButton({ editor, now, frame }: EditorProps) {
  return (
    <TextButton
      primary
      frame={frame}
      label="重试保存"
      testID="jor-save-retry"
      // A read-only map has nothing to save, but it needs its engine like any other.
      disabled={now.busy || (now.readonly && now.model.saveState !== "error")}
      onPress={() => retrySave(editor)}
    />
  );
}

export function ErrorBanner(props: EditorProps) {
  const { now, layout, frame } = props;
  // The layout asks the same function whether to reserve room, so banner and clearance agree. A
  // failed save that can be retried gets the retry button; any other text gets a dismiss button
  // that empties notice, except when takenAway is set, where the message stays without a button.
  const text = errorBannerText(now);
  if (!text) return null;
  return (
    <View
      testID="jor-error-banner"
      onLayout={(event) => layout.measure("errorBanner", event)}
      style={[frame.styles.notice, frame.styles.noticeRow, styles.card]}
    >
      <Text role="alert" style={[frame.styles.errorText, FILL_ROW]}>
        {text}
      </Text>
      {canRetrySave(now) && <RetrySaveButton {...props} />}
      {!canRetrySave(now) && !now.takenAway && (
        <TextButton
          frame={frame}
          label="知道了"
          testID="jor-notice-dismiss"
          onPress={() => props.editor.set({ notice: "" })}
        />
      )}
    </View>
  );
}

/**
 * Cards fill narrow windows and stop growing at 540, centred.
 */
const styles = StyleSheet.create({
  card: { width: "100%", maxWidth: 540, alignSelf: "center" },
  draft: { maxHeight: 96 },
  connect: {
    ...ROW,
    ...PILL,
    ...DEPTH.island,
    alignSelf: "center",
    maxWidth: "94%",
    paddingLeft: 16,
    paddingRight: 6,
    paddingVertical: 2,
    gap: 6,
  },
  connectText: { ...font(13, 19, "600"), flexShrink: 1 },
  connectCancel: { ...CENTERED, ...PILL, minHeight: 36, minWidth: 48 },
  underlined: { textDecorationLine: "underline" },
});
