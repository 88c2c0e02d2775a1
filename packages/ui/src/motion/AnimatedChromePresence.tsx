import { type ReactNode, useState } from "react";
import { type StyleProp, StyleSheet, type ViewStyle } from "react-native";
import Animated, { useAnimatedStyle } from "react-native-reanimated";
import { CHROME_MOTION } from "./timings";
import { type Presence, usePresence } from "./usePresence";

interface AnimatedChromePresenceProps {
  visible: boolean;
  reducedMotion?: boolean;
  /** Where it enters from and leaves to: negative for chrome at the top. */
  offsetY?: number;
  animateInitial?: boolean;
  /** Once shown it stays mounted, for chrome that comes and goes often. */
  lasting?: boolean;
  /** "box-none" lets the gaps between its children pass touches on. */
  pointerEvents?: "auto" | "box-none";
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** Floating chrome that fades and slides in and out in place. */
export function AnimatedChromePresence(props: AnimatedChromePresenceProps) {
  const { visible, reducedMotion = false, animateInitial = false, lasting = false } = props;
  const presence = usePresence(CHROME_MOTION, { visible, reducedMotion, animateInitial });
  const [wasShown, setWasShown] = useState(visible);
  if (visible && !wasShown) setWasShown(true);
  return presence.mounted || (lasting && wasShown) ? <Chrome {...props} {...presence} /> : null;
}

function Chrome({
  visible,
  mounted,
  offsetY = 6,
  pointerEvents = "auto",
  style,
  children,
  fade,
  move,
}: AnimatedChromePresenceProps & Presence) {
  const motion = useAnimatedStyle(() => ({
    opacity: fade.get(),
    transform: [{ translateY: (1 - move.get()) * offsetY }],
  }));
  return (
    <Animated.View
      aria-hidden={!visible}
      // Not as a style: in a browser an animated view's styles end up inline, where "box-none" is
      // no value and would leave the earlier "none" in force.
      pointerEvents={visible ? pointerEvents : "none"}
      style={[style, !mounted && own.gone, motion]}
    >
      {children}
    </Animated.View>
  );
}

const own = StyleSheet.create({ gone: { display: "none" } });
