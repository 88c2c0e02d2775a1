// Browsers have no keyboard events. On a touch screen, a viewport that loses much of its height
// while a text field has the focus has lost it to the keyboard.
import { isTyping } from "./focus.web";
import type { KeyboardFrame } from "./keyboard";

const LEAST_KEYBOARD_HEIGHT = 140;

let uncovered = { width: innerWidth, height: innerHeight };

export function readKeyboard(): KeyboardFrame | null {
  const screenY = visualViewport ? visualViewport.height * visualViewport.scale : innerHeight;
  const height = uncovered.height - screenY;
  const mayBeCovered = navigator.maxTouchPoints > 0 && isTyping() && innerWidth === uncovered.width;
  if (mayBeCovered && height >= LEAST_KEYBOARD_HEIGHT) return { screenY, height };
  if (!mayBeCovered || height < 0) uncovered = { width: innerWidth, height: innerHeight };
  return null;
}

export function watchKeyboard(onChange: (frame: KeyboardFrame | null) => void): () => void {
  let shown = readKeyboard() !== null;
  const report = () => {
    const frame = readKeyboard();
    if (frame || shown) onChange(frame);
    shown = frame !== null;
  };
  visualViewport?.addEventListener("resize", report);
  return () => visualViewport?.removeEventListener("resize", report);
}
