import { EX_PER_EM, type LatexSvg } from "@velmora/markdown";

const MIN_EDGE = 8;

/**
 * Android paints each drawing into one bitmap, and crashes on one that is too large. These limits
 * are in pixels: the side of a texture, and 16 MB.
 */
const MAX_SIDE = 4096;
const MAX_AREA = 4_000_000;
/** Coarser screens count as this dense, so that a formula looks the same on most devices. */
const LEAST_PIXEL_RATIO = 3;
const LEAST_LEGIBLE_SCALE = 0.4;

/** Whole units: a surface drops the fraction, and with it the feet of the letters. */
const edge = (length: number) => Math.max(MIN_EDGE, Math.round(length));

/** The size of a formula that has all the room it wants. None for one too large to be drawn. */
export function formulaSize(
  { widthEx, heightEx }: Pick<LatexSvg, "widthEx" | "heightEx">,
  fontSize: number,
  pixelRatio: number,
) {
  const ex = EX_PER_EM * fontSize;
  const [width, height] = [edge(widthEx * ex), edge(heightEx * ex)];
  const density = Math.max(LEAST_PIXEL_RATIO, pixelRatio);
  const scale = Math.min(
    1,
    MAX_SIDE / density / Math.max(width, height),
    Math.sqrt(MAX_AREA / (width * height)) / density,
  );
  if (scale < LEAST_LEGIBLE_SCALE) return undefined;
  return { width: edge(width * scale), height: edge(height * scale) };
}
