import type { ViewProps } from "react-native";
import { askHandlers } from "./backButton.web";
import { isTyping } from "./focus.web";

const HIDDEN = "[aria-hidden=true]";

export function dialogProps(name: string | undefined, modal: boolean): ViewProps {
  return { role: "dialog", "aria-modal": modal, "aria-label": name };
}

/** Tab goes round the controls that no overlay covers. */
function wrapTab(event: KeyboardEvent): void {
  if (event.key !== "Tab") return;
  const stops = [...document.querySelectorAll<HTMLElement>("input, textarea, [tabindex]")].filter(
    (stop) =>
      stop.tabIndex >= 0 &&
      !stop.matches(":disabled") &&
      !stop.closest(HIDDEN) &&
      stop.checkVisibility(),
  );
  if (event.shiftKey) stops.reverse();
  const focused = document.activeElement;
  const inside = focused?.closest("[role=dialog]") && !focused.closest(HIDDEN);
  if (inside && focused !== stops.at(-1)) return;
  event.preventDefault();
  stops[0]?.focus();
}

/** Escape closes the dialog on top, unless the screen below has taken the key. */
function closeOnEscape(event: KeyboardEvent): void {
  const { key, defaultPrevented, isComposing, repeat } = event;
  if (key === "Escape" && !defaultPrevented && !isComposing && !repeat) askHandlers();
}

/** To a browser `aria-hidden` is only a label: keys still reach and press the controls under it. */
export function holdFocusInDialog(): () => void {
  const focused = document.activeElement;
  if (focused instanceof HTMLElement && !isTyping() && focused.closest(HIDDEN)) focused.blur();
  const listeners = [wrapTab, closeOnEscape];
  for (const listener of listeners) window.addEventListener("keydown", listener, true);
  return () => {
    for (const listener of listeners) window.removeEventListener("keydown", listener, true);
  };
}
