import type { CullWindow, ViewportGeometry, ViewportPose } from "@velmora/geometry";

/** A settled window may be this much wider or taller than a fresh one. */
const SHRINK_FACTOR = 1.9;

type ViewSize = Pick<ViewportGeometry, "width" | "height">;

/** The visible part of the canvas, grown by a margin. */
function visibleArea(pose: ViewportPose, geometry: ViewSize, margin: number): CullWindow {
  "worklet";
  return {
    minX: -pose.x / pose.scale - margin,
    minY: -pose.y / pose.scale - margin,
    maxX: (geometry.width - pose.x) / pose.scale + margin,
    maxY: (geometry.height - pose.y) / pose.scale + margin,
  };
}

function freshWindow(pose: ViewportPose, geometry: ViewportGeometry): CullWindow {
  "worklet";
  const overscan = Math.max(520, 720 / pose.scale);
  const step = pose.scale < 0.45 ? 512 : 256;
  const area = visibleArea(pose, geometry, overscan);
  const minX = Math.max(0, Math.floor(area.minX / step) * step);
  const minY = Math.max(0, Math.floor(area.minY / step) * step);
  return {
    minX,
    minY,
    maxX: Math.max(minX, Math.min(geometry.contentWidth, Math.ceil(area.maxX / step) * step)),
    maxY: Math.max(minY, Math.min(geometry.contentHeight, Math.ceil(area.maxY / step) * step)),
  };
}

/** As much of the bounds as is on screen, or within the margin of it. */
export function visiblePart(
  bounds: CullWindow,
  pose: ViewportPose,
  size: ViewSize,
  margin = 0,
): CullWindow {
  "worklet";
  const area = visibleArea(pose, size, margin);
  return {
    minX: Math.max(bounds.minX, area.minX),
    minY: Math.max(bounds.minY, area.minY),
    maxX: Math.min(bounds.maxX, area.maxX),
    maxY: Math.min(bounds.maxY, area.maxY),
  };
}

export function covers(outer: CullWindow, inner: CullWindow): boolean {
  "worklet";
  return (
    inner.minX >= outer.minX &&
    inner.minY >= outer.minY &&
    inner.maxX <= outer.maxX &&
    inner.maxY <= outer.maxY
  );
}

export function overlap(a: CullWindow, b: CullWindow): boolean {
  return a.minX < b.maxX && b.minX < a.maxX && a.minY < b.maxY && b.minY < a.maxY;
}

/** The smallest window that holds both. */
export function joined(a: CullWindow, b: CullWindow): CullWindow {
  return {
    minX: Math.min(a.minX, b.minX),
    minY: Math.min(a.minY, b.minY),
    maxX: Math.max(a.maxX, b.maxX),
    maxY: Math.max(a.maxY, b.maxY),
  };
}

function stillCovers(held: CullWindow, pose: ViewportPose, geometry: ViewportGeometry): boolean {
  "worklet";
  const canvas = { minX: 0, minY: 0, maxX: geometry.contentWidth, maxY: geometry.contentHeight };
  return covers(held, visiblePart(canvas, pose, geometry, Math.max(160, 220 / pose.scale)));
}

/**
 * The window to replace the held one, or null while that will do. Each new window costs a render,
 * so it reaches well beyond the screen and is snapped outward to a grid.
 */
export function nextCullWindow(
  held: CullWindow | null,
  pose: ViewportPose,
  geometry: ViewportGeometry,
  allowShrink: boolean,
): CullWindow | null {
  "worklet";
  if (!held || !stillCovers(held, pose, geometry)) return freshWindow(pose, geometry);
  if (!allowShrink) return null;
  const fresh = freshWindow(pose, geometry);
  const tooWide = held.maxX - held.minX > SHRINK_FACTOR * Math.max(1, fresh.maxX - fresh.minX);
  const tooTall = held.maxY - held.minY > SHRINK_FACTOR * Math.max(1, fresh.maxY - fresh.minY);
  return tooWide || tooTall ? fresh : null;
}
