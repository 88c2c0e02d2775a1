/*
 * Paints drawings, pictures and short texts on offscreen canvases and returns them as encoded
 * image bytes. For a drawing, the scale is chosen first, then the background is filled and the
 * shapes are painted in order, with groups handled by recursion. All painters share one context
 * and some leave their colours and opacity set on it, so each sets what it needs before it paints.
 */
import { TessunError } from "@velmora/format";
import { directionOf, LATIN_QUOTES, RIGHT_TO_LEFT_LETTER } from "./advance";
import {
  ALIGNMENT,
  baselineOf,
  type Drawing,
  FONT_FAMILIES,
  type ImageShape,
  inkOf,
  MONO_FAMILIES,
  type PathShape,
  type Shape,
  strokeOf,
  type TextShape,
} from "./drawing";

// Beyond these a phone's web view hands back an empty canvas.
const MAX_SIDE = 16_384;
const MAX_PIXELS = 32_000_000;
const FULL_SCALE = 2;
const EXPORT_FAMILY = "Velmora Export";
/** The font has some accents by themselves, and they would stand beside letters that it has only without. */
const NO_LOOSE_MARKS = "U+0-2FF, U+370-10FFFF";
/** For quotation marks in Latin text, which the Chinese fonts draw too wide. */
const LATIN_FAMILIES = "Roboto, Arial, sans-serif";

type Context = OffscreenCanvasRenderingContext2D;

/**
 * Sides are rounded down but kept at 1 or more, since a canvas with an empty side cannot be
 * encoded: 0.4 becomes 1 and 200.7 becomes 200.
 */
function createContext(width: number, height: number): Context {
  const side = (length: number) => Math.max(1, Math.floor(length));
  const context = new OffscreenCanvas(side(width), side(height)).getContext("2d");
  if (!context) throw new TessunError("TEMPORARY_FAILURE", "设备内存不足，无法生成图片。");
  return context;
}

async function pngOf({ canvas }: Context) {
  return new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
}

type Encoded = Pick<ImageShape, "bytes" | "mimeType">;

const decode = ({ bytes, mimeType }: Encoded) =>
  createImageBitmap(new Blob([bytes], { type: mimeType }));

function drawPath(context: Context, shape: PathShape): void {
  const path = new Path2D(shape.d);
  const fill = inkOf(shape.fill, shape.fillOpacity);
  if (fill) {
    context.fillStyle = fill.color;
    context.globalAlpha = fill.opacity;
    context.fill(path);
  }
  // The stroke follows the fill, which would otherwise cover the inner half of the line. An empty
  // dash list makes the line solid again after a dashed shape.
  const stroke = strokeOf(shape);
  if (stroke) {
    context.strokeStyle = stroke.color;
    context.globalAlpha = stroke.opacity;
    context.lineWidth = stroke.width;
    context.setLineDash(stroke.dash);
    context.stroke(path);
  }
}

/**
 * Works in two passes, because alignment and stretching need the total width before the first run
 * is painted. With the origin moved to the anchor on the baseline, scaling leaves the anchor in
 * place: a centred text of natural width 100 and wanted width 120 starts at -50, which the scale
 * of 1.2 turns into -60.
 */
function drawText(context: Context, shape: TextShape): void {
  const { text, size, bold, italic, mono, width } = shape;
  const families = `${mono ? `${MONO_FAMILIES}, ` : ""}"${EXPORT_FAMILY}", ${FONT_FAMILIES}`;
  context.save();
  context.direction = directionOf(text);
  context.textAlign = "left";
  const parts = RIGHT_TO_LEFT_LETTER.test(text) ? [text] : text.split(LATIN_QUOTES);
  const runs = parts.map((part, index) => {
    const isQuote = index % 2 === 1 && !mono;
    const face = `${italic ? "italic" : "normal"} ${bold ? 600 : 400} ${size}px`;
    context.font = `${face} ${isQuote ? LATIN_FAMILIES : families}`;
    return { part, font: context.font, width: context.measureText(part).width };
  });
  const natural = runs.reduce((sum, run) => sum + run.width, 0);
  context.fillStyle = shape.color;
  context.globalAlpha = shape.opacity ?? 1;
  context.translate(shape.x, baselineOf(shape));
  // An absent width leaves the text as measured, and an empty text, whose natural width is 0, must
  // not be divided by.
  if (width && natural) context.scale(width / natural, 1);
  let x = -ALIGNMENT[shape.align] * natural;
  for (const run of runs) {
    context.font = run.font;
    context.fillText(run.part, x, 0);
    x += run.width;
  }
  context.restore();
}

async function drawImage(context: Context, shape: ImageShape): Promise<void> {
  const { x, y, width, height, fit } = shape;
  const bitmap = await decode(shape);
  const ratios = [width / bitmap.width, height / bitmap.height];
  // A 200 by 100 picture in a 100 by 100 box has ratios 0.5 and 1. "cover" takes 1 and overhangs
  // by 50 on the left and right; "contain" takes 0.5 and leaves 25 free above and below.
  const scale = fit === "cover" ? Math.max(...ratios) : Math.min(...ratios);
  const [across, down] = [bitmap.width * scale, bitmap.height * scale];
  context.save();
  context.beginPath();
  context.rect(x, y, width, height);
  // Cuts off what "cover" overhangs. A clip can only be narrowed, so the restore below is what
  // frees later shapes from it.
  context.clip();
  context.globalAlpha = 1;
  context.drawImage(bitmap, x + (width - across) / 2, y + (height - down) / 2, across, down);
  context.restore();
  bitmap.close();
}

/**
 * Each picture is awaited before the next shape, which keeps the stacking order and holds a
 * group's transform in place until all its shapes are painted.
 */
async function drawShapes(context: Context, shapes: Shape[]): Promise<void> {
  for (const shape of shapes) {
    if (shape.kind === "path") drawPath(context, shape);
    else if (shape.kind === "text") drawText(context, shape);
    else if (shape.kind === "image") await drawImage(context, shape);
    else {
      context.save();
      context.translate(shape.x, shape.y);
      context.scale(shape.scale ?? 1, shape.scale ?? 1);
      await drawShapes(context, shape.shapes);
      context.restore();
    }
  }
}

/** Pixels per unit: two, or as many as a canvas can hold. */
export function pixelScale({ width, height }: Drawing): number {
  // A 10000 by 2000 drawing gets about 1.26 from the area limit and 1.64 from the side limit, so
  // 1.26 is used; a 1000 by 500 one stays at 2.
  const byArea = Math.sqrt(MAX_PIXELS / (width * height));
  return Math.min(FULL_SCALE, byArea, MAX_SIDE / Math.max(width, height));
}

/** A drawing as a PNG, in the device's own fonts. Its background may be "transparent". */
export async function rasterise(drawing: Drawing) {
  const scale = pixelScale(drawing);
  const context = createContext(drawing.width * scale, drawing.height * scale);
  context.fillStyle = drawing.background;
  // Filled before scaling, because the canvas's own size is already in pixels.
  context.fillRect(0, 0, context.canvas.width, context.canvas.height);
  context.scale(scale, scale);
  context.lineCap = "round";
  context.lineJoin = "round";
  await drawShapes(context, drawing.shapes);
  return pngOf(context);
}

export async function writePng(drawing: Drawing, font: Uint8Array<ArrayBuffer>) {
  const face = await new FontFace(EXPORT_FAMILY, font, { unicodeRange: NO_LOOSE_MARKS }).load();
  document.fonts.add(face);
  try {
    // The await matters: without it, finally would remove the font while shapes are still being
    // drawn.
    return await rasterise(drawing);
  } finally {
    document.fonts.delete(face);
  }
}

/** Any picture that the page can decode, as a PNG. */
export async function convertToPng(shape: ImageShape) {
  const bitmap = await decode(shape);
  const context = createContext(bitmap.width, bitmap.height);
  context.drawImage(bitmap, 0, 0);
  bitmap.close();
  return pngOf(context);
}

/** A picture upright and no larger than `maxSide`, as a JPEG if it was one and else as a PNG. */
export async function fitPicture(picture: Encoded, maxSide: number) {
  const bitmap = await decode(picture);
  // Capped at 1 so that small pictures are not enlarged. With a limit of 2000, 4000 by 3000
  // becomes 2000 by 1500.
  const zoom = Math.min(1, maxSide / Math.max(bitmap.width, bitmap.height));
  const context = createContext(bitmap.width * zoom, bitmap.height * zoom);
  // Read back from the canvas, so the size returned is the rounded one that the file really has.
  const { width, height } = context.canvas;
  context.imageSmoothingQuality = "high";
  context.drawImage(bitmap, 0, 0, width, height);
  bitmap.close();
  const mimeType = picture.mimeType === "image/jpeg" ? picture.mimeType : "image/png";
  const file = await context.canvas.convertToBlob({ type: mimeType });
  return { bytes: new Uint8Array(await file.arrayBuffer()), mimeType, width, height };
}

/** The size of a rasterised text in font sizes, and where its baseline lies. */
export const RASTER_LINE = { height: 1.5, baseline: 1.1 };

/** A short text drawn with the device's own fonts, for what the export font lacks. */
export async function rasteriseText(text: string, color: string) {
  const size = 96;
  const font = `${size}px ${FONT_FAMILIES}`;
  // The canvas's size depends on the text's width, so a one-pixel canvas measures it first. The
  // font is then set again, as a new context does not inherit it.
  const measuring = createContext(1, 1);
  measuring.font = font;
  const { width } = measuring.measureText(text);

  // The extra pixel makes up for rounding down. A width of 200.4 gives 201 pixels, and the advance
  // returned is 201 / 96, about 2.09 font sizes, so that it describes the picture and not the bare
  // text.
  const context = createContext(width + 1, size * RASTER_LINE.height);
  context.font = font;
  context.direction = directionOf(text);
  context.textAlign = "left";
  context.fillStyle = color;
  context.fillText(text, 0, size * RASTER_LINE.baseline);
  return { png: await pngOf(context), advance: context.canvas.width / size };
}
