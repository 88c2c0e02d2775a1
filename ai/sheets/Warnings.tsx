/*
 * Shows each distinct warning once, in first-seen order; the text doubles as React key.
 */
import { Description, type PresentationFrame } from "@velmora/ui";

export function Warnings({ frame, texts }: { frame: PresentationFrame; texts: readonly string[] }) {
  return [...new Set(texts)].map((text) => (
    <Description key={text} frame={frame} tone="warning">
      · {text}
    </Description>
  ));
}
