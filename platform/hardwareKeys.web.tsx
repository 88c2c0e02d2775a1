import type { ReactNode } from "react";
import type { KeyHandler } from "./hardwareKeys";

export type { KeyHandler, KeyPress } from "./hardwareKeys";

export const keyArea = { dataSet: { keyArea: true } };

/** Where the last press or the focus went. A control can vanish with the focus, and Tab goes on from there. */
let lastArea: Element | null = null;
const noteArea = ({ target }: Event) => {
  lastArea = target instanceof Element ? target.closest("[data-key-area]") : null;
};
addEventListener("pointerdown", noteArea, true);
addEventListener("focusin", noteArea, true);

export function subscribeHardwareKeys(handler: KeyHandler): () => void {
  function listener(event: KeyboardEvent) {
    // Escape and Enter belong to the input method while it composes.
    if (event.isComposing) return;
    const { key, ctrlKey, metaKey, shiftKey, altKey, repeat } = event;
    const modifiers = { mod: ctrlKey || metaKey, shift: shiftKey, alt: altKey };
    if (!handler({ key, ...modifiers, repeat, inKeyArea: lastArea?.isConnected })) return;
    event.preventDefault();
    event.stopPropagation();
  }
  // In the capture phase, since a focused button would take Enter and a text field every key.
  addEventListener("keydown", listener, true);
  return () => removeEventListener("keydown", listener, true);
}

/** The window hears every key, wherever the focus is. */
export function claimHardwareKeys(): void {}

export function KeySurface({ children }: { children: ReactNode }) {
  return children;
}
