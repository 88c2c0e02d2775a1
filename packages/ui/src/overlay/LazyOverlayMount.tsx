import { MOTION_MS } from "@velmora/tokens";
import { type ReactNode, useEffect, useState } from "react";
import { useReducedMotionPreference } from "../system/reducedMotion";

interface LazyOverlayMountProps {
  visible: boolean;
  unmountDelayMs?: number;
  children: () => ReactNode;
}

/** Builds a sheet only once it is wanted, and keeps it just long enough to animate out. */
export function LazyOverlayMount({
  visible,
  unmountDelayMs = MOTION_MS.sheetExit + 80,
  children,
}: LazyOverlayMountProps) {
  const [kept, setKept] = useState(visible);
  const reducedMotion = useReducedMotionPreference();
  useEffect(() => {
    if (visible || reducedMotion || unmountDelayMs <= 0) {
      setKept(visible);
      return;
    }
    const timer = setTimeout(() => setKept(false), unmountDelayMs);
    return () => clearTimeout(timer);
  }, [visible, reducedMotion, unmountDelayMs]);

  return visible || kept ? children() : null;
}
