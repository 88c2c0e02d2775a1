import {
  type LayoutRect,
  type MapCanvas,
  type NodePosition,
  rectCenter,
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

/** About as much as the longest title takes. */
const CELL_MIDDLE = 280;

/** What there is to see of a topic. A cell may be larger than the view, with its title in the middle. */
export function shownPart(position: NodePosition): LayoutRect {
  if (!position.meta?.tableCell) return position;
  const { x, y } = rectCenter(position);
  const width = Math.min(CELL_MIDDLE, position.width);
  const height = Math.min(CELL_MIDDLE, position.height);
  return { x: x - width / 2, y: y - height / 2, width, height };
}

/** Whether all of that shows, clear of the chrome. */
export function isInView(
  position: NodePosition,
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
  return showsWithin(usableArea(size, insets, VIEW_MARGIN), shownPart(position), pose);
}

/** Whether any of it lies within the view, be it under the chrome. */
export function isOnScreen(rect: LayoutRect, pose: ViewportPose, size: ViewSize): boolean {
  const [minX, minY] = [-pose.x / pose.scale, -pose.y / pose.scale];
  const [maxX, maxY] = [minX + size.width / pose.scale, minY + size.height / pose.scale];
  return rectIntersectsCull(rect, { minX, minY, maxX, maxY }, 0);
}
