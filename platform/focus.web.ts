export function isTyping(): boolean {
  return document.activeElement?.matches("input, textarea") ?? false;
}

/** Browsers ignore `aria-hidden` around the focused control, and its keys would still press it. */
export function releaseHiddenFocus(): void {
  const focused = document.activeElement;
  if (focused instanceof HTMLElement && !isTyping() && focused.closest("[aria-hidden=true]")) {
    focused.blur();
  }
}
