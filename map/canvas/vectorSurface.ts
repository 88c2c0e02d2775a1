import type { CullWindow, LayoutRect } from "@velmora/geometry";

/**
 * Android paints a vector surface into one bitmap, and refuses to draw one of about 100 MB or one
 * longer than a texture. A square of this side takes 64 MB.
 */
export const MAX_SURFACE_SIDE = 4096;

export interface VectorSurface extends LayoutRect {
  /** Below 1 for a region too large for a bitmap, which is painted smaller and stretched. */
  resolution: number;
}

/** The whole canvas, or as much of it as lies in the window. */
export function vectorSurface(
  canvas: { width: number; height: number },
  window: CullWindow | null,
  pixelRatio: number,
): VectorSurface {
  const { minX = 0, minY = 0, maxX = canvas.width, maxY = canvas.height } = window ?? {};
  const x = Math.max(0, Math.floor(minX));
  const y = Math.max(0, Math.floor(minY));
  const width = Math.max(1, Math.ceil(Math.min(canvas.width, maxX)) - x);
  const height = Math.max(1, Math.ceil(Math.min(canvas.height, maxY)) - y);
  const resolution = Math.min(1, MAX_SURFACE_SIDE / (Math.max(width, height) * pixelRatio));
  return { x, y, width, height, resolution };
}
