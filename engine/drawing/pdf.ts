/*
 * Writes drawings into one PDF document, a page for each, by turning shapes into the PDF library's
 * path, text and image calls. Text is split into runs by font; a run that no font can draw is
 * rasterised on a canvas and placed as a picture in the same line. One Writer serves all pages, so
 * they share the document, the glyph test and the rasters. Pages and shapes are drawn strictly one
 * after another, since they all write to the document's current page and graphics state.
 */
import { buildAssetDataUri, bytesToBase64 } from "@velmora/format";
import { cleanText } from "../files/text";
import { EMOJI, LATIN_QUOTES, RIGHT_TO_LEFT_LETTER } from "./advance";
import { convertToPng, RASTER_LINE, rasteriseText } from "./canvas";
import {
  ALIGNMENT,
  baselineOf,
  type Drawing,
  type ImageShape,
  inkOf,
  type PathShape,
  type Shape,
  strokeOf,
  type TextShape,
} from "./drawing";
import { loadPdfLibrary } from "./pdfLibrary";

// The largest page that PDF readers must open, in points.
const MAX_PAGE_SIDE = 14_400;
const POINTS_PER_UNIT = 0.75;
// There is one weight of the font; a bold glyph is also stroked, this wide in font sizes.
const BOLD_STROKE = 0.028;
const ITALIC_SLANT = 0.2;
const TEXT_FONT = "text";
/** Every reader has it, but only for Latin letters. */
const MONO_FONT = "Courier";
/** The font's proportional forms. */
const NARROW: PDFKit.Mixins.OpenTypeFeatures[] = ["pwid"];
const ON_BASELINE = { lineBreak: false, baseline: "alphabetic", fill: true } as const;

type Pdf = PDFKit.PDFDocument;

interface Writer {
  pdf: Pdf;
  hasGlyph(codePoint: number): boolean;
  /** Embedded once each, by colour and text. */
  rasters: Map<string, { source: string; advance: number }>;
}

function drawPath(pdf: Pdf, shape: PathShape): void {
  const fill = inkOf(shape.fill, shape.fillOpacity);
  const stroke = strokeOf(shape);
  if (!shape.d) return;
  if (fill) pdf.fillColor(fill.color, fill.opacity).path(shape.d).fill();
  // The path is given anew for the stroke, because painting the fill uses it up.
  if (!stroke) return;
  const [on, off] = stroke.dash;
  if (on) pdf.dash(on, { space: off });
  pdf.strokeColor(stroke.color, stroke.opacity).lineWidth(stroke.width).path(shape.d).stroke();
  // Dashing belongs to the graphics state and would carry over to later strokes.
  if (on) pdf.undash();
}

interface Run {
  text: string;
  /** Absent where no font can draw the text. */
  font?: string;
  features?: PDFKit.Mixins.OpenTypeFeatures[];
}

/** Splits a text where its font changes. */
function runsOf({ text, mono }: TextShape, { hasGlyph }: Writer): Run[] {
  // Composition turns "e" with a separate acute accent into the single character "é", which can
  // then pass the one-character test below.
  const line = cleanText(text).replace(/\s/g, " ").normalize("NFC");
  // With no font given, the whole line becomes one raster.
  if (RIGHT_TO_LEFT_LETTER.test(line)) return [{ text: line }];
  return line.split(LATIN_QUOTES).flatMap((part, index) => {
    if (index % 2 === 1) return { text: part, font: TEXT_FONT, features: NARROW };
    const runs: Run[] = [];
    // Segments are whole visible characters, so a letter with its marks or a joined emoji is never
    // divided between two runs.
    for (const { segment } of new Intl.Segmenter().segment(part)) {
      // The font cannot set a mark over a letter that it has only without.
      const isKnown =
        /^.$/u.test(segment) && !EMOJI.test(segment) && hasGlyph(segment.codePointAt(0) ?? 0);
      const font = mono && /^[ -~]$/.test(segment) ? MONO_FONT : isKnown ? TEXT_FONT : undefined;
      // Neighbours with the same font are merged: "ab😀c" becomes "ab" in the text font, the emoji
      // without a font, and "c" in the text font again.
      const last = runs.at(-1);
      if (last && last.font === font) last.text += segment;
      else runs.push({ text: segment, font });
    }
    return runs;
  });
}

async function rasterOf(text: string, color: string, { rasters }: Writer) {
  // Size is not part of the key, since the advance is in font sizes and one raster serves every
  // size. Nor is opacity, which is applied when it is placed.
  const known = rasters.get(color + text);
  if (known) return known;
  const { png, advance } = await rasteriseText(text, color);
  const raster = { source: buildAssetDataUri("image/png", bytesToBase64(png)), advance };
  rasters.set(color + text, raster);
  return raster;
}

async function drawText(writer: Writer, shape: TextShape): Promise<void> {
  const { pdf } = writer;
  const { size, bold } = shape;
  const ink = inkOf(shape.color, shape.opacity);
  if (!ink) return;
  // Set before anything is measured, since widths depend on the current size. The fill opacity
  // also applies to images, so rasters fade along with the text.
  pdf.fontSize(size).fillColor(ink.color, ink.opacity);
  if (bold) pdf.strokeColor(ink.color, ink.opacity).lineWidth(size * BOLD_STROKE);

  const runs = [];
  for (const run of runsOf(shape, writer)) {
    const { text, font, features } = run;
    const raster = font ? undefined : await rasterOf(text, ink.color, writer);
    if (font) pdf.font(font);
    const width = raster ? raster.advance * size : pdf.widthOfString(text, { features });
    runs.push({ ...run, raster, width });
  }
  const natural = runs.reduce((sum, { width }) => sum + width, 0);
  const stretch = shape.width && natural ? shape.width / natural : 1;
  const slant = shape.italic ? -ITALIC_SLANT : 0;
  // The y axis points down here, so a point 10 above the baseline has y = -10, and the slant of
  // -0.2 moves it 2 to the right. The stretch acts on x alone, which is why the positions below
  // stay in natural widths.
  pdf.save().transform(stretch, 0, slant, 1, shape.x, baselineOf(shape));
  let x = -ALIGNMENT[shape.align] * natural;
  for (const { text, font = TEXT_FONT, features, raster, width } of runs) {
    // The raster's top goes as far above the baseline as rasteriseText left room for: 22 at size
    // 20. Only the width is given, so the height keeps its proportion.
    if (raster) pdf.image(raster.source, x, -RASTER_LINE.baseline * size, { width });
    else pdf.font(font).text(text, x, 0, { ...ON_BASELINE, features, stroke: bold });
    x += width;
  }
  pdf.restore();
}

async function drawImage(pdf: Pdf, shape: ImageShape): Promise<void> {
  const { x, y, width, height, mimeType, fit } = shape;
  // The library decodes some PNGs outside any call of ours, where a damaged one cannot be caught.
  const [type, bytes] =
    mimeType === "image/jpeg" ? [mimeType, shape.bytes] : ["image/png", await convertToPng(shape)];
  const box: [number, number] = [width, height];
  // An earlier text or path may have left a lower fill opacity, which would fade the picture. Both
  // this and the clip end with the restore.
  pdf.save().fillOpacity(1).rect(x, y, width, height).clip();
  pdf.image(buildAssetDataUri(type, bytesToBase64(bytes)), x, y, {
    ...(fit === "cover" ? { cover: box } : { fit: box }),
    align: "center",
    valign: "center",
  });
  pdf.restore();
}

async function drawShapes(writer: Writer, shapes: Shape[]): Promise<void> {
  const { pdf } = writer;
  for (const shape of shapes) {
    if (shape.kind === "path") drawPath(pdf, shape);
    else if (shape.kind === "text") await drawText(writer, shape);
    else if (shape.kind === "image") await drawImage(pdf, shape);
    else {
      pdf
        .save()
        .translate(shape.x, shape.y)
        .scale(shape.scale ?? 1);
      await drawShapes(writer, shape.shapes);
      pdf.restore();
    }
  }
}

/** Points per unit of the drawing. */
export function pageScale({ width, height }: Drawing): number {
  // A side of 1000 units gives 750 points. Beyond 19200 units the page limit decides: 20000 gets a
  // scale of 0.72 and fills exactly 14400 points.
  return Math.min(POINTS_PER_UNIT, MAX_PAGE_SIDE / Math.max(width, height));
}

async function drawPage(writer: Writer, page: Drawing) {
  const { pdf } = writer;
  const { width, height, background, shapes } = page;
  const scale = pageScale(page);
  pdf.addPage({ size: [width * scale, height * scale], margin: 0 });
  // A new page starts with a fresh graphics state, so scale, caps and joins are set on each.
  // Everything after this line is measured in the drawing's own units.
  pdf.scale(scale).lineCap("round").lineJoin("round");
  pdf.rect(0, 0, width, height).fill(background);
  await drawShapes(writer, shapes);
}

/** One vector page for each drawing, with selectable text and only the used glyphs embedded. */
export async function writePdf(pages: Drawing[], title: string, font: Uint8Array) {
  const { PDFDocument, toBytes, openFont } = await loadPdfLibrary();
  const face = openFont(font);
  const pdf = new PDFDocument({
    autoFirstPage: false,
    font: "",
    lang: "zh-CN",
    info: { Title: title, Creator: "澜栖脑图" },
  });
  pdf.registerFont(TEXT_FONT, font);
  // A face without this method counts as having no glyphs, so text goes to rasters, apart from
  // Latin quotation marks and monospaced ASCII.
  const hasGlyph = (codePoint: number) =>
    "hasGlyphForCodePoint" in face && face.hasGlyphForCodePoint(codePoint);
  const writer: Writer = { pdf, hasGlyph, rasters: new Map() };

  const bytes = toBytes(pdf);
  for (const page of pages) await drawPage(writer, page);
  // Comes after the last page, since nothing can be drawn once the document has ended.
  pdf.end();
  return bytes;
}
