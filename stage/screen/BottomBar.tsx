/*
 * Shows the floating bar with a back button, a counter that opens the outline, and a forward
 * button. Labels, enabled states and the counter text come from describeProgress, so the bar holds
 * no position of its own. Presses go to the session, whose new state comes back through the props.
 * The bar follows the chrome while playing and gives way to typing in the studio.
 */
import {
  AnimatedChromePresence,
  CENTERED,
  DEPTH,
  PILL,
  ROW,
  useKeyboardVisible,
} from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { StageButton, StageTap } from "../controls/StageButton";
import { outlined, perTheme, stageStyles } from "../controls/themeStyles";
import { describeProgress } from "../player/progress";
import { useStageWindow } from "../scene/useStageWindow";
import type { ScreenPart } from "./screenProps";

export function BottomBar({ owner, session, state, theme }: ScreenPart) {
  // The larger of the inset and a minimum gap is used, not their sum: an inset of 34 gives 34, and
  // an inset of 0 gives 12, or 6 in compact landscape.
  const { bottom } = useSafeAreaInsets();
  const { compactLandscape, isExpanded } = useStageWindow();
  // The hook has to stand left of the operator. On the right it would be skipped whenever an
  // editor has focus, and the order of hooks would change between renders.
  const typing = useKeyboardVisible() || state.editorFocused;
  // While playing, chromeVisible alone decides whether the bar shows; in the studio it hides for
  // as long as typing lasts.
  const playing = state.position.mode === "play";
  const { back, forward, counter, stepLine } = describeProgress(state.position, state.script);
  const { heading, hint, figures } = stageStyles(theme);
  const styles = stylesOf(theme);

  return (
    <AnimatedChromePresence
      visible={playing ? state.chromeVisible : !typing}
      offsetY={16}
      reducedMotion={owner.reducedMotion}
      pointerEvents="box-none"
      style={[
        styles.dock,
        { bottom: Math.max(bottom, compactLandscape ? 6 : 12) },
        !playing && isExpanded && styles.underScene,
      ]}
    >
      <View testID="jor-stage-bottom-bar" style={styles.bar}>
        <StageButton
          theme={theme}
          label={back.label}
          accessibilityLabel={back.label}
          testID="jor-stage-prev"
          disabled={!back.enabled}
          onPress={() => session.navigate({ type: "back" })}
          style={styles.button}
        />
        <StageTap
          theme={theme}
          accessibilityLabel="查看演说提纲"
          onPress={() => session.store.showSheet("outline")}
          style={styles.counter}
        >
          <Text testID="jor-stage-counter" style={[heading, figures]}>
            {counter}
          </Text>
          {stepLine ? <Text style={[hint, figures]}>{stepLine}</Text> : null}
        </StageTap>
        <StageButton
          theme={theme}
          look="primary"
          label={forward.label}
          accessibilityLabel="下一幕"
          testID="jor-stage-next"
          disabled={!forward.enabled}
          onPress={() => session.navigate({ type: "forward" })}
          style={styles.button}
        />
      </View>
    </AnimatedChromePresence>
  );
}

/**
 * The underScene style comes after dock in the style list, so its right edge of 45% replaces the 0
 * there. The bar fills the dock's width up to 420 and is centred beyond that.
 */
const stylesOf = perTheme((theme) =>
  StyleSheet.create({
    dock: { position: "absolute", left: 0, right: 0, alignItems: "center", paddingHorizontal: 16 },
    // Beside the studio's panel, where it covers no control.
    underScene: { right: "45%" },
    bar: {
      ...ROW,
      ...PILL,
      ...DEPTH.island,
      ...outlined(theme.surface, theme.border),
      width: "100%",
      maxWidth: 420,
      padding: 6,
    },
    button: { minWidth: 92 },
    counter: { ...CENTERED, flex: 1, minHeight: 44 },
  }),
);
