export function isInForeground(): boolean {
  return document.visibilityState === "visible";
}

/** A tab is also hidden just before it closes or reloads, which is the last moment to save. */
export function subscribeForeground(listener: (inForeground: boolean) => void): () => void {
  const report = () => listener(isInForeground());
  document.addEventListener("visibilitychange", report);
  return () => document.removeEventListener("visibilitychange", report);
}
