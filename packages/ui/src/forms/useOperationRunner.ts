import { type Outcome, reportingFailure } from "@velmora/model";
import { useCallback, useRef, useState } from "react";
import { type Messages, useMessages } from "./messages";

/**
 * The busy flag and the error line of a dialog. Every way to run tells whether it worked. Runners
 * that are given the same `shared` messages write to the same lines.
 */
export function useOperationRunner(shared?: Messages) {
  const [pendingId, setPendingId] = useState<string | null>(null);
  const own = useMessages();
  const { error, setError, clear } = shared ?? own;
  const running = useRef(false);

  /** Shows the failure of a call that is already on its way, whatever else runs. */
  const report = useCallback(
    async (outcome: Outcome) => {
      const result = await outcome;
      if (!result.ok) setError(result.message || "操作未完成，请重试。");
      return result.ok;
    },
    [setError],
  );

  /**
   * One at a time: a second operation is dropped. Gives the result of a success, and otherwise
   * null. `id` is `pendingId` meanwhile, for lists that mark the row at work.
   */
  const attempt = useCallback(
    async <Fields>(operation: () => Outcome<Fields>, id = "") => {
      if (running.current) return null;
      running.current = true;
      setPendingId(id);
      clear();
      const outcome = reportingFailure(operation);
      await report(outcome);
      running.current = false;
      setPendingId(null);
      const result = await outcome;
      return result.ok ? result : null;
    },
    [report, clear],
  );

  const runOp = useCallback(
    async (operation: () => Outcome) => (await attempt(operation)) !== null,
    [attempt],
  );

  return { busy: pendingId !== null, pendingId, error, setError, report, attempt, runOp };
}

export type OperationRunner = ReturnType<typeof useOperationRunner>;
