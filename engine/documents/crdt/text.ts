import { LoroDoc, type LoroText } from "loro-crdt";

const DIFF_TIMEOUT_MS = 200;

function rewrite(text: LoroText, value: string): void {
  if (text.length > 0) {
    try {
      text.update(value, { timeoutMs: DIFF_TIMEOUT_MS });
      return;
    } catch {
      // Two long texts with little in common: finding the smallest edit is not worth the wait.
      text.delete(0, text.length);
    }
  }
  text.insert(0, value);
}

/** Writes the value as an edit of what is there, so that edits elsewhere in it merge. Frees the handle. */
export function writeText(text: LoroText, value: string): void {
  rewrite(text, value);
  text.free();
}

/** Applies the edits from `base` to `ours` and from `base` to `theirs` together. */
export function mergeTexts(base: string, ours: string, theirs: string): string {
  if (base === theirs) return ours;
  const left = new LoroDoc();
  left.setPeerId(1);
  writeText(left.getText("text"), base);
  const right = left.fork();
  right.setPeerId(2);
  writeText(left.getText("text"), ours);
  writeText(right.getText("text"), theirs);
  left.import(right.export({ mode: "update" }));
  const merged: string = left.toJSON().text;
  left.free();
  right.free();
  return merged;
}
