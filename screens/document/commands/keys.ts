// Where a hardware key goes. A quick typist is ahead of the editor, which saves every step: keys
// that come too early are held, and then act in their order as if they had come in time.
import type { KeyPress } from "@velmora/platform/hardwareKeys";
import type { Editor, Reaction } from "../state/Editor";
import type { EditorSnapshot } from "../state/snapshot";
import { openDialogsOf } from "../state/status";
import { setEditing } from "./inlineEdit";
import { closeLayerOnEscape } from "./layers";
import { isShortcut, runShortcut } from "./shortcuts";
import { holdKey, isText, isTypedAhead } from "./typeAhead";

/**
 * In the properties, the keys without Ctrl are for their controls. Beside the map, that begins once one
 * of these has the focus, and leaves F2 to the map.
 */
function sheetTakes({ sheet, inspectorDocked }: EditorSnapshot, { key, mod, inKeyArea }: KeyPress) {
  if (sheet?.kind !== "properties") return sheet !== null;
  return !mod && (!inspectorDocked || (inKeyArea && key !== "F2"));
}

/** Whether the key belongs to something over the map, or to a control that is not a topic's. */
function keysAreTaken({ now, host }: Editor, press: KeyPress): boolean {
  const field = !now.typing && (now.findOpen || (!now.typeAhead && host.isTextInputFocused()));
  return Boolean(openDialogsOf(now) > 0 || sheetTakes(now, press) || now.recovery || field);
}

/** By a sheet that is not the editor's: the shell's, or one that a dialog has opened in its turn. */
function isCovered({ now, host, refs }: Editor): boolean {
  const sheets = now.sheet && !now.inspectorDocked ? 1 : 0;
  // The stage is told of Escape, and closes its own sheet first.
  const stageSheets = refs.stage.current?.hasOpenSheet() ? 1 : 0;
  return host.countOverlays() > openDialogsOf(now) + sheets + stageSheets;
}

/** Does to the edited title what its field would have done. */
function typeIntoTitle(editor: Editor, { key }: KeyPress): void {
  const { editing } = editor.now;
  if (!editing) return;
  const kept = editing.untouched ? "" : editing.text;
  const text =
    key === "Backspace" ? [...kept].slice(0, -1).join("") : kept + (key === "Enter" ? "\n" : key);
  setEditing(editor, { ...editing, text, untouched: false });
}

function act(editor: Editor, press: KeyPress): boolean {
  if (press.key === "Escape") return closeLayerOnEscape(editor);
  if (keysAreTaken(editor, press)) return false;
  // Tab would take the focus out of the title, and the rest of the typing with it.
  return editor.now.editing ? press.key === "Tab" : runShortcut(editor, press);
}

function mustWait(editor: Editor, press: KeyPress): boolean {
  const { busy, heldKeys, editing } = editor.now;
  if (keysAreTaken(editor, press)) return false;
  if (busy || heldKeys.length > 0) {
    return isText(press) || isShortcut(press) || press.key === "Escape";
  }
  // The title's field takes a moment to appear and to get the focus.
  return editing !== null && isText(press) && !editor.host.isTextInputFocused();
}

/** True when the key was the editor's, so that the platform should do nothing more with it. */
export function handleHardwareShortcut(editor: Editor, press: KeyPress): boolean {
  if (isCovered(editor) || isTypedAhead(editor, press)) return false;
  if (!mustWait(editor, press)) return act(editor, press);
  // A key that stays down must not go on deleting after it has been let go.
  if (!press.repeat) holdKey(editor, press);
  return true;
}

export const releaseHeldKey: Reaction = {
  on: (now) => [now.heldKeys[0], now.busy],
  run(editor) {
    const { heldKeys, busy, editing } = editor.now;
    const [press] = heldKeys;
    if (!press || busy) return undefined;
    const release = () => editor.set({ heldKeys: editor.now.heldKeys.slice(1) });
    if (editing && isText(press)) {
      release();
      return typeIntoTitle(editor, press);
    }
    // A commit reads the title from its field, so the views are drawn before each command.
    const timer = setTimeout(() => {
      if (!isCovered(editor)) act(editor, press);
      release();
    });
    return () => clearTimeout(timer);
  },
};
