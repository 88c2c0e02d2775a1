import type { Form } from "@velmora/ui";
import type { Inspection } from "./Section";

interface RelationFormValues {
  creating: boolean;
  search: string;
  targetId?: string;
  /** The topic for which the target was chosen. */
  sourceId?: string;
  description: string;
  /** The one relation whose label is being edited. */
  relabelling?: { id: string; label: string };
}

export const EMPTY_RELATION_FORM: RelationFormValues = {
  creating: false,
  search: "",
  description: "",
};

export interface RelationsProps extends Inspection {
  form: Form<RelationFormValues>;
}
