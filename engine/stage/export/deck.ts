import { decodeUtf8, type StageScene, utf8Bytes } from "@velmora/format";
import { unzipSync, zipSync } from "fflate";
import type PptxGenJS from "pptxgenjs";
import { cleanText } from "../../files/text";
import { plainNotesOf } from "./blockText";
import { createDeck } from "./deckLibrary";
import { FONTS, inches } from "./deckText";
import type { ExportJob, SizedPicture } from "./job";
import { PAGE } from "./pages";

/** What the library cannot be told, or writes wrongly, in a slide or a layout. */
function repairSlide(xml: string): string {
  let shapeCount = 0;
  const repaired = xml
    // It repeats a paragraph's properties before each run, which is invalid and loses bullets.
    .replace(/(?<=<\/a:r>|<a:br\/>)<a:pPr\b(?:[^>]*\/>|.*?<\/a:pPr>)/gs, "")
    // It gives a table the id of another shape.
    .replace(/<p:cNvPr id="\d+"/g, () => `<p:cNvPr id="${++shapeCount}"`)
    .replace(/<a:ea typeface="[^"]+"/g, `<a:ea typeface="${FONTS.chinese}"`)
    .replaceAll("<a:tblPr/>", '<a:tblPr firstRow="1"/>');
  // It knows no title slide. Ours are those with a second placeholder.
  if (!/<p:ph\s[^>]*type="body"/.test(repaired)) return repaired;
  return repaired
    .replace(/(<p:ph\s[^>]*type=)"body"/, '$1"subTitle"')
    .replace(/(<p:ph\s[^>]*type=)"title"/, '$1"ctrTitle"')
    .replace("<p:sldLayout ", '<p:sldLayout type="title" ');
}

/** The library writes the notes as one paragraph, in which a line's end counts as a space. */
const repairNotes = (xml: string): string =>
  xml.replace(
    /<a:p>(<a:r><a:rPr[^>]*><a:t>)([^<]*)(<\/a:t><\/a:r>)/g,
    (_, start: string, text: string, end: string) =>
      text
        .split(/\r?\n/)
        .map((line) => `<a:p>${start}${line}${end}`)
        .join("</a:p>"),
  );

function repairPart(name: string, bytes: Uint8Array): Uint8Array {
  const [, folder = ""] = /^ppt\/(\w+)\/[^/]+\.xml$/.exec(name) ?? [];
  if (folder === "notesSlides") return utf8Bytes(repairNotes(decodeUtf8(bytes)));
  const isSlide = folder === "slides" || folder === "slideLayouts";
  return isSlide ? utf8Bytes(repairSlide(decodeUtf8(bytes))) : bytes;
}

function repair(file: Uint8Array): Uint8Array {
  const parts = Object.entries(unzipSync(file)).filter(([name]) => !name.endsWith("/"));
  return zipSync(Object.fromEntries(parts.map(([name, bytes]) => [name, repairPart(name, bytes)])));
}

type SlideWriter = (
  scene: StageScene,
  addSlide: (masterName?: string) => PptxGenJS.Slide,
  pictures: ReadonlyMap<string, SizedPicture>,
) => Promise<void>;

/** The main line, and behind it the detours and the spare scenes as hidden slides. */
export async function writeDeck(
  job: ExportJob,
  writeSlides: SlideWriter,
  masters: PptxGenJS.SlideMasterProps[] = [],
) {
  const deck = await createDeck();
  deck.defineLayout({ name: "stage", width: inches(PAGE.width), height: inches(PAGE.height) });
  deck.layout = "stage";
  deck.theme = { headFontFace: FONTS.latin, bodyFontFace: FONTS.latin };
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
  for (const [index, scene] of scenes.entries()) {
    const addSlide = (masterName?: string) => {
      const slide = deck.addSlide({ masterName });
      slide.hidden = index >= mainScenes.length;
      const notes = plainNotesOf(scene);
      if (notes.length > 0) slide.addNotes(notes.join("\n"));
      return slide;
    };
    await writeSlides(scene, addSlide, pictures);
  }
  const file = await deck.write({ outputType: "uint8array" });
  if (!(file instanceof Uint8Array)) throw new TypeError("The deck was not written as bytes.");
  return repair(file);
}
