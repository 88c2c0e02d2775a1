import {
  type LayoutRect,
  MAX_TITLE_WIDTH,
  type MapCanvas,
  type NodePosition,
  rectCenter,
  rectIntersectsCull,
  type SafeInsets,
  showsWhole,
  type ViewportPose,
} from "@velmora/geometry";
import type { DocumentViewInputs } from "./documentViewInputs";
import { computeNativeMinimapMetrics, minimapCardSize } from "./minimap/metrics";
import type { ViewSize } from "./useViewSize";
import { VIEW_MARGIN } from "./viewport/commands";

/** What the map goes by when it moves its camera. */
export interface CameraScene {
  inputs: DocumentViewInputs;
  canvas: MapCanvas;
  edited: NodePosition | undefined;
  size: ViewSize | null;
}

/** What there is to see of a topic. A cell may be larger than the view, with its title in the middle. */
export function shownPart(position: NodePosition): LayoutRect {
  if (!position.meta?.tableCell) return position;
  const { x, y } = rectCenter(position);
  const width = Math.min(MAX_TITLE_WIDTH, position.width);
  const height = Math.min(MAX_TITLE_WIDTH, position.height);
  return { x: x - width / 2, y: y - height / 2, width, height };
}

/** What the editor's chrome covers, and the minimap. That steps aside while a title is typed. */
export function coveredBy({ inputs, canvas }: Pick<CameraScene, "inputs" | "canvas">): SafeInsets {
  const { width, height } = canvas;
  const minimap =
    inputs.minimapOpen && !inputs.typing
      ? minimapCardSize(computeNativeMinimapMetrics(width, height, inputs.compactMinimap))
      : undefined;
  return {
    top: inputs.topClearance,
    bottom: inputs.bottomClearance,
    left: inputs.leftClearance,
    right: inputs.rightClearance,
    cornerWidth: minimap && minimap.width + VIEW_MARGIN,
    cornerHeight: minimap && minimap.height + VIEW_MARGIN,
  };
}

/** Whether all there is to see of a topic shows. */
export function isInView(position: NodePosition, pose: ViewportPose, scene: CameraScene): boolean {
  const { size } = scene;
  return (
    size !== null && showsWhole(shownPart(position), pose, size, coveredBy(scene), VIEW_MARGIN)
  );
}

/** Whether any of it lies within the view, be it under the chrome. */
export function isOnScreen(rect: LayoutRect, pose: ViewportPose, size: ViewSize): boolean {
  const [minX, minY] = [-pose.x / pose.scale, -pose.y / pose.scale];
  const [maxX, maxY] = [minX + size.width / pose.scale, minY + size.height / pose.scale];
  return rectIntersectsCull(rect, { minX, minY, maxX, maxY }, 0);
}
