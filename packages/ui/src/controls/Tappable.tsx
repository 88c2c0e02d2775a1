import { Pressable } from "@velmora/platform/Pressable";
import type { ReactNode } from "react";
import type { PressableProps, StyleProp, ViewStyle } from "react-native";
import type { PresentationFrame } from "../theme/frame";
import { reportPress, useDoubleTapGuard } from "./doubleTapGuard";

/** What every pressable control takes. */
export interface ControlProps {
  frame: PresentationFrame;
  onPress?: () => void;
  disabled?: boolean;
  /** Takes no presses while an operation runs. It is not dimmed, which would only flash. */
  waiting?: boolean;
  /** Removes something, so the second tap of a double tap must not reach it. */
  destructive?: boolean;
  testID?: string;
  style?: StyleProp<ViewStyle>;
}

interface TappableProps
  extends ControlProps,
    Omit<PressableProps, keyof ControlProps | "onLongPress" | "hitSlop" | "children"> {
  /** What accessibility services call it. */
  label?: string;
  /** Filled with the brand colour, which has its own pressed fill. */
  filled?: boolean;
  hitSlop?: number;
  onLongPress?: () => void;
  children?: ReactNode;
}

/** The base of every control: a button with the shared pressed and disabled looks. */
export function Tappable({
  frame: { styles },
  label,
  filled = false,
  disabled = false,
  waiting = false,
  destructive,
  onPress,
  onLongPress,
  style,
  ...props
}: TappableProps) {
  const pressedStyle = filled ? styles.primaryPressed : styles.controlPressed;
  const guard = useDoubleTapGuard(destructive);
  // The event is held back, so that a handler with optional parameters can be passed as it is.
  const press = () => {
    reportPress();
    onPress?.();
  };
  return (
    <Pressable
      role="button"
      aria-label={label}
      disabled={disabled || waiting}
      onPress={onPress && press}
      onLongPress={onLongPress && (() => onLongPress())}
      style={({ pressed }) => [style, disabled ? styles.disabled : pressed && pressedStyle, guard]}
      {...props}
    />
  );
}
