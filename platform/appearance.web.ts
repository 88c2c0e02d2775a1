/**
 * Applies both settings as inline styles, on the root element and the body.
 */
export function overrideAppearance(mode: "system" | "light" | "dark"): void {
  document.documentElement.style.colorScheme = mode === "system" ? "" : mode;
}

export function setWindowColor(color: string): void {
  document.body.style.backgroundColor = color;
}
