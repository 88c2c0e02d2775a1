import type { Observable } from "@velmora/format";
import type { Editor } from "./Editor";
import type { EditorSnapshot } from "./snapshot";
import { isComposedElsewhere, mayNeedKeys } from "./status";

const UNNOTICED_MS = 50;

/** What a field shows never waits, or the field would lose its caret. */
function canWait(shown: EditorSnapshot, now: EditorSnapshot): boolean {
  if (now.editing && now.editing.text !== shown.editing?.text) return false;
  return now.running && now.sheet === shown.sheet && now.findQuery === shown.findQuery;
}

/** These change with every key that is typed ahead, and no view is drawn from them. */
const UNSEEN: readonly string[] = ["typeAhead", "strandedTexts"] satisfies (keyof EditorSnapshot)[];

function looksTheSame(shown: EditorSnapshot, now: EditorSnapshot): boolean {
  const keys = Object.keys(now) as (keyof EditorSnapshot)[];
  const isDrawnAlike = (key: keyof EditorSnapshot) =>
    UNSEEN.includes(key) || Object.is(now[key], shown[key]);
  const derived = [mayNeedKeys, isComposedElsewhere];
  return keys.every(isDrawnAlike) && derived.every((ask) => ask(now) === ask(shown));
}

/**
 * The editor's snapshots as the screen draws them. Most steps are over before anybody could see them
 * wait, so the waiting is drawn only of those that take long, and what follows the reply as one.
 */
export function createPacedSnapshots(
  editor: Editor,
): Pick<Observable<EditorSnapshot>, "get" | "subscribe"> {
  let shown = editor.now;
  return {
    get: () => shown,
    subscribe(listener) {
      shown = editor.now;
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
        const { now } = editor;
        if (looksTheSame(shown, now)) return;
        if (canWait(shown, now)) timer ??= setTimeout(tell, UNNOTICED_MS);
        else tell();
      });
      return () => {
        unsubscribe();
        stopWaiting();
      };
    },
  };
}
