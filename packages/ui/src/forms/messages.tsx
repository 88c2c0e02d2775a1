/*
 * Holds an error text and a notice text as separate state and draws them, the error above. Setting
 * one leaves the other, so both can show until `clear` empties them.
 */
import { useCallback, useState } from "react";
import type { PresentationFrame } from "../theme/frame";
import { AlertLine, NoticeLine } from "./feedback";

/** The error line and the notice line of a sheet. */
export function useMessages() {
  const [error, setError] = useState("");
  const [notice, setNotice] = useState("");
  // Keeps one identity across renders, so callbacks that depend on it, as in `useOperationRunner`,
  // are not remade each time.
  const clear = useCallback(() => {
    setError("");
    setNotice("");
  }, []);
  return { error, notice, setError, setNotice, clear };
}

export type Messages = ReturnType<typeof useMessages>;

export function MessageLines(props: {
  frame: PresentationFrame;
  messages: Partial<Pick<Messages, "error" | "notice">>;
}) {
  const { frame, messages } = props;
  return (
    <>
      <AlertLine frame={frame} text={messages.error} />
      <NoticeLine frame={frame} text={messages.notice} />
    </>
  );
}
