/*
 * Lays out the full-screen stage: top bar, optional notice and detour bands, the play or studio
 * view, and the bottom bar. The same bundle of props goes to each of these, and the mode in the
 * state decides which view is mounted. The bands take their height from the view below them,
 * whereas the blackout belongs to the middle area and leaves the bars outside it.
 */
import { padding, UiIcon, useKeyboardInset } from "@velmora/ui";
import { StatusBar, StyleSheet, Text, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { StageButton, StageTap } from "../controls/StageButton";
import { stageStyles } from "../controls/themeStyles";
import { PresenterBlackout } from "../live/Blackout";
import { useStageWindow } from "../scene/useStageWindow";
import { BottomBar } from "./BottomBar";
import { PlayView } from "./PlayView";
import { StudioView } from "./StudioView";
import type { ScreenPart } from "./screenProps";
import { TopBar } from "./TopBar";

export function StageScreen(part: ScreenPart) {
  const { state, theme, owner } = part;
  const { top, left, right } = useSafeAreaInsets();
  const keyboardInset = useKeyboardInset();
  const { compactLandscape } = useStageWindow();
  // The top takes the larger of inset and minimum: 47 stays 47, while 0 becomes 8, or 4 in compact
  // landscape. The bottom inset is left out because BottomBar applies it itself.
  const safe = {
    marginLeft: left,
    marginRight: right,
    paddingTop: Math.max(top, compactLandscape ? 4 : 8),
  };
  // The status bar style is mounted only while the owner is visible, so the app's earlier style
  // returns as soon as closing begins, not after the fade.
  return (
    <View style={[styles.fill, safe]}>
      {owner.visible && (
        <StatusBar barStyle={theme.id === "stage-dark" ? "light-content" : "dark-content"} />
      )}
      <TopBar {...part} />
      {state.notice ? <NoticeBanner {...part} /> : null}
      {state.position.detours.length > 0 && <DetourBar {...part} />}
      {/* Ending above the keyboard lets the scroller keep the focused field in view. */}
      <View style={[styles.fill, { marginBottom: keyboardInset }]}>
        {state.position.mode === "play" ? <PlayView {...part} /> : <StudioView {...part} />}
        {part.cast.liveBlackout && (
          <PresenterBlackout onResume={part.session.live.onToggleBlackout} />
        )}
      </View>
      <BottomBar {...part} />
    </View>
  );
}

/**
 * Closing sets the notice to an empty string, which is falsy, so StageScreen stops rendering the
 * band. Long notices are cut after eight lines.
 */
function NoticeBanner({ state, theme, session }: ScreenPart) {
  const { inset, row, fill, body } = stageStyles(theme);
  return (
    <View testID="jor-stage-notice-banner" style={[inset, row, styles.band]}>
      <Text role="alert" numberOfLines={8} style={[body, fill]}>
        {state.notice}
      </Text>
      <StageTap
        theme={theme}
        accessibilityLabel="关闭提示"
        hitSlop={8}
        onPress={() => session.store.update({ notice: "" })}
        style={padding(4, 4)}
      >
        <UiIcon name="close" size={18} color={theme.muted} />
      </StageTap>
    </View>
  );
}

/**
 * The depth shown is the number of detours entered and not yet left: two nested detours read as
 * level 2. StageScreen renders the band only above zero.
 */
function DetourBar({ state, theme, session }: ScreenPart) {
  const { inset, chosen, row, fill, body, accent } = stageStyles(theme);
  return (
    <View style={[inset, chosen, row, styles.band]}>
      <Text
        style={[body, accent, fill]}
      >{`当前处于补充支线（第 ${state.position.detours.length} 层）`}</Text>
      <StageButton
        theme={theme}
        look="primary"
        label="返回主线"
        testID="jor-stage-exit-detour"
        onPress={() => session.navigate({ type: "exitDetour" })}
      />
    </View>
  );
}

/**
 * The fill style needs its flex on both the outer and the middle view, or the view between the
 * bars would not stretch to the space left over.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  band: { marginHorizontal: 16, marginTop: 8, paddingVertical: 6 },
});
