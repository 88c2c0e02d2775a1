import { useState } from "react";

/** The text of a field that stays editable while what it held is being saved. */
export function useDraft() {
  const [value, onChangeText] = useState("");
  return {
    value,
    field: { value, onChangeText },
    /** Empties the field, unless the user has typed on since this draft was drawn. */
    clearIfUnchanged: () => onChangeText((current) => (current === value ? "" : current)),
  };
}
