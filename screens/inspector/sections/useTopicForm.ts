import { withoutKey } from "@velmora/format";
import { useState } from "react";
import { useOpenForm } from "../../dialogs/useOpenForm";
import type { Inspection } from "./Section";

interface TopicFormRules<Values> {
  empty: Values;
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
  { empty, isFilled, submit }: TopicFormRules<Values>,
) {
  const [forms, setForms] = useState<Readonly<Record<string, Values>>>({});
  const values = forms[node.id] ?? empty;
  const set = (patch: Partial<Values>) =>
    setForms((held) => ({ ...held, [node.id]: { ...(held[node.id] ?? empty), ...patch } }));

  async function send(topicId: string): Promise<boolean> {
    const submitted = await submit(forms[topicId] ?? empty, topicId);
    if (submitted) setForms((held) => withoutKey(held, topicId));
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
    clear: () => setForms({}),
  });
  return { values, set, send: () => send(node.id) };
}
