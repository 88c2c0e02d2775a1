import { useRef } from "react";
import { Pressable as BasePressable, type PressableProps, View } from "react-native";
import { isTyping } from "./focus.web";

// As on Android, pressing a control leaves the focus in the text field.
const keepTyping = {
  onMouseDown(event: MouseEvent) {
    const onField = event.target instanceof Element && event.target.matches("input, textarea");
    if (isTyping() && !onField) event.preventDefault();
  },
};

/** A lifted finger clicks whatever is under it by then, such as the menu that its long press opened. */
function useLongPress({ onLongPress, onTouchStart, onTouchEnd }: PressableProps): PressableProps {
  const held = useRef(false);
  if (!onLongPress) return {};
  return {
    onTouchStart(event) {
      held.current = false;
      onTouchStart?.(event);
    },
    onLongPress(event) {
      held.current = true;
      onLongPress(event);
    },
    onTouchEnd(event) {
      if (held.current && event.cancelable) event.preventDefault();
      onTouchEnd?.(event);
    },
  };
}

/** A browser's button is pressed, not selected, and has no value. */
function buttonState({ role, "aria-selected": selected }: PressableProps) {
  if (!role?.startsWith("button")) return {};
  return { "aria-selected": undefined, "aria-pressed": selected, "aria-valuetext": undefined };
}

/** react-native-web has no `hitSlop`: an invisible child reaches past the control's edges. */
export function Pressable({ hitSlop, children, ...props }: PressableProps) {
  const longPress = useLongPress(props);
  const slop = typeof hitSlop === "number" && (
    <View style={{ position: "absolute", inset: -hitSlop, zIndex: -1 }} />
  );
  return (
    <BasePressable {...props} {...keepTyping} {...longPress} {...buttonState(props)}>
      {(state) => (
        <>
          {slop}
          {typeof children === "function" ? children(state) : children}
        </>
      )}
    </BasePressable>
  );
}
