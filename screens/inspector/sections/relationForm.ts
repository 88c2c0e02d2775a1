import { useForm } from "@velmora/ui";
import { useOpenForm } from "../../dialogs/useOpenForm";
import type { Inspection } from "./Section";

interface RelationFormValues {
  creating: boolean;
  search: string;
  targetId?: string;
  /** The topic for which the form was filled. */
  sourceId?: string;
  description: string;
  /** The one relation whose label is being edited. */
  relabelling?: { id: string; label: string; initial: string };
}

const EMPTY_RELATION_FORM: RelationFormValues = { creating: false, search: "", description: "" };

/** The relation and the label being typed. They outlast a change of tab and of topic, as a new link does. */
export function useRelationForm({ document, actions, readonly, send, fieldDrafts }: Inspection) {
  const { values, set } = useForm(EMPTY_RELATION_FORM);
  const { creating, sourceId = "", targetId, description, relabelling } = values;
  const exists = (topicId?: string) => document.nodes.some(({ id }) => id === topicId);

  const stopCreating = () => set({ creating: false, targetId: undefined, description: "" });
  const stopRelabelling = () => set({ relabelling: undefined });

  async function connectFrom(topicId: string): Promise<boolean> {
    if (!targetId) return true;
    const label = description.trim() || undefined;
    const connected = await send(actions.createRelation(topicId, targetId, label));
    if (connected) stopCreating();
    return connected;
  }

  async function saveLabel(): Promise<boolean> {
    if (!relabelling) return true;
    const saved = await send(actions.setRelationLabel(relabelling.id, relabelling.label.trim()));
    if (saved) stopRelabelling();
    return saved;
  }

  useOpenForm(fieldDrafts, {
    isFilled:
      !readonly && creating && sourceId !== targetId && exists(sourceId) && exists(targetId),
    submit: () => connectFrom(sourceId),
    clear: stopCreating,
  });
  useOpenForm(fieldDrafts, {
    isFilled:
      !readonly &&
      relabelling?.label.trim() !== relabelling?.initial &&
      (document.relations ?? []).some(({ id }) => id === relabelling?.id),
    submit: saveLabel,
    clear: stopRelabelling,
  });
  return { values, set, connectFrom, saveLabel };
}

export interface RelationsProps extends Inspection {
  form: ReturnType<typeof useRelationForm>;
}
