import { useOwnState } from "@velmora/ui";
import { useCallback, useEffect } from "react";

/**
 * The text of a field that stays editable while what it held is being saved. It is emptied when
 * `savedLate` names it, so that it is not offered for sending once more.
 */
export function useDraft(savedLate?: { typed: string }) {
  const [value, change] = useOwnState("");
  const onChangeText = useCallback((text: string) => change(() => text), [change]);
  useEffect(() => {
    if (savedLate) change((current) => (current.trim() === savedLate.typed.trim() ? "" : current));
  }, [savedLate, change]);
  return {
    value,
    field: { value, onChangeText },
    /** Empties the field, unless the user has typed on since this draft was drawn. */
    clearIfUnchanged: () => change((current) => (current === value ? "" : current)),
  };
}
