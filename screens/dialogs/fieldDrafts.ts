import { createObservable } from "@velmora/format";
import type { FieldText, getOrCreateFieldsCell } from "@velmora/storage";

export type FieldTarget = Pick<FieldText, "kind" | "id">;

/** Resolves to false when the text was not stored and has to stay in the field. */
export type SaveText = (text: string, base?: string) => Promise<boolean>;

interface OpenField extends FieldTarget {
  save: SaveText;
}

/** Fields with a button of their own, such as those of a new link. */
export interface OpenForm {
  isFilled: boolean;
  /** Whether the draft of this target stands in the form, and goes with it. */
  holds?: (target: FieldTarget) => boolean;
  /** Resolves to false when the fields had to keep their texts. */
  submit: () => Promise<boolean>;
  clear: () => void;
}

const sameTarget = (a: FieldTarget, b: FieldTarget) => a.kind === b.kind && a.id === b.id;

/**
 * The text typed into a document's fields and not yet stored in it, by what it was typed for. A field
 * without a draft shows the stored text, so it follows undo and collaborators and has nothing to write back.
 */
export function createFieldDrafts(
  journal: ReturnType<typeof getOrCreateFieldsCell>,
  isInspecting: () => boolean,
) {
  const open = new Set<OpenField>();
  const forms = new Set<{ current: OpenForm }>();
  const sending = new Map<FieldText, Promise<boolean>>();
  /** Keystrokes redraw only the fields. The editor hears when a draft may have changed hands. */
  const typed = createObservable(0);
  const handed = createObservable(0);

  const all = () => journal.getSnapshot().value;
  const draftOf = (target: FieldTarget) => all().find((draft) => sameTarget(draft, target));
  const textOf = (target: FieldTarget) => draftOf(target)?.text;
  const announce = (change = handed) => change.set(change.get() + 1);

  function type(target: FieldTarget, text: string | undefined, stored?: string) {
    if (text === textOf(target)) return;
    const others = all().filter((draft) => !sameTarget(draft, target));
    const { kind, id } = target;
    const { base } = draftOf(target) ?? { base: stored };
    journal.write(text === undefined ? others : [...others, { kind, id, text, base }], {
      silent: true,
    });
    announce(typed);
  }

  function discard(target: FieldTarget) {
    type(target, undefined);
    announce();
  }

  function send(draft: FieldText, save: SaveText): Promise<boolean> {
    const outcome = save(draft.text, (draftOf(draft) ?? draft).base).then((saved) => {
      sending.delete(draft);
      if (saved && textOf(draft) === draft.text) type(draft, undefined);
      announce();
      return saved;
    });
    sending.set(draft, outcome);
    return outcome;
  }

  /** Of the save that is under way for this very text. */
  function outcomeOf(draft: FieldText): Promise<boolean> | undefined {
    const [latest, outcome] = [...sending].filter(([one]) => sameTarget(one, draft)).at(-1) ?? [];
    return latest?.text === draft.text ? outcome : undefined;
  }

  /** Sends the draft, unless there is none or it is on its way. */
  async function flush({ kind, id, save }: OpenField): Promise<boolean> {
    const text = textOf({ kind, id });
    if (text === undefined) return true;
    return outcomeOf({ kind, id, text }) ?? send({ kind, id, text }, save);
  }

  return {
    journal,
    subscribeTexts: typed.subscribe,
    subscribeStranded: handed.subscribe,
    textOf,
    type,
    discard,
    /** Keeps a text that no field will show. */
    strand(draft: FieldText) {
      type(draft, draft.text);
      announce();
    },
    send,
    flush,

    /** A field on screen. Returns the function that closes it, which sends its draft. */
    open(field: OpenField): () => void {
      open.add(field);
      announce();
      return () => {
        void flush(field);
        open.delete(field);
        announce();
      };
    },
    openFieldsHoldUnsentText: () =>
      all().some(
        (draft) => !outcomeOf(draft) && [...open].some((field) => sameTarget(field, draft)),
      ),
    flushOpenFields: async () => (await Promise.all([...open].map(flush))).every(Boolean),

    /**
     * A form on screen. Returns the function that closes it, which drops what it holds. While the
     * inspector stays open, as when the device is turned, the form is only drawn anew.
     */
    openForm(form: { current: OpenForm }): () => void {
      forms.add(form);
      return () => {
        const held = isInspecting() ? [] : all().filter((draft) => form.current.holds?.(draft));
        for (const draft of held) type(draft, undefined);
        forms.delete(form);
        announce();
      };
    },
    openFormsAreFilled: () => [...forms].some(({ current }) => current.isFilled),
    async submitOpenForms() {
      const filled = [...forms].filter(({ current }) => current.isFilled);
      const submit = async (form: { current: OpenForm }) => {
        const submitted = await form.current.submit();
        // It is emptied only with the next draw.
        if (submitted) form.current = { ...form.current, isFilled: false };
        return submitted;
      };
      return (await Promise.all(filled.map(submit))).every(Boolean);
    },
    clearOpenForms() {
      for (const { current } of forms) current.clear();
    },

    /** The drafts that no field shows and nobody is saving. */
    stranded: () =>
      all().filter(
        (draft) =>
          ![...open, ...sending.keys()].some((one) => sameTarget(one, draft)) &&
          ![...forms].some(({ current }) => current.holds?.(draft)),
      ),
  };
}

export type FieldDrafts = ReturnType<typeof createFieldDrafts>;
