/*
 * Plays a scene in a scroller, with swipes across the whole view and tap zones along both sides.
 * Swipes and edge taps end in the same navigate call on the session, while a tap elsewhere on the
 * slide toggles the chrome. Taps first ask the swipe tracker whether the gesture was a swipe, so
 * one movement does not act twice. Scrolling follows the state: back to the top for a new scene,
 * down to the end as steps unfold.
 */
import type { StageThemePalette } from "@velmora/format";
import { Pressable } from "@velmora/platform/Pressable";
import { type ComponentRef, useEffect, useRef } from "react";
import { ScrollView, StyleSheet, Text, View } from "react-native";
import { StageMarkdown } from "../controls/StageMarkdown";
import { stageStyles } from "../controls/themeStyles";
import { useSwipe } from "../player/useSwipe";
import { Slide, SlideBackdrop } from "../scene/Slide";
import { useStageWindow } from "../scene/useStageWindow";
import { SceneOnScreen } from "./SceneOnScreen";
import type { ScreenPart } from "./screenProps";

/**
 * The type doubles as the navigation command and the list key. The constant assertion keeps it a
 * literal, as a plain string would not fit the command.
 */
const EDGES = [
  {
    type: "back",
    testID: "jor-stage-tap-prev",
    label: "轻点左侧翻回上一步或上一幕",
    side: { left: 0 },
  },
  {
    type: "forward",
    testID: "jor-stage-tap-next",
    label: "轻点右侧推进下一步或下一幕",
    side: { right: 0 },
  },
] as const;

export function PlayView(part: ScreenPart) {
  const { session, state, theme, scene } = part;
  const { compactLandscape } = useStageWindow();
  const scroller = useRef<ComponentRef<typeof ScrollView>>(null);
  const swipe = useSwipe((type) => session.navigate({ type }));
  // Returns a handler that asks about the swipe when the press arrives, not when the view renders.
  const tap = (act: () => unknown) => () => {
    if (!swipe.wasSwipe()) act();
  };
  const toggleChrome = tap(session.toggleChrome);

  const sceneId = scene?.id;
  // Depends on the id alone, so a new step or a changed scene object with the same id leaves the
  // scroll position as it is.
  useEffect(() => {
    if (sceneId) scroller.current?.scrollTo({ y: 0, animated: false });
  }, [sceneId]);
  // Runs when the content changes size, which is when a revealed block has taken its room. Step 0
  // is left out so that a fresh scene stays at its top. With the notes open nothing scrolls, since
  // they are the slide's footer and the end would no longer be the newest block.
  function followReveal() {
    if (state.position.step > 0 && !state.showNotes)
      scroller.current?.scrollToEnd({ animated: !part.owner.reducedMotion });
  }

  // The blocks get the same handler as the Pressable around them, so a tap on text toggles the
  // chrome just like a tap beside it.
  const shown = <SceneOnScreen {...part} onPressBlockText={toggleChrome} />;
  return (
    <View {...swipe.handlers} style={styles.view}>
      <SlideBackdrop theme={theme} />
      <ScrollView
        ref={scroller}
        keyboardShouldPersistTaps="handled"
        onContentSizeChange={followReveal}
        contentContainerStyle={styles.content}
      >
        <Pressable
          accessible={false}
          tabIndex={-1}
          onPress={toggleChrome}
          style={[styles.slide, compactLandscape && styles.lowSlide]}
        >
          {scene ? (
            <Slide
              scene={scene}
              footer={
                state.showNotes && <SpeakerNotes theme={theme} notes={scene.speakerNotes.trim()} />
              }
            >
              {shown}
            </Slide>
          ) : (
            <View style={styles.column}>{shown}</View>
          )}
        </Pressable>
      </ScrollView>
      {state.script.mainScenes.length > 0 &&
        EDGES.map(({ type, testID, label, side }) => (
          <Pressable
            key={type}
            role="button"
            aria-label={label}
            testID={testID}
            onPress={tap(() => session.navigate({ type }))}
            style={[styles.edge, side]}
          />
        ))}
    </View>
  );
}

/**
 * The notes arrive already trimmed, so notes of nothing but spaces show the hint as well.
 */
function SpeakerNotes({ theme, notes }: { theme: StageThemePalette; notes: string }) {
  const { inset, label, accent, hint } = stageStyles(theme);
  return (
    <View testID="jor-stage-play-notes-box" style={[inset, styles.notes]}>
      <Text style={[label, accent]}>讲者私密备注（观众界面不公开）</Text>
      {notes ? (
        <StageMarkdown theme={theme} text={notes} compact />
      ) : (
        <Text style={hint}>这一幕尚未填写讲者备注，可切换至「编排」模式补充提词。</Text>
      )}
    </View>
  );
}

/**
 * The edge zones cover 14% of the width on either side and 58% of the height, from 20% below the
 * top to 22% above the bottom. They are drawn after the scroller and so lie over it, leaving the
 * middle 72% for chrome taps.
 */
const styles = StyleSheet.create({
  view: { flex: 1, userSelect: "none" },
  content: { flexGrow: 1 },
  slide: { flexGrow: 1, paddingTop: 16, paddingBottom: 92, cursor: "auto" },
  lowSlide: { paddingTop: 10, paddingBottom: 72 },
  column: { width: "100%", maxWidth: 752, alignSelf: "center", paddingHorizontal: 16 },
  notes: { marginTop: 24, gap: 6 },
  edge: { position: "absolute", top: "20%", bottom: "22%", width: "14%" },
});
