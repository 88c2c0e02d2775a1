import { withoutKey } from "@velmora/format";
import { useState } from "react";
import type { FieldTarget } from "../../dialogs/fieldDrafts";
import { useOpenForm } from "../../dialogs/useOpenForm";
import type { Inspection } from "./Section";

interface TopicFormRules<Values> {
  empty: Values;
  /** The field whose text is kept from the first keystroke, and under which kind. */
  kept?: { kind: FieldTarget["kind"]; field: keyof Values };
  isFilled: (values: Values, topicId: string) => boolean;
  /** Resolves to false when the form had to keep its texts. */
  submit: (values: Values, topicId: string) => Promise<boolean>;
}

/**
 * A form of the inspector, of which every topic has its own. One that was left without being
 * submitted is there again when its topic is.
 */
export function useTopicForm<Values extends object>(
  { node, readonly, fieldDrafts, onSelectNodeById }: Inspection,
  { empty, kept, isFilled, submit }: TopicFormRules<Values>,
) {
  const [forms, setForms] = useState<Readonly<Record<string, Values>>>(() =>
    Object.fromEntries(
      fieldDrafts.journal
        .getSnapshot()
        .value.filter(({ kind }) => kind === kept?.kind)
        .map(({ id, text }) => [id, { ...empty, ...(kept && { [kept.field]: text }) }]),
    ),
  );
  const values = forms[node.id] ?? empty;

  function keep(topicId: string, text = "") {
    if (kept) fieldDrafts.type({ kind: kept.kind, id: topicId }, text || undefined);
  }

  function set(patch: Partial<Values>) {
    setForms((held) => ({ ...held, [node.id]: { ...(held[node.id] ?? empty), ...patch } }));
    if (kept && kept.field in patch) keep(node.id, String(patch[kept.field]));
  }

  async function send(topicId: string): Promise<boolean> {
    const submitted = await submit(forms[topicId] ?? empty, topicId);
    if (submitted) {
      setForms((held) => withoutKey(held, topicId));
      keep(topicId);
    }
    return submitted;
  }

  const filled = readonly
    ? []
    : Object.entries(forms).filter(([topicId, form]) => isFilled(form, topicId));
  useOpenForm(fieldDrafts, {
    isFilled: filled.length > 0,
    async submit() {
      for (const [topicId] of filled) {
        if (await send(topicId)) continue;
        if (topicId !== node.id) onSelectNodeById(topicId);
        return false;
      }
      return true;
    },
    holds: ({ kind }) => !readonly && kind === kept?.kind,
    clear() {
      setForms({});
      for (const topicId of Object.keys(forms)) keep(topicId);
    },
  });
  return { values, set, send: () => send(node.id) };
}
