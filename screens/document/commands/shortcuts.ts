/*
 * Turns key presses into editor commands by way of one table. Its entries pair chords with a
 * command and, where needed, a condition; the table is flattened once into a map by chord, and
 * chordOf spells a press the same way for the lookup. isShortcut asks only whether the chord is
 * known, while runShortcut also looks at the selection and the condition before it runs the
 * command.
 */
import type { DocumentNode } from "@velmora/format";
import type { KeyPress } from "@velmora/platform/hardwareKeys";
import type { Editor } from "../state/Editor";
import type { EditorSnapshot } from "../state/snapshot";
import { fit, toggleView, zoomIn, zoomOut } from "./camera";
import { openFind } from "./find";
import { toggleInspector } from "./properties";
import { openStagePresenter } from "./stage";
import * as topics from "./topics";

interface Shortcut {
  /**
   * "mod" is Ctrl or Meta. Android reports no name for Delete and F2, so both have a second key, and
   * it does not report Ctrl with + or −.
   */
  keys: string[];
  /**
   * Without a condition a selected topic is enough. Such a command has to refuse by itself where
   * it does not apply, as deleteSelected does for the root.
   */
  when?: (now: EditorSnapshot) => boolean;
  run: (editor: Editor, selected: DocumentNode) => unknown;
}

const writable = (now: EditorSnapshot) => !now.readonly;
/** A sheet that covers the map hides what happens to its topics. */
const onMap = (now: EditorSnapshot) => writable(now) && (!now.sheet || now.inspectorDocked);
/**
 * Without a selection this is true as well, which does no harm because runShortcut demands a
 * selected topic first.
 */
const onBranch = (now: EditorSnapshot) => onMap(now) && now.selected?.id !== now.document.rootId;

/**
 * Keys must be written as chordOf builds them: lower case, with the modifiers in the order mod,
 * alt, shift. "shift+mod+z" would never match.
 */
const SHORTCUTS = {
  undo: { keys: ["mod+z"], when: (now) => writable(now) && now.document.canUndo, run: topics.undo },
  redo: {
    keys: ["mod+shift+z", "mod+y"],
    when: (now) => writable(now) && now.document.canRedo,
    run: topics.redo,
  },
  addChild: { keys: ["tab"], run: topics.addChild },
  addSibling: { keys: ["enter"], run: topics.addSibling },
  editNode: { keys: ["f2", " "], run: topics.editNode },
  deleteNode: { keys: ["delete", "backspace"], run: topics.deleteSelected },
  duplicateSubtree: { keys: ["mod+d"], when: onBranch, run: topics.duplicateSubtree },
  copySubtree: { keys: ["mod+c"], run: topics.copySubtree },
  cutSubtree: { keys: ["mod+x"], when: onBranch, run: topics.cutSubtree },
  pasteSubtree: {
    keys: ["mod+v"],
    // The root may take a pasted branch, so this asks for onMap and not for onBranch.
    when: (now) => onMap(now) && now.model.copiedSubtree !== null,
    run: topics.pasteSubtree,
  },
  zoomIn: { keys: ["mod+=", "mod++", "mod+shift++"], run: zoomIn },
  zoomOut: { keys: ["mod+-"], run: zoomOut },
  fit: { keys: ["mod+0"], run: fit },
  find: { keys: ["mod+f"], run: openFind },
  toggleInspector: { keys: ["mod+i"], run: toggleInspector },
  toggleView: { keys: ["mod+e"], run: toggleView },
  stage: { keys: ["mod+p"], run: (editor) => openStagePresenter(editor) },
} satisfies Record<string, Shortcut>;

/**
 * A chord that stood in two entries would go to the later one, without any error.
 */
const SHORTCUT_BY_CHORD = new Map<string, Shortcut>(
  Object.values(SHORTCUTS).flatMap((shortcut) => shortcut.keys.map((key) => [key, shortcut])),
);

/**
 * Ctrl+Shift+Z with the key "Z" becomes "mod+shift+z", and Ctrl with "+" becomes "mod++".
 */
function chordOf({ key, mod, shift, alt }: KeyPress): string {
  return [mod && "mod", alt && "alt", shift && "shift", key.toLowerCase()]
    .filter(Boolean)
    .join("+");
}

export function isShortcut(press: KeyPress): boolean {
  return SHORTCUT_BY_CHORD.has(chordOf(press));
}

/** True when the key is a shortcut, whether or not that applies at this moment. */
export function runShortcut(editor: Editor, press: KeyPress): boolean {
  const { now } = editor;
  const shortcut = SHORTCUT_BY_CHORD.get(chordOf(press));
  if (!shortcut) return false;
  // Even zooming and finding need a selected topic here. The command's promise is not awaited.
  if (now.selected && (shortcut.when?.(now) ?? true)) shortcut.run(editor, now.selected);
  return true;
}
