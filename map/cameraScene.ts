import {
  type LayoutRect,
  type MapCanvas,
  type NodePosition,
  rectIntersectsCull,
  showsWithin,
  usableArea,
  type ViewportPose,
} from "@velmora/geometry";
import type { DocumentViewInputs } from "./documentViewInputs";
import type { ViewSize } from "./useViewSize";
import { VIEW_MARGIN } from "./viewport/commands";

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
  const insets = {
    top: inputs.topClearance,
    bottom: inputs.bottomClearance,
    left: inputs.leftClearance,
    right: inputs.rightClearance,
  };
  return showsWithin(usableArea(size, insets, VIEW_MARGIN), rect, pose);
}

/** Whether any of it lies within the view, be it under the chrome. */
export function isOnScreen(rect: LayoutRect, pose: ViewportPose, size: ViewSize): boolean {
  const [minX, minY] = [-pose.x / pose.scale, -pose.y / pose.scale];
  const [maxX, maxY] = [minX + size.width / pose.scale, minY + size.height / pose.scale];
  return rectIntersectsCull(rect, { minX, minY, maxX, maxY }, 0);
}
