// The camera's arithmetic. Every function is a worklet, so each is defined before its first use.
import type { Point } from "@velmora/format";
import { DesignTokens } from "@velmora/tokens";
import type { LayoutRect } from "./shapes";

/** A canvas point (cx, cy) shows on the screen at (cx × scale + x, cy × scale + y). */
export interface ViewportPose {
  scale: number;
  x: number;
  y: number;
}

/** The viewport's size in screen units and the canvas's in content units. */
export interface ViewportGeometry {
  width: number;
  height: number;
  contentWidth: number;
  contentHeight: number;
}

/** The bands along the viewport's edges that the screen's chrome covers. */
export interface SafeInsets {
  top?: number;
  bottom?: number;
  left?: number;
  right?: number;
  /** A card in the lower right corner of what the bands leave free. */
  cornerWidth?: number;
  cornerHeight?: number;
}

const MIN_VIEWPORT_SCALE: number = DesignTokens.canvas.zoomMin;
const MAX_VIEWPORT_SCALE: number = DesignTokens.canvas.zoomMax;
const VIEWPORT_FOCUS_INSET: number = DesignTokens.spacing[4];
const RUBBER_DISTANCE = DesignTokens.spacing[12];
const RUBBER_GIVE = 0.55;

function clampValue(value: number, low: number, high: number): number {
  "worklet";
  return Math.max(low, Math.min(high, Number.isFinite(value) ? value : 0));
}

function rubberValue(value: number, low: number, high: number): number {
  "worklet";
  const edge = clampValue(value, low, high);
  if (!Number.isFinite(value)) return edge;
  const excess = value - edge;
  return edge + (excess * RUBBER_GIVE) / (1 + Math.abs(excess) / RUBBER_DISTANCE);
}

export function clampScale(scale: number): number {
  "worklet";
  return clampValue(Number.isFinite(scale) ? scale : 1, MIN_VIEWPORT_SCALE, MAX_VIEWPORT_SCALE);
}

export function validGeometry(geometry: ViewportGeometry): boolean {
  "worklet";
  const { width, height, contentWidth, contentHeight } = geometry;
  return (
    Math.min(width, height, contentWidth, contentHeight) > 0 &&
    Number.isFinite(Math.max(width, height, contentWidth, contentHeight))
  );
}

/** The range of the translation that keeps enough of the canvas on the screen. */
export function viewportBounds(scale: number, geometry: ViewportGeometry) {
  "worklet";
  const { width, height } = geometry;
  const shownWidth = geometry.contentWidth * scale;
  const shownHeight = geometry.contentHeight * scale;
  return {
    minX: Math.min(0.25 * width - shownWidth, -shownWidth / 2),
    maxX: Math.max(0.75 * width, width - shownWidth / 2),
    minY: Math.min(0.25 * height - shownHeight, -shownHeight / 2),
    maxY: Math.max(0.75 * height, height - shownHeight / 2),
  };
}

export function constrainViewport(pose: ViewportPose, geometry: ViewportGeometry): ViewportPose {
  "worklet";
  const scale = clampScale(pose.scale);
  const { minX, maxX, minY, maxY } = viewportBounds(scale, geometry);
  return { scale, x: clampValue(pose.x, minX, maxX), y: clampValue(pose.y, minY, maxY) };
}

/** Like `constrainViewport`, but the edges give a little, with growing resistance. */
export function rubberViewport(pose: ViewportPose, geometry: ViewportGeometry): ViewportPose {
  "worklet";
  const scale = clampScale(pose.scale);
  const { minX, maxX, minY, maxY } = viewportBounds(scale, geometry);
  return { scale, x: rubberValue(pose.x, minX, maxX), y: rubberValue(pose.y, minY, maxY) };
}

/** The pose that shows under `focal` what `start` showed under `startFocal`. Not constrained. */
export function scaleAroundPoint(
  start: ViewportPose,
  startFocal: Point,
  focal: Point,
  nextScale: number,
): ViewportPose {
  "worklet";
  const scale = clampScale(nextScale);
  const startScale = clampScale(start.scale);
  return {
    scale,
    x: focal.x - ((startFocal.x - start.x) / startScale) * scale,
    y: focal.y - ((startFocal.y - start.y) / startScale) * scale,
  };
}

/** The part of the viewport that the chrome leaves free, keeping `leastInset` on every side. */
export function usableArea(
  geometry: Pick<ViewportGeometry, "width" | "height">,
  insets: SafeInsets | undefined,
  leastInset: number,
): LayoutRect {
  "worklet";
  const x = Math.max(leastInset, insets?.left ?? 0);
  const y = Math.max(leastInset, insets?.top ?? 0);
  return {
    x,
    y,
    width: Math.max(1, geometry.width - x - Math.max(leastInset, insets?.right ?? 0)),
    height: Math.max(1, geometry.height - y - Math.max(leastInset, insets?.bottom ?? 0)),
  };
}

/** Whether the whole rectangle of the canvas shows, at least that far from the edges and the chrome. */
export function showsWhole(
  rect: LayoutRect,
  pose: ViewportPose,
  geometry: Pick<ViewportGeometry, "width" | "height">,
  insets: SafeInsets,
  leastInset: number,
): boolean {
  "worklet";
  const area = usableArea(geometry, insets, leastInset);
  const { cornerWidth = 0, cornerHeight = 0 } = insets;
  const { scale } = pose;
  const [left, top] = [rect.x * scale + pose.x - area.x, rect.y * scale + pose.y - area.y];
  const [right, bottom] = [left + rect.width * scale, top + rect.height * scale];
  const within = left >= 0 && top >= 0 && right <= area.width && bottom <= area.height;
  return within && (right <= area.width - cornerWidth || bottom <= area.height - cornerHeight);
}

/** The free area or, if a card in its corner would cover the centred box, what is above or beside that. */
function areaForBox(
  box: Pick<LayoutRect, "width" | "height">,
  area: LayoutRect,
  { cornerWidth = 0, cornerHeight = 0 }: SafeInsets = {},
): LayoutRect {
  "worklet";
  const [besideWidth, aboveHeight] = [area.width - cornerWidth, area.height - cornerHeight];
  const [right, bottom] = [(area.width + box.width) / 2, (area.height + box.height) / 2];
  if (right <= besideWidth || bottom <= aboveHeight) return area;
  if (box.height <= aboveHeight) return { ...area, height: aboveHeight };
  return box.width <= besideWidth ? { ...area, width: besideWidth } : area;
}

/** Centres the rectangle; one too large for the free area shows its leading edge. */
export function focusRectViewport(
  current: ViewportPose,
  rect: LayoutRect,
  geometry: ViewportGeometry,
  requestedScale?: number,
  insets?: SafeInsets,
): ViewportPose {
  "worklet";
  const scale = clampScale(requestedScale ?? current.scale);
  const box = { width: rect.width * scale, height: rect.height * scale };
  const area = areaForBox(box, usableArea(geometry, insets, VIEWPORT_FOCUS_INSET), insets);
  const x =
    box.width > area.width
      ? area.x - rect.x * scale
      : area.x + area.width / 2 - (rect.x + rect.width / 2) * scale;
  const y =
    box.height > area.height
      ? area.y - rect.y * scale
      : area.y + area.height / 2 - (rect.y + rect.height / 2) * scale;
  return constrainViewport({ scale, x, y }, geometry);
}

/** Shows the whole canvas, as far as the least scale allows, and never enlarges it. */
export function fitContentViewport(geometry: ViewportGeometry, insets?: SafeInsets): ViewportPose {
  "worklet";
  const { contentWidth, contentHeight } = geometry;
  const area = usableArea(geometry, insets, VIEWPORT_FOCUS_INSET);
  const scale = clampScale(Math.min(1, area.width / contentWidth, area.height / contentHeight));
  const x = area.x + (area.width - contentWidth * scale) / 2;
  const y = area.y + (area.height - contentHeight * scale) / 2;
  return constrainViewport({ scale, x, y }, geometry);
}

export function sameViewport(a: ViewportPose, b: ViewportPose, tolerance = 0.25): boolean {
  "worklet";
  return (
    Math.abs(a.scale - b.scale) < 0.0001 &&
    Math.abs(a.x - b.x) <= tolerance &&
    Math.abs(a.y - b.y) <= tolerance
  );
}

/** The translation that shows the pose on a view that is scaled about its centre. */
export function centeredTransformTranslation(
  pose: ViewportPose,
  width: number,
  height: number,
): Point {
  "worklet";
  return {
    x: pose.x + ((pose.scale - 1) * width) / 2,
    y: pose.y + ((pose.scale - 1) * height) / 2,
  };
}
