import { memo, type ReactNode, useEffect, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useShownAfterPaint } from "./afterPaint";

/** Longer than anything takes to leave. Until it has, its fields may still save what they hold. */
const LEAVING_MS = 500;

interface FrozenProps {
  when?: boolean;
  children: ReactNode;
}

const Content = memo(
  ({ children }: FrozenProps) => children,
  (_, { when = false }) => when,
);

/** For what is closed: once it has left, it gets no new properties until it opens again. */
export function Frozen({ when = false, children }: FrozenProps) {
  const [hasLeft, setHasLeft] = useState(when);
  if (hasLeft && !when) setHasLeft(false);
  useEffect(() => {
    if (!when || hasLeft) return;
    const timer = setTimeout(() => setHasLeft(true), LEAVING_MS);
    return () => clearTimeout(timer);
  }, [when, hasLeft]);
  return <Content when={when && hasLeft}>{children}</Content>;
}

/**
 * For what steps aside for a moment at a time. It stays mounted, so that its return costs little, and
 * returns only after the edit that brings it back has been painted.
 */
export function Aside({ when = false, children }: FrozenProps) {
  const present = useShownAfterPaint(!when);
  return (
    <View style={present ? own.present : own.aside}>
      <Content when={!present}>{children}</Content>
    </View>
  );
}

const own = StyleSheet.create({ aside: { display: "none" }, present: { display: "contents" } });
