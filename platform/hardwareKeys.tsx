import type { ComponentRef, ReactNode } from "react";
import { type KeyDownEvent, StyleSheet, View, type ViewProps } from "react-native";

export interface KeyPress {
  /** As the web names it: "a", "Enter", "Escape". */
  key: string;
  /** Ctrl or Meta. */
  mod: boolean;
  shift: boolean;
  alt: boolean;
  /** The key has stayed down since it was last reported. */
  repeat?: boolean;
  /** The field with the focus types it even when a handler has taken it, as on Android. */
  typedAnyway?: boolean;
  /** The focus is, or was last, in a view that has the props of `keyArea`. */
  inKeyArea?: boolean;
}

/** Answers true when it has taken the key. */
export type KeyHandler = (press: KeyPress) => boolean;

const handlers = new Set<KeyHandler>();
let focusHolder: ComponentRef<typeof View> | null = null;

export function subscribeHardwareKeys(handler: KeyHandler): () => void {
  handlers.add(handler);
  return () => {
    handlers.delete(handler);
  };
}

/** Keys go to the focused view. This takes them from a field that has closed, or from a button. */
export function claimHardwareKeys(): void {
  focusHolder?.focus();
}

/** When Android makes the activity anew, the next surface may appear before the last one goes. */
function holdFocus(view: ComponentRef<typeof View>) {
  focusHolder = view;
  return () => {
    if (focusHolder === view) focusHolder = null;
  };
}

let inKeyArea = false;

/** Props for a view beside the map whose controls have a use of their own for the keys. */
export const keyArea: ViewProps = {
  onFocus() {
    inKeyArea = true;
  },
  onTouchStart(event) {
    event.stopPropagation();
  },
};

/**
 * Hears of every focus before the area around it does, and of touches outside the area: a field that is
 * left by a touch need not pass its focus on.
 */
function leaveKeyArea(): void {
  inKeyArea = false;
}

/** Android does not mark a repeat: it reports the same key again, with no release in between. */
let keyStillDown: string | undefined;

function noteRelease(): void {
  keyStillDown = undefined;
}

function deliver({ nativeEvent }: KeyDownEvent): void {
  const { key, code, ctrlKey, metaKey, shiftKey, altKey } = nativeEvent;
  // With Ctrl held Android reports no character, only which letter or digit key it is.
  const name = key === "Unidentified" ? code.replace(/^(Key|Digit)/, "") : key;
  const repeat = name === keyStillDown;
  keyStillDown = name;
  const modifiers = { mod: ctrlKey || metaKey, shift: shiftKey, alt: altKey };
  const press = { key: name, ...modifiers, repeat, typedAnyway: true, inKeyArea };
  [...handlers].some((handler) => handler(press));
}

/** Hears the hardware keys of everything inside it. */
export function KeySurface({ children }: { children: ReactNode }) {
  return (
    <View
      collapsable={false}
      onFocusCapture={leaveKeyArea}
      onTouchStart={leaveKeyArea}
      onKeyDownCapture={deliver}
      onKeyUpCapture={noteRelease}
      style={styles.fill}
    >
      <View ref={holdFocus} focusable importantForAccessibility="no" style={styles.holder} />
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  holder: { position: "absolute", width: 1, height: 1 },
});
