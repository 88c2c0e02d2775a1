import type { LayoutRect, MapCanvas, NodePosition, ViewportPose } from "@velmora/geometry";
import type { DocumentViewInputs } from "./documentViewInputs";
import type { ViewSize } from "./useViewSize";

/** The least room between a revealed topic, or the minimap, and the edge of the view. */
export const VIEW_MARGIN = 12;

/** What the map goes by when it moves its camera. */
export interface CameraScene {
  inputs: DocumentViewInputs;
  canvas: MapCanvas;
  edited: NodePosition | undefined;
  size: ViewSize | null;
}

/** Whether the whole rectangle shows, clear of the chrome. */
export function isInView(
  rect: LayoutRect,
  pose: ViewportPose,
  size: ViewSize,
  inputs: DocumentViewInputs,
) {
  const margin = (clearance = 0) => Math.max(VIEW_MARGIN, clearance);
  const [left, top] = [rect.x * pose.scale + pose.x, rect.y * pose.scale + pose.y];
  return (
    left >= margin(inputs.leftClearance) &&
    top >= margin(inputs.topClearance) &&
    left + rect.width * pose.scale <= size.width - margin(inputs.rightClearance) &&
    top + rect.height * pose.scale <= size.height - margin(inputs.bottomClearance)
  );
}
