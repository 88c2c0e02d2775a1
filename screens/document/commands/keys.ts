// Where a hardware key goes. A quick typist is ahead of the editor, which saves every step: keys
// that come too early are held, and then act in their order as if they had come in time.
import type { KeyPress } from "@velmora/platform/hardwareKeys";
import type { Editor, Reaction } from "../state/Editor";
import { canHaveSibling, openDialogsOf } from "../state/status";
import { beginTypeAhead, splitTypeAhead } from "./handOver";
import { setEditing } from "./inlineEdit";
import { closeLayerOnEscape } from "./layers";
import { isShortcut, runShortcut } from "./shortcuts";

/** Whether the keys belong to something over the map, or to a field that is not a topic's. */
function keysAreTaken({ now, host }: Editor): boolean {
  const sheet = now.sheet && now.sheet.kind !== "properties";
  const field = !now.typing && (now.findOpen || (!now.typeAhead && host.isTextInputFocused()));
  return Boolean(openDialogsOf(now) > 0 || sheet || now.recovery || field);
}

/** By a sheet that is not the editor's: the shell's, or one that a dialog has opened in its turn. */
function isCovered({ now, host, refs }: Editor): boolean {
  const sheets = now.sheet && !now.inspectorDocked ? 1 : 0;
  // The stage is told of Escape, and closes its own sheet first.
  const stageSheets = refs.stage.current?.hasOpenSheet() ? 1 : 0;
  return host.countOverlays() > openDialogsOf(now) + sheets + stageSheets;
}

function isText({ key, mod, alt }: KeyPress): boolean {
  return !mod && !alt && ([...key].length === 1 || key === "Enter" || key === "Backspace");
}

/** Does to the edited title what its field would have done. */
function typeIntoTitle(editor: Editor, { key }: KeyPress): void {
  const { editing, titleSelected } = editor.now;
  if (!editing) return;
  const kept = titleSelected ? "" : editing.text;
  const text =
    key === "Backspace" ? [...kept].slice(0, -1).join("") : kept + (key === "Enter" ? "\n" : key);
  editor.set({ titleSelected: false });
  setEditing(editor, { ...editing, text });
}

function act(editor: Editor, press: KeyPress): boolean {
  if (press.key === "Escape") return closeLayerOnEscape(editor);
  if (keysAreTaken(editor)) return false;
  // Tab would take the focus out of the title, and the rest of the typing with it.
  return editor.now.editing ? press.key === "Tab" : runShortcut(editor, press);
}

function opensTitle({ key, mod, shift, alt }: KeyPress): boolean {
  return !mod && !shift && !alt && ["Enter", "Tab", "F2", " "].includes(key);
}

/** Text for a topic that is on its way goes to the field that holds the focus meanwhile. */
function isTypedAhead({ now, host }: Editor, press: KeyPress): boolean {
  const { typeAhead, heldKeys, handingOver } = now;
  if (!typeAhead || typeAhead.deaf || !isText(press) || !host.isTextInputFocused()) return false;
  const last = heldKeys.at(-1);
  return last ? opensTitle(last) : handingOver || typeAhead.lead !== undefined;
}

function hold(editor: Editor, press: KeyPress): void {
  const deaf = isText(press) && !opensTitle(press);
  const { before, rest } = splitTypeAhead(editor.now.typeAhead, { deaf });
  const typed = [...before].map((key) => ({ key, mod: false, shift: false, alt: false }));
  editor.set({ typeAhead: rest, heldKeys: [...editor.now.heldKeys, ...typed, press] });

  // An input method needs a focused field, even while the key that opens the title still waits.
  const { now, host } = editor;
  const node = now.commandNode;
  const waits = opensTitle(press) && now.heldKeys.includes(press);
  if (!waits || !node || now.readonly || now.typeAhead) return;
  const kind = press.key === "Enter" && canHaveSibling(now, node) ? "sibling" : "child";
  if (!host.isTextInputFocused()) beginTypeAhead(editor, { kind, id: node.id });
}

function mustWait(editor: Editor, press: KeyPress): boolean {
  const { busy, heldKeys, editing } = editor.now;
  if (keysAreTaken(editor)) return false;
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
  if (!press.repeat) hold(editor, press);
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

/** What was typed for a topic that could not be added must not act on another as shortcuts. */
export const dropHeldKeysOnFailure: Reaction = {
  on: (now) => [now.notice],
  run(editor) {
    const { notice, heldKeys } = editor.now;
    if (notice && heldKeys.length > 0) editor.set({ heldKeys: [], typeAhead: null });
  },
};
