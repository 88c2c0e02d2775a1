import type { Editor } from "./Editor";
import type { EditorSnapshot } from "./snapshot";

/** What a field shows never waits, or the field would lose its caret. */
function canWait(shown: EditorSnapshot, now: EditorSnapshot): boolean {
  if (now.editing && now.editing.text !== shown.editing?.text) return false;
  return now.running && now.sheet === shown.sheet && now.findQuery === shown.findQuery;
}

/**
 * Like `editor.subscribe`, but tells of a task only where it pauses, and at its end. So its request
 * is on the way before anything is drawn, and the steps that follow the reply are drawn as one.
 */
export function subscribePaced(editor: Editor, listener: () => void): () => void {
  let shown = editor.now;
  let timer: ReturnType<typeof setTimeout> | undefined;
  function stopWaiting() {
    if (timer) clearTimeout(timer);
    timer = undefined;
  }
  function tell() {
    stopWaiting();
    shown = editor.now;
    listener();
  }
  const unsubscribe = editor.subscribe(() => {
    if (canWait(shown, editor.now)) timer ??= setTimeout(tell);
    else tell();
  });
  return () => {
    unsubscribe();
    stopWaiting();
  };
}
