import { addBackHandler } from "@velmora/platform/backButton";
import { useEffect, useEffectEvent } from "react";

/** Takes every press of the back button while enabled. The one enabled last is asked first. */
export function useBackHandler(enabled: boolean, onBack: () => void): void {
  const handle = useEffectEvent(onBack);
  useEffect(() => {
    if (!enabled) return;
    return addBackHandler(() => {
      handle();
      return true;
    });
  }, [enabled]);
}
