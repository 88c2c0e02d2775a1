// From one topic's field to the next, for somebody who does not wait.
//
// Enter, Tab or a button asks for the next topic. The title before it has to be saved first, and the
// topic made, but the typing goes on. So that nothing of it is lost or changes its place, there is a
// queue with two parts:
//
// - `heldKeys` are hardware keys that came too early. They act in their order (see keys.ts).
// - `typeAhead` is a field out of sight. It has the focus, and with it the keyboard and the input
//   method. Its text comes after all held keys; a key that has to be held after it takes it along.
//
// `TypeAhead` names the phases of the way. It ends when the topic's own field takes the focus.
import type { KeyPress } from "@velmora/platform/hardwareKeys";
import type { FieldTarget } from "../../dialogs/fieldDrafts";
import type { Editor, Reaction } from "../state/Editor";
import type { OpenTypeAhead, TypeAhead } from "../state/editorState";
import type { EditorSnapshot } from "../state/snapshot";
import { canHaveSibling } from "../state/status";
import { beginEditing, setEditing } from "./inlineEdit";

export function isText({ key, mod, alt }: KeyPress): boolean {
  return !mod && !alt && ([...key].length === 1 || key === "Enter" || key === "Backspace");
}

function opensTitle({ key, mod, shift, alt }: KeyPress): boolean {
  return !mod && !shift && !alt && ["Enter", "Tab", "F2", " "].includes(key);
}

/** Whether a title will be open once the held keys have acted. A task that runs closes the present one. */
function leadsToTitle({ heldKeys, typeAhead, editing, running }: EditorSnapshot): boolean {
  const last = heldKeys.filter((press) => opensTitle(press) || press.key === "Escape").at(-1);
  if (last) return opensTitle(last);
  return typeAhead?.phase === "coming" || (editing !== null && !running);
}

/** What no title has got yet. */
function textLeft({ text, taken, echo }: TypeAhead): string {
  const left = text.slice(taken);
  return left.startsWith(echo) ? left.slice(echo.length) : left;
}

function echoOf({ key, typedAnyway }: KeyPress): string {
  if (!typedAnyway) return "";
  return key === "Enter" ? "\n" : key === " " ? key : "";
}

function listen(editor: Editor, phase: "waiting" | "coming", target: FieldTarget): void {
  editor.set({ typeAhead: { phase, target, text: "", composing: false, taken: 0, echo: "" } });
  editor.refs.typeAheadInput.current?.restart();
}

/** Whether the key is text for the field out of sight, which then gets it from the platform. */
export function isTypedAhead({ now, host }: Editor, press: KeyPress): boolean {
  const { typeAhead } = now;
  if (!typeAhead || !isText(press) || !host.isTextInputFocused()) return false;
  // Who deletes all that was typed, or more, deletes the old title too. The field cannot tell.
  if (press.key === "Backspace" && !press.repeat && [...textLeft(typeAhead)].length < 2)
    return false;
  return leadsToTitle(now);
}

/** Text that was typed before the key is held too, character by character. */
export function holdKey(editor: Editor, press: KeyPress): void {
  const { typeAhead, heldKeys, commandNode, readonly } = editor.now;
  const opens = opensTitle(press) && !leadsToTitle(editor.now);
  const typed = typeAhead && typeAhead.phase !== "open" ? [...textLeft(typeAhead)] : [];
  const before = typed.map((key) => ({ key, mod: false, shift: false, alt: false }));
  editor.set({
    heldKeys: [...heldKeys, ...before, press],
    typeAhead: typeAhead && {
      ...typeAhead,
      phase: typeAhead.phase === "coming" ? "coming" : "waiting",
      taken: typeAhead.text.length,
      echo: echoOf(press),
      composing: false,
    },
  });

  // An input method needs a focused field, even while the key that opens the title still waits.
  if (typeAhead || !opens || !commandNode || readonly) return;
  const isSibling = press.key === "Enter" && canHaveSibling(editor.now, commandNode);
  listen(editor, "waiting", { kind: isSibling ? "sibling" : "child", id: commandNode.id });
}

/**
 * Runs a task that leads to the editing of a topic, whose id it resolves to. The chrome stays in
 * its editing form meanwhile.
 */
export async function handOverEditing(
  editor: Editor,
  target: FieldTarget,
  task: () => Promise<string | undefined>,
): Promise<void> {
  let nodeId: string | undefined;
  const edit = () => {
    const node = nodeId === undefined ? undefined : editor.now.nodesById.get(nodeId);
    if (node) beginEditing(editor, node);
    const { typeAhead } = editor.now;
    if (nodeId && typeAhead) editor.set({ typeAhead: { ...typeAhead, phase: "waiting" } });
  };
  // Not within the task, because a field that appears while busy cannot take the focus.
  await editor.run(async () => {
    const { typeAhead, heldKeys } = editor.now;
    // Before the old field is told to end: Android hides the keyboard for a blur, not for a move.
    if (typeAhead && heldKeys.length > 0)
      editor.set({ typeAhead: { ...typeAhead, phase: "coming" } });
    else listen(editor, "coming", target);
    try {
      nodeId = await task();
    } finally {
      if (!nodeId) editor.set({ typeAhead: null });
    }
  }, edit);
}

/** Moving the focus would cut a composition in two, so the topic's field waits for its end. */
function passOn(editor: Editor, typeAhead: OpenTypeAhead): void {
  const text = typeAhead.lead + textLeft(typeAhead);
  setEditing(editor, (edit) => edit && { ...edit, text, untouched: false });
}

export function changeTypeAhead(
  editor: Editor,
  change: Partial<Pick<TypeAhead, "text" | "composing">>,
): void {
  const before = editor.now.typeAhead;
  if (!before) return;
  const typeAhead = { ...before, ...change };
  const { text, composing } = typeAhead;
  if (text === before.text && composing === before.composing) return;
  // Android also types the keys that are held for the map, and Backspace reaches into what is taken.
  if (typeAhead.phase !== "open" && !leadsToTitle(editor.now)) typeAhead.taken = text.length;
  else typeAhead.taken = Math.min(typeAhead.taken, text.length);
  editor.set({ typeAhead });
  if (typeAhead.phase === "open") passOn(editor, typeAhead);
  else editor.fieldDrafts.type(typeAhead.target, text);
}

/** The field out of sight has lost the focus, as a rule to the topic's own. Else its text still waits. */
export function leaveTypeAhead(editor: Editor, text: string): void {
  changeTypeAhead(editor, { text, composing: false });
  if (editor.now.typeAhead?.phase === "open") editor.set({ typeAhead: null });
}

/** Once nothing is ahead of it, the text goes into the open title. Without one it is offered. */
export const deliverTypeAhead: Reaction = {
  on: (now) => [now.typeAhead?.phase, now.heldKeys.length, now.editing?.id],
  run(editor) {
    const { typeAhead, heldKeys, editing } = editor.now;
    if (!typeAhead || typeAhead.phase === "coming" || heldKeys.length > 0) return;
    if (editing && typeAhead.phase === "open") return;
    const hasText = textLeft(typeAhead) !== "";
    if (editing || !hasText) editor.fieldDrafts.discard(typeAhead.target);
    if (!editing) return editor.set({ typeAhead: null });

    const lead = editing.untouched ? "" : editing.text;
    const open = { ...typeAhead, phase: "open", lead } as const;
    editor.set({ typeAhead: open });
    if (hasText) passOn(editor, open);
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
