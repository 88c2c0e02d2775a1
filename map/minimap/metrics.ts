import type { Point } from "@velmora/format";
import type { LayoutRect, ViewportPose } from "@velmora/geometry";

export interface MinimapMetrics {
  /** The stage, in minimap units. */
  width: number;
  height: number;
  /** The least margin between the stage's edge and the drawing. */
  pad: number;
  contentWidth: number;
  contentHeight: number;
  /** Minimap units per content unit. */
  scale: number;
  /** The minimap point of the content's origin. */
  offsetX: number;
  offsetY: number;
}

/** Around the stage, with a line above it. */
export const CARD = { inset: 6, border: 1, headerHeight: 24, gap: 4 };
const REGULAR = { minWidth: 148, maxWidth: 224, minHeight: 112, maxHeight: 176, pad: 8 };
const COMPACT = { minWidth: 116, maxWidth: 156, minHeight: 88, maxHeight: 120, pad: 6 };
const NATIVE_MINIMAP_MIN_LENS_WIDTH = 20;
const NATIVE_MINIMAP_MIN_LENS_HEIGHT = 16;

function clamp(value: number, low: number, high: number): number {
  "worklet";
  return Math.max(low, Math.min(high, value));
}

function sizeOr(size: number, fallback: number): number {
  return Number.isFinite(size) && size > 0 ? size : fallback;
}

/** A stage of the canvas's proportions, as far as the card's bounds allow. */
export function computeNativeMinimapMetrics(
  canvasWidth: number,
  canvasHeight: number,
  compact = false,
): MinimapMetrics {
  const { minWidth, maxWidth, minHeight, maxHeight, pad } = compact ? COMPACT : REGULAR;
  const contentWidth = sizeOr(canvasWidth, 320);
  const contentHeight = sizeOr(canvasHeight, 200);
  const aspect = contentWidth / contentHeight;
  // The limiting side comes out at or above its bound, and is clamped to it.
  const width = clamp(Math.round((maxHeight - 2 * pad) * aspect + 2 * pad), minWidth, maxWidth);
  const height = clamp(Math.round((maxWidth - 2 * pad) / aspect + 2 * pad), minHeight, maxHeight);
  const scale = Math.min((width - 2 * pad) / contentWidth, (height - 2 * pad) / contentHeight);
  const offsetX = (width - contentWidth * scale) / 2;
  const offsetY = (height - contentHeight * scale) / 2;
  return { width, height, pad, contentWidth, contentHeight, scale, offsetX, offsetY };
}

export function minimapCardSize({ width, height }: Pick<MinimapMetrics, "width" | "height">) {
  const edges = 2 * (CARD.inset + CARD.border);
  return { width: width + edges, height: height + edges + CARD.headerHeight + CARD.gap };
}

export function toMinimapPoint({ x, y }: Point, metrics: MinimapMetrics): Point {
  "worklet";
  return { x: metrics.offsetX + x * metrics.scale, y: metrics.offsetY + y * metrics.scale };
}

export function toContentPoint({ x, y }: Point, metrics: MinimapMetrics): Point {
  "worklet";
  return { x: (x - metrics.offsetX) / metrics.scale, y: (y - metrics.offsetY) / metrics.scale };
}

/** The part of the canvas that a pose shows in an area of the screen. */
export function visibleContent(pose: ViewportPose, screenArea: LayoutRect): LayoutRect {
  "worklet";
  const scale = pose.scale > 0 ? pose.scale : 1;
  return {
    x: (screenArea.x - pose.x) / scale,
    y: (screenArea.y - pose.y) / scale,
    width: screenArea.width / scale,
    height: screenArea.height / scale,
  };
}

/** The lens over the visible content: large enough to see, and inside the stage. */
export function lensOver(visible: LayoutRect, metrics: MinimapMetrics) {
  "worklet";
  const corner = toMinimapPoint(visible, metrics);
  const rawWidth = visible.width * metrics.scale;
  const rawHeight = visible.height * metrics.scale;
  const width = clamp(rawWidth, NATIVE_MINIMAP_MIN_LENS_WIDTH, metrics.width);
  const height = clamp(rawHeight, NATIVE_MINIMAP_MIN_LENS_HEIGHT, metrics.height);
  return {
    x: clamp(corner.x + (rawWidth - width) / 2, 0, metrics.width - width),
    y: clamp(corner.y + (rawHeight - height) / 2, 0, metrics.height - height),
    width,
    height,
    enlarged: rawWidth < width || rawHeight < height,
  };
}

/** From a touch on the lens to the centre of the view, in content units; null beside the lens. */
export function grabOffset(touch: Point, visible: LayoutRect, metrics: MinimapMetrics) {
  "worklet";
  const { x, y, width, height } = lensOver(visible, metrics);
  if (touch.x < x || touch.x > x + width || touch.y < y || touch.y > y + height) return null;
  const touched = toContentPoint(touch, metrics);
  return {
    x: visible.x + visible.width / 2 - touched.x,
    y: visible.y + visible.height / 2 - touched.y,
  };
}
