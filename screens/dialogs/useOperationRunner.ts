import type { Outcome } from "@velmora/model";
import { useCallback, useRef, useState } from "react";

/** The busy flag and the error line of a dialog. Both ways to run tell whether it worked. */
export function useOperationRunner() {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState("");
  const running = useRef(false);

  /** Shows the failure of a call that is already on its way, whatever else runs. */
  const report = useCallback(async (outcome: Outcome) => {
    const result = await outcome;
    if (!result.ok) setError(result.message || "操作未完成，请重试。");
    return result.ok;
  }, []);

  /** One at a time: a second operation is dropped. */
  const runOp = useCallback(
    async (operation: () => Outcome) => {
      if (running.current) return false;
      running.current = true;
      setBusy(true);
      setError("");
      try {
        return await report(operation());
      } finally {
        running.current = false;
        setBusy(false);
      }
    },
    [report],
  );

  return { busy, error, setError, report, runOp };
}

export type OperationRunner = ReturnType<typeof useOperationRunner>;
