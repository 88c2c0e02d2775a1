import { useEffect, useEffectEvent } from "react";
import { classifyCloudError } from "../service/errors";

/** A short break is over before its message has been read. */
const READING_MS = 5000;

/** Dismisses a message that only told of a lost sign-in or connection, once the cloud is `reachable` again. */
export function useRegainedAccess(reachable: boolean, message: string, dismiss: () => void): void {
  const dismissIfAbout = useEffectEvent((trouble: "auth" | "network") => {
    if (classifyCloudError(message) === trouble) dismiss();
  });
  useEffect(() => {
    if (!reachable) return;
    dismissIfAbout("auth");
    const reading = setTimeout(() => dismissIfAbout("network"), READING_MS);
    return () => clearTimeout(reading);
  }, [reachable]);
}
