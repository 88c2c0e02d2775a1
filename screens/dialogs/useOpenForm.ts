import { useEffect, useRef } from "react";
import type { FieldDrafts } from "./fieldDrafts";

/** Submits the form also when its sheet is done: its own button is easily forgotten. */
export function useOpenForm(
  drafts: FieldDrafts,
  isFilled: boolean,
  submit: () => Promise<boolean>,
): void {
  const latest = useRef({ isFilled, submit });
  useEffect(() => {
    latest.current = { isFilled, submit };
  });
  useEffect(
    () =>
      drafts.openForm({
        isFilled: () => latest.current.isFilled,
        submit: () => latest.current.submit(),
      }),
    [drafts],
  );
}
