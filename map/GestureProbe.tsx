/*
 * Checks the map's viewport once it has been idle for a moment, and prints the outcome in small
 * text over the map. The component owns the timer and the outcome, while runProbe makes up to
 * three attempts and hands results back through the setter. Once a result is there, it is shown as
 * JSON together with the viewport's current diagnostics and pose.
 */
import type { ViewportPose } from "@velmora/geometry";
import type { PaletteColors } from "@velmora/tokens";
import { font } from "@velmora/ui";
import { useEffect, useRef, useState } from "react";
import { StyleSheet, Text } from "react-native";
import type { DocumentViewInputs } from "./documentViewInputs";
import type { NativeMapViewportHandle, ViewportProbeResult } from "./viewport/types";

const START_DELAY_MS = 650;
const RETRY_DELAY_MS = 400;
const ATTEMPTS = 3;

/** The latest result, or a sentence in its place. */
type Outcome = ViewportProbeResult | string;

async function runProbe(
  viewport: NativeMapViewportHandle,
  stopped: () => boolean,
  show: (outcome: Outcome) => void,
): Promise<void> {
  for (let attempt = 1; attempt <= ATTEMPTS && !stopped(); attempt++) {
    try {
      const result = await viewport.probeUIThread();
      // A result that did not pass is shown too, and stays until a later attempt replaces it.
      if (!stopped()) show(result);
      if (result.passed) return;
    } catch (error) {
      // Earlier errors stay silent because another attempt follows.
      if (attempt === ATTEMPTS && !stopped()) show(`UI线程检查失败：${String(error)}`);
    }
    await new Promise<void>((resolve) => setTimeout(resolve, RETRY_DELAY_MS));
  }
}

interface GestureProbeProps {
  viewportRef: DocumentViewInputs["viewportRef"];
  /** The probe blocks the script thread, so it waits until nothing else is going on. */
  idle: boolean;
  /** Every new one refreshes the read-out. */
  settledViewport: ViewportPose | undefined;
  colors: PaletteColors;
}

/** Checks once that the camera runs apart from the script thread, and shows what it found. */
export function GestureProbe({ viewportRef, idle, colors }: GestureProbeProps) {
  const [outcome, setOutcome] = useState<Outcome>("等待 UI 线程检查");
  const started = useRef(false);
  useEffect(() => {
    if (!idle || started.current) return;
    let stopped = false;
    const timer = setTimeout(() => {
      // Set only when the timer fires: if idle ends within the 650 ms, the cleanup cancels the
      // timer and the next idle spell can still start the check.
      started.current = true;
      if (viewportRef.current) void runProbe(viewportRef.current, () => stopped, setOutcome);
    }, START_DELAY_MS);
    return () => {
      stopped = true;
      clearTimeout(timer);
    };
  }, [idle, viewportRef]);

  const viewport = viewportRef.current;
  // Where names collide, the pose wins over the diagnostics, and both win over the result.
  const text =
    typeof outcome === "string"
      ? outcome
      : JSON.stringify({ ...outcome, ...viewport?.getDiagnostics(), ...viewport?.getViewport() });
  const look = { color: colors.textSecondary, backgroundColor: colors.canvas };
  return (
    <Text testID="jor-gesture-probe" aria-label={text} style={[styles.readOut, look]}>
      {text}
    </Text>
  );
}

/**
 * The read-out lies over the map, so it lets touches through.
 */
const styles = StyleSheet.create({
  readOut: {
    ...font(9, 12),
    position: "absolute",
    left: 4,
    bottom: 4,
    maxWidth: "95%",
    pointerEvents: "none",
  },
});
