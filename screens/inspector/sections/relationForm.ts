/*
 * Keeps the state of two relation forms: one creates a relation from the inspected topic to a
 * target, the other edits the label of an existing relation. The first runs on useTopicForm, so
 * each topic has its own values. The second has at most one field open and mirrors its text into
 * fieldDrafts. Both are registered with useOpenForm, the first by way of useTopicForm.
 */
import type { DocumentRelation } from "@velmora/format";
import { useForm } from "@velmora/ui";
import { useOpenForm } from "../../dialogs/useOpenForm";
import type { Inspection } from "./Section";
import { useTopicForm } from "./useTopicForm";

const EMPTY_RELATION = {
  creating: false,
  search: "",
  targetId: undefined as string | undefined,
  description: "",
};

interface Relabelling {
  id: string;
  label: string;
  initial: string;
}

/** The relation being made. */
export function useNewRelation(inspection: Inspection) {
  const { document, actions, send } = inspection;
  const exists = (topicId?: string) => document.nodes.some(({ id }) => id === topicId);
  return useTopicForm(inspection, {
    empty: EMPTY_RELATION,
    // Both ends are looked up in the current document, so a form whose topic or target has since
    // been removed no longer counts as filled.
    isFilled: ({ creating, targetId }, topicId) => creating && exists(topicId) && exists(targetId),
    async submit({ targetId, description }, topicId) {
      const label = description.trim() || undefined;
      // Without a target nothing is sent and the result is true, which makes useTopicForm drop the
      // form.
      return !targetId || send(actions.createRelation(topicId, targetId, label));
    },
  });
}

/** The label being typed for a relation, which shows under both of its ends. */
export function useRelationLabel({ document, actions, readonly, send, fieldDrafts }: Inspection) {
  const { values, set } = useForm<{ relabelling?: Relabelling }>({});
  const { relabelling } = values;
  const show = (next?: Relabelling) => {
    // Removes the draft of the field being left, also when another relation's field takes its
    // place.
    if (relabelling) fieldDrafts.type({ kind: "relation", id: relabelling.id }, undefined);
    set({ relabelling: next });
  };
  const stop = () => show();

  async function save(): Promise<boolean> {
    if (!relabelling) return true;
    const saved = await send(actions.setRelationLabel(relabelling.id, relabelling.label.trim()));
    // After a failed save the field stays open with its text and draft.
    if (saved) stop();
    return saved;
  }

  // With no field open, both sides of the comparison are undefined and nothing is filled. Typing
  // "a " over "a" is no change either, since the label is trimmed first.
  useOpenForm(fieldDrafts, {
    isFilled:
      !readonly &&
      relabelling?.label.trim() !== relabelling?.initial &&
      (document.relations ?? []).some(({ id }) => id === relabelling?.id),
    holds: ({ kind, id }) => !readonly && kind === "relation" && id === relabelling?.id,
    submit: save,
    clear: stop,
  });
  return {
    relabelling,
    /** Opens the field of one relation, or closes it. */
    toggle: ({ id, label = "" }: DocumentRelation) =>
      show(relabelling?.id === id ? undefined : { id, label, initial: label }),
    type(label: string) {
      if (!relabelling) return;
      const { id, initial } = relabelling;
      set({ relabelling: { id, label, initial } });
      fieldDrafts.type({ kind: "relation", id }, label, initial);
    },
    save,
  };
}

export interface RelationsProps extends Inspection {
  newRelation: ReturnType<typeof useNewRelation>;
  relationLabel: ReturnType<typeof useRelationLabel>;
}
