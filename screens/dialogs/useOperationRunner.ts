import { type Outcome, reportingFailure } from "@velmora/model";
import { useCallback, useRef, useState } from "react";

/** The busy flag and the error line of a dialog. Every way to run tells whether it worked. */
export function useOperationRunner() {
  const [pendingId, setPendingId] = useState<string | null>(null);
  const [error, setError] = useState("");
  const running = useRef(false);

  /** Shows the failure of a call that is already on its way, whatever else runs. */
  const report = useCallback(async (outcome: Outcome) => {
    const result = await outcome;
    if (!result.ok) setError(result.message || "操作未完成，请重试。");
    return result.ok;
  }, []);

  /**
   * One at a time: a second operation is dropped. Gives the result of a success, and otherwise
   * null. `id` is `pendingId` meanwhile, for lists that mark the row at work.
   */
  const attempt = useCallback(
    async <Fields>(operation: () => Outcome<Fields>, id = "") => {
      if (running.current) return null;
      running.current = true;
      setPendingId(id);
      setError("");
      const outcome = reportingFailure(operation);
      await report(outcome);
      running.current = false;
      setPendingId(null);
      const result = await outcome;
      return result.ok ? result : null;
    },
    [report],
  );

  const runOp = useCallback(
    async (operation: () => Outcome) => (await attempt(operation)) !== null,
    [attempt],
  );

  return { busy: pendingId !== null, pendingId, error, setError, report, attempt, runOp };
}

export type OperationRunner = ReturnType<typeof useOperationRunner>;
