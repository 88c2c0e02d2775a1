import { useEffect, useEffectEvent } from "react";
import { classifyCloudError } from "../service/errors";

/** A short break is over before its message has been read. */
const READING_MS = 5000;

/** Dismisses a message that only told of a lost sign-in or connection, once the cloud is `reachable` again. */
export function useRegainedAccess(reachable: boolean, message: string, dismiss: () => void): void {
  const told = useEffectEvent(() => message);
  const dismissIfStill = useEffectEvent((old: string) => {
    if (message === old) dismiss();
  });
  useEffect(() => {
    if (!reachable) return;
    const old = told();
    const trouble = classifyCloudError(old);
    if (trouble === "auth") dismissIfStill(old);
    if (trouble !== "network") return;
    // A message that comes later is of something else.
    const reading = setTimeout(() => dismissIfStill(old), READING_MS);
    return () => clearTimeout(reading);
  }, [reachable]);
}
