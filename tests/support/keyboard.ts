/*
 * Types into an editor that has no views, by keeping two text fields in step with its state: one
 * for typing ahead and one for the title being edited. Changes of state schedule a `draw`, which
 * fills, focuses or drops these fields. Keys pass through the editor's shortcut handler and into
 * the focused field, whose callbacks report the text back to the editor. `focused` ties this
 * together, as it decides where text lands and answers the editor's `isTextInputFocused`.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { handleHardwareShortcut } from "@/screens/document/commands/keys";
import { changeTypeAhead, leaveTypeAhead } from "@/screens/document/commands/typeAhead";
import { isForm } from "@/screens/document/state/editorState";
import { isComposedElsewhere } from "@/screens/document/state/status";
import { editSeedMap } from "./editor";

class Field {
  /** The next character replaces the text. */
  selected = false;
  /** Where the word starts that an input method is composing. */
  wordAt: number | undefined;

  constructor(
    public text: string,
    readonly tell: (text: string) => void,
    readonly tellEnd = tell,
    readonly tellComposing: (composing: boolean) => void = () => {},
  ) {}

  /**
   * Replaces everything from the start of the composed word, or else the selection, or else
   * appends. With "a" in the field, "n" goes in at 1, and once `wordAt` is 1, "ni" gives "ani" and
   * 你 gives "a你".
   */
  put(text: string) {
    const start = this.wordAt ?? (this.selected ? 0 : this.text.length);
    this.text = this.text.slice(0, start) + text;
    this.selected = false;
    return start;
  }

  strike(key: string) {
    if (key === "Backspace") this.text = this.selected ? "" : this.text.slice(0, -1);
    else if (key === "Enter") this.put("\n");
    else if (key.length === 1) this.put(key);
    // `put` clears the selection itself, but Backspace has to read it first. Other named keys,
    // such as Tab, leave the field as it was.
    if (key === "Backspace") this.selected = false;
  }

  endWord() {
    if (this.wordAt === undefined) return;
    this.wordAt = undefined;
    this.tellComposing(false);
  }
}

/**
 * The editor with the fields of its views, and a keyboard that types into whichever has the focus.
 * An Android field also gets the keys that the editor has taken.
 */
export async function editWithKeyboard(platform: "android" | "browser") {
  let focused: Field | null = null;
  const screen = await editSeedMap({
    isTextInputFocused: () => focused !== null,
    dismissKeyboard: () => focus(null),
  });
  const { editor, device, view } = screen;

  const ahead = new Field(
    "",
    (text) => changeTypeAhead(editor, { text }),
    (text) => leaveTypeAhead(editor, text),
    (composing) => changeTypeAhead(editor, { composing }),
  );
  let aheadIsShown = false;
  let title: { id: string; field: Field; autoFocus: boolean } | undefined;

  function focus(next: Field | null) {
    const last = focused;
    if (next === last) return;
    // Cleared before the callbacks run, so that a `focus(null)` from within them returns at once
    // and does not report the end twice.
    focused = null;
    last?.endWord();
    last?.tellEnd(last.text);
    focused = next;
  }

  function drawTitle() {
    const { editing } = editor.now;
    if (title && title.id !== editing?.id) {
      // Set directly and not through `focus`, so a field whose topic is no longer edited reports
      // no end.
      if (focused === title.field) focused = null;
      title = undefined;
    }
    if (!editing) return;
    const { id } = editing;
    // The id is compared so that a late write cannot put this topic's text into the edit of
    // another.
    const write = (text: string) =>
      view.setEditing((edit) => (edit?.id === id ? { ...edit, text } : edit));
    title ??= { id, field: new Field("", write), autoFocus: false };
    const { field } = title;
    // During composition the field keeps its own text, because `wordAt` is a position in it.
    if (field.wordAt === undefined) field.text = editing.text;
    const autoFocus = !isComposedElsewhere(editor.now);
    // Takes the focus only when `autoFocus` turns true. Otherwise the next draw would take it back
    // after a blur.
    if (autoFocus && !title.autoFocus) {
      field.selected = editing.untouched ?? false;
      focus(field);
    }
    title.autoFocus = autoFocus;
  }

  function draw() {
    drawTitle();
    const { typing, sheet, typeAhead } = editor.now;
    const isShown = typing || isForm(sheet) || typeAhead !== null;
    if (isShown && !aheadIsShown) ahead.text = "";
    if (isShown && !aheadIsShown && typeAhead) focus(ahead);
    aheadIsShown = isShown;
    if (!typeAhead && focused === ahead) focus(null);
  }
  let isDue = false;
  editor.subscribe(() => {
    if (isDue) return;
    isDue = true;
    queueMicrotask(() => {
      // Changes in the same turn share one draw. The flag falls before drawing, so that a change
      // made by the draw itself schedules another.
      isDue = false;
      draw();
    });
  });
  editor.refs.typeAheadInput.current = {
    restart() {
      if (!aheadIsShown) return;
      ahead.text = "";
      ahead.wordAt = undefined;
      focus(ahead);
    },
  };
  editor.refs.nodeInput.current = {
    async endEditing() {
      // Held before the blur, since a redraw during the wait may drop or replace `title`.
      const field = title?.field ?? null;
      if (focused === field) focus(null);
      // Android answers a blur later.
      if (platform === "android") await nextTurn();
      return field?.text ?? "";
    },
  };

  function press(key: string) {
    if (key === "Blur") return focus(null);
    const before = focused;
    const textBefore = before?.text;
    // On Android the field changes before the editor sees the key, and reports its text even if
    // the editor takes the key or moves the focus. In a browser the editor comes first, and a key
    // it leaves goes to the field that has the focus by then.
    if (platform === "android") before?.strike(key);
    const typedAnyway = platform === "android";
    const modifiers = { mod: false, shift: false, alt: false };
    const taken = handleHardwareShortcut(editor, { key, ...modifiers, typedAnyway });
    if (platform === "browser" && !taken) focused?.strike(key);
    const typedInto = platform === "android" ? before : taken ? null : focused;
    if (!typedInto || typedInto.text === textBefore) return;
    typedInto.tell(typedInto.text);
    // Android does not say whether a last letter may still become another word.
    if (platform === "android") typedInto.tellComposing(/[a-z]$/.test(typedInto.text));
  }
  function compose(text: string, isWhole: boolean) {
    const field: Field | null = focused;
    if (!field) return;
    const start = field.put(text);
    if (!isWhole && field.wordAt === undefined) {
      field.wordAt = start;
      field.tellComposing(true);
    }
    field.tell(field.text);
    if (isWhole) field.endWord();
  }

  async function untilIdle() {
    // A busy editor sets the count to -1, which the loop raises to 0, so four quiet checks in a
    // row are needed. An editor that stays busy keeps this waiting.
    for (let calm = 0; calm < 4; calm++) {
      if (editor.now.busy || editor.now.heldKeys.length > 0) calm = -1;
      await nextTurn();
    }
  }
  return {
    ...screen,
    untilIdle,
    /**
     * "{Tab}a(ni你)" is Tab, A, and an input method that makes 你 of "ni". "{Blur}" is a touch beside
     * the field. `pause` follows each key.
     */
    async type(keys: string, pause: () => Promise<unknown>) {
      // "(ni你)" gives the letters "ni" and the word 你, so it composes "n", then "ni", then the
      // whole word. A line break matches nothing here and has to be written as {Enter}.
      for (const [key, name, letters, word] of keys.matchAll(/{(\w+)}|\(([a-z]+)(.+?)\)|./g)) {
        if (letters === undefined || word === undefined) press(name ?? key);
        for (let i = 1; i <= (letters?.length ?? 0); i++) {
          compose(letters?.slice(0, i) ?? "", false);
          await pause();
        }
        if (word !== undefined) compose(word, true);
        await pause();
      }
      await untilIdle();
    },
    /** The topics under a topic, with theirs in brackets. */
    outline(parentId = device.document.rootId): string {
      // A topic without children still gets its brackets, so A with the one child B reads
      // "A(B())".
      const children = device.document.nodes.filter((node) => node.parentId === parentId);
      return children.map(({ id, title }) => `${title}(${this.outline(id)})`).join(" ");
    },
  };
}
