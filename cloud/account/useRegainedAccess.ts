import { useEffect, useEffectEvent } from "react";
import { classifyCloudError } from "../service/errors";

/** Dismisses a message that only told of a lost sign-in or connection, once the cloud is `reachable` again. */
export function useRegainedAccess(reachable: boolean, message: string, dismiss: () => void): void {
  const dismissIfOver = useEffectEvent(() => {
    if (["auth", "network"].includes(classifyCloudError(message))) dismiss();
  });
  useEffect(() => {
    if (reachable) dismissIfOver();
  }, [reachable]);
}
