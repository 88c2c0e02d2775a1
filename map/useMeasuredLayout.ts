import { useEffect, useState } from "react";
import { PixelRatio } from "react-native";
import { needsCulling } from "./canvas/cullCanvas";
import { type Measurements, withReports } from "./canvas/measuredHeights";
import { createMeasurementQueue } from "./canvas/measurementQueue";
import { useSheetLayout } from "./canvas/useSheetLayout";
import type { DocumentViewInputs } from "./documentViewInputs";
import type { TapGate } from "./tapGate";
import { useLatest } from "./useLatest";
import { useMapCamera } from "./useMapCamera";
import type { ViewSize } from "./useViewSize";

/** Outlives the view: a map that comes back with its pose shows the same part only in the same layout. */
let lastMeasured: { documentId: string; measurements: Measurements } | undefined;

/** The sheet's layout, corrected by the heights that its topics turn out to have, with its camera. */
export function useMeasuredLayout(
  inputs: DocumentViewInputs,
  size: ViewSize | null,
  gate: TapGate,
) {
  const documentId = inputs.document.id;
  const [measurements, setMeasurements] = useState<Measurements>(() =>
    lastMeasured?.documentId === documentId ? lastMeasured.measurements : new Map(),
  );
  const layout = useSheetLayout(inputs, size, measurements);
  const scene = { inputs, canvas: layout.canvas, edited: layout.edited, size };
  const camera = useMapCamera(scene, gate);
  const latestCanvas = useLatest(layout.canvas);

  const [queue] = useState(() => {
    let known = measurements;
    return createMeasurementQueue((reports, timing) => {
      const canvas = latestCanvas();
      const large = needsCulling(canvas);
      const next = withReports(known, reports, { byId: canvas.byId, large }, PixelRatio.get());
      if (next === known) return;
      camera.beforeMeasuredLayout(timing);
      known = next;
      lastMeasured = { documentId, measurements: next };
      setMeasurements(next);
    });
  });
  useEffect(() => queue.cancel, [queue]);
  return { layout, queue, camera };
}
