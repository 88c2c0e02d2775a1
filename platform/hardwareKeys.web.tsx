import type { ReactNode } from "react";
import type { KeyHandler } from "./hardwareKeys";

export type { KeyHandler, KeyPress } from "./hardwareKeys";

export function subscribeHardwareKeys(handler: KeyHandler): () => void {
  function listener(event: KeyboardEvent) {
    // Escape and Enter belong to the input method while it composes.
    if (event.isComposing) return;
    const { key, ctrlKey, metaKey, shiftKey, altKey, repeat } = event;
    if (!handler({ key, mod: ctrlKey || metaKey, shift: shiftKey, alt: altKey, repeat })) return;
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
