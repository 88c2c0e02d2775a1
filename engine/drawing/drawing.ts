import type { LayoutRect } from "@velmora/geometry";

/** Colours are "#RGB", "#RRGGBB" or "#RRGGBBAA"; "transparent" and an absent one draw nothing. */
export interface PathShape {
  kind: "path";
  /** SVG path text. Caps and joins are round. */
  d: string;
  fill?: string;
  fillOpacity?: number;
  stroke?: string;
  strokeWidth?: number;
  dash?: readonly number[];
}

export interface TextFace {
  bold?: boolean;
  italic?: boolean;
  mono?: boolean;
}

/** One line of text. `y` is the middle of the line. */
export interface TextShape extends TextFace {
  kind: "text";
  text: string;
  x: number;
  y: number;
  align: "left" | "center" | "right";
  size: number;
  color: string;
  opacity?: number;
  /** It is stretched or squeezed to this, so that it meets its neighbours in any font. */
  width?: number;
}

/** A raster picture, scaled to lie inside its box or to cover it. */
export interface ImageShape extends LayoutRect {
  kind: "image";
  bytes: Uint8Array<ArrayBuffer>;
  mimeType: string;
  fit: "contain" | "cover";
}

/** Shapes whose origin lies at `x`, `y`. */
interface GroupShape {
  kind: "group";
  x: number;
  y: number;
  scale?: number;
  shapes: Shape[];
}

export type Shape = PathShape | TextShape | ImageShape | GroupShape;

/** What a picture export shows, later shapes over earlier, before it has a file format. */
export interface Drawing {
  width: number;
  height: number;
  background: string;
  shapes: Shape[];
}

export const FONT_FAMILIES = '"Noto Sans SC", "PingFang SC", "Microsoft YaHei", sans-serif';
/** They have no Chinese, so the others follow them. */
export const MONO_FAMILIES = 'Menlo, "Liberation Mono", "Droid Sans Mono", Consolas, monospace';

/** The share of a line's width that lies before its `x`. */
export const ALIGNMENT = { left: 0, center: 0.5, right: 1 } as const;

/** Chinese glyphs stand this far, in font sizes, above their baseline at their middle. */
export const MIDDLE_HEIGHT = 0.36;

export function baselineOf({ y, size }: TextShape): number {
  return y + size * MIDDLE_HEIGHT;
}

/** A colour as "#RRGGBB" with its opacity apart, since not every format takes the two as one. */
export function inkOf(color: string | undefined, opacity = 1) {
  if (!color?.startsWith("#")) return undefined;
  const full = color.length === 4 ? color.replace(/\w/g, "$&$&") : color;
  const alpha = full.length === 9 ? Number.parseInt(full.slice(7), 16) / 255 : 1;
  return { color: full.slice(0, 7), opacity: opacity * alpha };
}

export function strokeOf({ stroke, strokeWidth = 1, dash = [] }: PathShape) {
  const ink = strokeWidth > 0 ? inkOf(stroke) : undefined;
  return ink && { ...ink, width: strokeWidth, dash: [...dash] };
}
