import { Pressable as BasePressable, type PressableProps, View } from "react-native";
import { isTyping } from "./focus.web";

// As on Android, pressing a control leaves the focus in the text field.
const keepTyping = {
  onMouseDown(event: MouseEvent) {
    const onField = event.target instanceof Element && event.target.matches("input, textarea");
    if (isTyping() && !onField) event.preventDefault();
  },
};

/** react-native-web has no `hitSlop`: an invisible child reaches past the control's edges. */
export function Pressable({ hitSlop, children, ...props }: PressableProps) {
  const slop = typeof hitSlop === "number" && (
    <View style={{ position: "absolute", inset: -hitSlop, zIndex: -1 }} />
  );
  return (
    <BasePressable {...props} {...keepTyping}>
      {(state) => (
        <>
          {slop}
          {typeof children === "function" ? children(state) : children}
        </>
      )}
    </BasePressable>
  );
}
