import { useEffect, useRef } from "react";
import type { FieldDrafts, OpenForm } from "./fieldDrafts";

/** Submits the form also when its sheet is done: its own button is easily forgotten. */
export function useOpenForm(drafts: FieldDrafts, form: OpenForm): void {
  const latest = useRef(form);
  useEffect(() => {
    latest.current = form;
  });
  useEffect(() => drafts.openForm(latest), [drafts]);
}
