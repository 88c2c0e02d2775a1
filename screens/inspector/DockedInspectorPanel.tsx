/*
 * Shows its children in a panel that fades and slides while it comes and goes. The outer component
 * works out whether the panel is mounted at all, and the inner one turns the two animated values,
 * fade and move, into opacity and position.
 */
import { keyArea } from "@velmora/platform/hardwareKeys";
import { DesignTokens } from "@velmora/tokens";
import {
  PANEL_MOTION,
  type Presence,
  type PresentationFrame,
  touches,
  usePresence,
  useReducedMotionPreference,
} from "@velmora/ui";
import type { ReactNode } from "react";
import { type StyleProp, StyleSheet, type ViewStyle } from "react-native";
import Animated, { useAnimatedStyle } from "react-native-reanimated";

interface DockedInspectorPanelProps {
  visible: boolean;
  frame: PresentationFrame;
  panelWidth: number;
  reducedMotion?: boolean;
  /** Its place on the screen. */
  style?: StyleProp<ViewStyle>;
  testID?: string;
  children: ReactNode;
}

/** Holds the inspector beside the map on wide windows. It slides in from the right edge. */
export function DockedInspectorPanel(props: DockedInspectorPanelProps) {
  // The hook stands first because || skips its right side. In the other order a true prop would
  // skip the hook, and React needs the same hooks in every render.
  const reducedMotion = useReducedMotionPreference() || Boolean(props.reducedMotion);
  const presence = usePresence(PANEL_MOTION, { visible: props.visible, reducedMotion });
  return presence.mounted ? <Panel {...props} {...presence} /> : null;
}

function Panel({
  visible,
  frame,
  panelWidth,
  style,
  testID = "jor-docked-inspector",
  children,
  fade,
  move,
}: DockedInspectorPanelProps & Presence) {
  // The extra 24 takes the panel clear of its own width. With a width of 360 it is shifted by 384
  // at move 0, by 192 at 0.5 and by 0 at 1.
  const hiddenOffset = panelWidth + 24;
  const motion = useAnimatedStyle(() => ({
    opacity: fade.get(),
    transform: [{ translateX: (1 - move.get()) * hiddenOffset }],
  }));
  return (
    <Animated.View
      {...keyArea}
      testID={testID}
      aria-hidden={!visible}
      style={[
        frame.styles.dockedInspector,
        styles.panel,
        style,
        visible ? touches.auto : touches.none,
        motion,
      ]}
    >
      {children}
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  panel: { borderRadius: DesignTokens.radius.panel, borderWidth: 1, overflow: "hidden" },
});
