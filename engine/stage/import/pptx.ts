/*
 * Reads a PPTX file into a storyline and its pictures. The archive is opened as an Office package,
 * the presentation's slide list is resolved to slide parts, and each part becomes a scene with
 * title, chapter, body blocks and speaker notes. One picture collection is shared by all scenes
 * and fills up while they are built, so its lists are taken only afterwards. A file that is no
 * deck, lacks a listed slide or holds too much picture data is refused as a whole.
 */
import type { StageAsset } from "@velmora/format";
import { literalTitle } from "@velmora/markdown";
import { isArchive, openArchive } from "../../files/archive";
import { ImageCollection } from "../../files/images";
import { unreadable } from "../../files/refusal";
import { elementAt, elementsOf } from "../../files/xml";
import { createBlock } from "../blocks";
import type { DraftBlock, DraftScene } from "../draft";
import { createScene } from "../scenes";
import { literal } from "../wording";
import { linkAt, type OfficePackage, type OfficePart, openOfficePackage } from "./officePackage";
import {
  itemsIn,
  itemsOnSlide,
  type Paragraph,
  paragraphsIn,
  type SlideItem,
  titleAmong,
} from "./slide";

const NOT_A_DECK = "这不是可以读取的 PPTX 文件。旧版 PPT 或加密的文件请先另存为 PPTX。";
/** The pictures travel in one reply, whose size is bounded. */
const MAX_PICTURE_BYTES = 30_000_000;

/** The deck's pictures, each read once however many slides show it. */
class Pictures {
  readonly images = new ImageCollection();
  private readonly idsByPath = new Map<string, string | undefined>();
  private byteCount = 0;

  constructor(private readonly deck: OfficePackage) {}

  /** Undefined for a picture that is missing or in a format that only Office draws. */
  idOf(path: string): string | undefined {
    // Tests for the key, not the value, because a picture that could not be used is remembered as
    // undefined and must not be read again.
    if (this.idsByPath.has(path)) return this.idsByPath.get(path);
    const bytes = this.deck.read(path);
    const id = this.images.add(bytes);
    this.idsByPath.set(path, id);
    // Counts only pictures that were accepted, once per path.
    this.byteCount += id && bytes ? bytes.length : 0;
    if (this.byteCount > MAX_PICTURE_BYTES)
      throw unreadable("PPTX 中的图片过大，请压缩图片后再导入。");
    return id;
  }

  assets(): StageAsset[] {
    // Turned round from path to id, so if two paths share an id, the later path gives the name.
    const names = new Map([...this.idsByPath].map(([path, id]) => [id, path.split("/").at(-1)]));
    return this.images
      .list()
      .map(({ id, mimeType }) => ({ id, name: names.get(id) ?? "", mimeType, cached: true }));
  }
}

const paragraphBlock = ({ text, indented }: Paragraph) =>
  createBlock(indented ? "detail" : "point", literal(text));

const leftOut = (what: string) =>
  createBlock("aside", `（此处的${what}无法导入）`, { level: "caption" });

/**
 * The first row becomes the header. Line breaks inside a cell turn into spaces, since a Markdown
 * row must stay on one line, and a pipe is escaped unless a backslash already precedes it: "a|b"
 * becomes "a\|b".
 */
function markdownTable([header = [], ...rows]: string[][]): string {
  const cell = (text: string) =>
    literal(text)
      .replace(/\s+/g, " ")
      .replace(/(?<!\\)\|/g, "\\|");
  return [header.map(cell), header.map(() => "---"), ...rows.map((row) => row.map(cell))]
    .map((cells) => `| ${cells.join(" | ")} |`)
    .join("\n");
}

function blocksOf(
  item: SlideItem,
  slide: OfficePart,
  deck: OfficePackage,
  pictures: Pictures,
): DraftBlock[] {
  switch (item.kind) {
    case "text":
      return item.paragraphs.map(paragraphBlock);
    case "table":
      return [createBlock("evidence", markdownTable(item.rows))];
    case "diagram":
      // The slide holds only references to a diagram; its words are in the separate part that the
      // "dm" reference leads to.
      return paragraphsIn(deck.part(linkAt(slide, item.references, "dm"))?.xml).map(paragraphBlock);
    case "object":
      return [leftOut("图表或对象")];
    case "picture": {
      const link = linkAt(slide, item.blip, "embed");
      const assetId = link && pictures.idOf(link.path);
      // A note takes the place of a picture that cannot be used, so the gap stays visible in the
      // scene.
      return [assetId ? createBlock("image", "", { assetId }) : leftOut("图片格式")];
    }
  }
}

/**
 * Date, page number and similar placeholders were already dropped by itemsIn, so they do not end
 * up in the notes.
 */
function notesOf(slide: OfficePart, deck: OfficePackage): string {
  const page = deck.part(slide.links.find(({ kind }) => kind === "notesSlide"));
  const paragraphs = itemsIn(elementAt(page?.xml, "cSld")).flatMap((item) =>
    item.kind === "text" ? item.paragraphs : [],
  );
  return paragraphs.map(({ text }) => text).join("\n");
}

/**
 * Joins a title or chapter of several paragraphs into one line. Without an item it gives an empty
 * string, so a slide with no heading still gets a title block.
 */
const lineOf = (item: SlideItem | undefined) =>
  item?.kind === "text"
    ? item.paragraphs.map(({ text }) => text.replace(/\s+/g, " ")).join(" ")
    : "";

function sceneOf(slide: OfficePart, deck: OfficePackage, pictures: Pictures): DraftScene {
  const items = itemsOnSlide(slide.xml, elementAt(deck.main?.xml, "sldSz"));
  const heading = titleAmong(items);
  // A chapter shape that was itself chosen as the heading stays the title and is not used twice.
  const chapter = items.find((item) => item.kind === "text" && item.isChapter && item !== heading);
  const body = items
    .filter((item) => item !== heading && item !== chapter)
    .flatMap((item) => blocksOf(item, slide, deck, pictures));
  const isImage = ({ role }: DraftBlock) => role === "image";
  // A picture beside other content gives "evidence". A body of pictures alone, or one with none,
  // gives "thesis"; a table does not count as a picture.
  return createScene([createBlock("title", literalTitle(lineOf(heading))), ...body], {
    chapter: lineOf(chapter),
    layout: body.some(isImage) && !body.every(isImage) ? "evidence" : "thesis",
    speakerNotes: notesOf(slide, deck),
  });
}

/**
 * A slide without the attribute counts as shown.
 */
const isHidden = ({ xml }: OfficePart) => ["0", "false"].includes(xml.attributes.show ?? "");

/** One scene for each slide, in the deck's own order. Hidden slides become detours, which viewers cannot browse. */
export function readDeck(bytes: Uint8Array) {
  if (!isArchive(bytes)) throw unreadable(NOT_A_DECK);
  const deck = openOfficePackage(openArchive(bytes));
  const { main: presentation } = deck;
  // Other Office files are archives too, so the name of the main part's root element decides.
  if (presentation?.xml.name !== "presentation") throw unreadable(NOT_A_DECK);

  // The order comes from this list, not from the numbers in the slides' file names.
  const slides = elementsOf(elementAt(presentation.xml, "sldIdLst"), "sldId").map((entry) => {
    const slide = deck.part(linkAt(presentation, entry, "id"));
    if (!slide) throw unreadable("PPTX 文件不完整，有幻灯片无法读取。");
    return slide;
  });
  if (slides.length === 0) throw unreadable("这个 PPTX 文件里没有幻灯片。");

  // Shared by shown and hidden slides, so the size limit holds for the deck as a whole.
  const pictures = new Pictures(deck);
  const scenesOf = (chosen: OfficePart[]) => chosen.map((slide) => sceneOf(slide, deck, pictures));
  const storyline = {
    main: scenesOf(slides.filter((slide) => !isHidden(slide))),
    detours: scenesOf(slides.filter(isHidden)).map(
      (scene): DraftScene => ({ ...scene, hiddenSlide: true }),
    ),
  };
  return { storyline, assets: pictures.assets(), images: pictures.images.list() };
}
