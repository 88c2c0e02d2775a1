import type { PresentationFrame } from "@velmora/ui";
import type { ChromeLayout } from "./chrome/layout";
import type { EditorHandlers } from "./handlers";
import type { Editor } from "./state/Editor";
import type { EditorSnapshot } from "./state/snapshot";

/** What every piece of the screen is drawn from. */
export interface EditorProps {
  editor: Editor;
  now: EditorSnapshot;
  handlers: EditorHandlers;
  layout: ChromeLayout;
  /** For the chrome it suits the canvas; for sheets and dialogs it is the application's. */
  frame: PresentationFrame;
}
