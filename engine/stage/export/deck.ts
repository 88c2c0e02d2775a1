import {
  buildAssetDataUri,
  bytesToBase64,
  decodeUtf8,
  type StageScene,
  utf8Bytes,
} from "@velmora/format";
import type { LayoutRect } from "@velmora/geometry";
import { unzipSync, zipSync } from "fflate";
import type PptxGenJS from "pptxgenjs";
import { cleanText } from "../../files/text";
import { withoutEscapes } from "../wording";
import { createDeck } from "./deckLibrary";
import type { ExportJob, SizedPicture } from "./job";
import { PAGE } from "./pages";
import type { Paragraph } from "./paragraphs";

// A page's unit is a CSS pixel. Slides measure places in inches and type in points.
const UNITS_PER_INCH = 96;
const FONT = "Microsoft YaHei";

export const inches = (length: number) => length / UNITS_PER_INCH;
export const points = (length: number) => Math.round(length * 7.5) / 10;
export const colorOf = (color: string) => color.slice(1).toUpperCase();

export function frameOf({ x, y, width, height }: LayoutRect) {
  return { x: inches(x), y: inches(y), w: inches(width), h: inches(height) };
}

export const TEXT_BOX = { margin: 0, valign: "top", fontFace: FONT, lang: "zh-CN" } as const;

/** One paragraph as the library's runs. A table's cells are set apart by tab stops. */
export function runsOf(
  paragraph: Paragraph,
  width: number,
  { bullet, ...style }: PptxGenJS.TextPropsOptions,
): PptxGenJS.TextProps[] {
  const tabStops = paragraph
    .slice(1)
    .map((_, index) => ({ position: inches((width * (index + 1)) / paragraph.length) }));
  const runs = paragraph.flatMap((cell, index) => (index > 0 ? [{ text: "\t" }, ...cell] : cell));
  return runs.map(({ text, bold, italic, struck, href }, index) => ({
    text,
    options: {
      ...style,
      ...(bold && { bold }),
      ...(italic && { italic }),
      ...(struck && { strike: "sngStrike" }),
      ...(href && { hyperlink: { url: cleanText(href) } }),
      ...(index === 0 && { bullet }),
      ...(tabStops.length > 0 && { tabStops }),
      breakLine: index === runs.length - 1,
    },
  }));
}

export function addPicture(
  slide: PptxGenJS.Slide,
  picture: SizedPicture,
  rect: LayoutRect,
  description: string,
): void {
  const data = buildAssetDataUri(picture.mimeType, bytesToBase64(picture.bytes));
  slide.addImage({ data, ...frameOf(rect), altText: cleanText(description) || "演说插图" });
}

/** The library repeats a paragraph's properties before each run, which is invalid and loses bullets. */
function repair(file: Uint8Array): Uint8Array {
  const repeated = /(?<=<\/a:r>)<a:pPr\b(?:[^>]*\/>|.*?<\/a:pPr>)/gs;
  const parts = Object.entries(unzipSync(file)).filter(([name]) => !name.endsWith("/"));
  const repaired = parts.map(([name, bytes]) => [
    name,
    /^ppt\/slides\/[^/]+\.xml$/.test(name)
      ? utf8Bytes(decodeUtf8(bytes).replace(repeated, ""))
      : bytes,
  ]);
  return zipSync(Object.fromEntries(repaired));
}

type SlideWriter = (
  deck: PptxGenJS,
  scene: StageScene,
  pictures: ReadonlyMap<string, SizedPicture>,
) => PptxGenJS.Slide[];

/** The main line, and behind it the detours and the spare scenes as hidden slides. */
export async function writeDeck(
  job: ExportJob,
  writeSlides: SlideWriter,
  masters: PptxGenJS.SlideMasterProps[] = [],
) {
  const deck = await createDeck();
  deck.defineLayout({ name: "stage", width: inches(PAGE.width), height: inches(PAGE.height) });
  deck.layout = "stage";
  deck.theme = { headFontFace: FONT, bodyFontFace: FONT };
  Object.assign(deck, {
    title: cleanText(job.stage.title),
    subject: "",
    author: "澜栖脑图",
    company: "",
  });
  for (const master of masters) deck.defineSlideMaster(master);

  const { mainScenes } = job.route;
  const scenes = [...mainScenes, ...job.sideScenes];
  const pictures = await job.rasterPictures(scenes);
  scenes.forEach((scene, index) => {
    for (const slide of writeSlides(deck, scene, pictures)) {
      slide.hidden = index >= mainScenes.length;
      if (scene.speakerNotes.trim()) slide.addNotes(withoutEscapes(cleanText(scene.speakerNotes)));
    }
  });
  const file = await deck.write({ outputType: "uint8array" });
  if (!(file instanceof Uint8Array)) throw new TypeError("The deck was not written as bytes.");
  return repair(file);
}
