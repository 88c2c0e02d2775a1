/*
 * Covers the picture while the projection is paused, once for the presenter and once for the
 * audience. Both panels use the fixed night palette, whatever the theme of the presentation, and
 * share the same icon and text.
 */
import { CENTERED, font, UiIcon } from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import { StageButton } from "../controls/StageButton";
import { NIGHT } from "./nightTheme";

function Paused({ text }: { text: string }) {
  return (
    <>
      <UiIcon name="eye-off" size={28} color={NIGHT.accent} />
      <Text style={styles.text}>{text}</Text>
    </>
  );
}

/**
 * The cover lets a little of what lies beneath show through, and resuming is left to the caller.
 */
export function PresenterBlackout({ onResume }: { onResume(): void }) {
  return (
    <View testID="jor-stage-presenter-blackout" style={[styles.panel, styles.cover]}>
      <Paused text="已向观众黑屏暂停投影" />
      <StageButton
        theme={NIGHT}
        look="primary"
        label="恢复投屏画面"
        testID="jor-stage-presenter-unblackout"
        onPress={onResume}
        style={styles.resume}
      />
    </View>
  );
}

/**
 * Opaque, so that nothing of the slide can be seen.
 */
export function AudienceBlackout() {
  return (
    <View testID="jor-stage-audience-blackout" style={[styles.panel, styles.opaque]}>
      <Paused text="主讲已暂停投影画面" />
    </View>
  );
}

/**
 * The panel is positioned absolutely and fills its parent, so it must be placed inside the area it
 * should hide.
 */
const styles = StyleSheet.create({
  panel: { ...StyleSheet.absoluteFill, ...CENTERED, gap: 14 },
  cover: { backgroundColor: "rgba(21, 26, 24, 0.92)" },
  opaque: { backgroundColor: NIGHT.background },
  text: { ...font(16, 24, "600"), color: NIGHT.ink },
  resume: { minHeight: 46, paddingHorizontal: 22 },
});
