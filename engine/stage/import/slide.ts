import { cleanText } from "../../files/text";
import { descendantsOf, elementAt, elementsOf, textOf, type XmlElement } from "../../files/xml";

export interface Paragraph {
  text: string;
  indented: boolean;
}

/** What a slide holds, in the order of its shapes. */
export type SlideItem =
  | {
      kind: "text";
      placeholder: string | undefined;
      isChapter: boolean;
      paragraphs: Paragraph[];
      fontSize: number;
    }
  | { kind: "table"; rows: string[][] }
  | { kind: "picture"; blip: XmlElement | undefined }
  | { kind: "diagram"; references: XmlElement }
  | { kind: "object" };

/**
 * Tells a scene's chapter from its points when an exported deck comes back. In others' decks a shape
 * that is called "章节" may well be the list of contents.
 */
export const CHAPTER_SHAPE = "澜栖章节";

/** Placeholders that repeat on every slide and say nothing about this one. */
const FURNITURE = ["dt", "ftr", "hdr", "sldNum", "sldImg"];

export function paragraphsIn(parent: XmlElement | undefined): Paragraph[] {
  return descendantsOf(parent, "p").flatMap((paragraph) => {
    const runs = elementsOf(paragraph).map((run) =>
      run.name === "br" ? "\n" : descendantsOf(run, "t").map(textOf).join(""),
    );
    const text = cleanText(runs.join("").replace(/_x000B_|\v/g, "\n")).trim();
    return text
      ? [{ text, indented: Number(elementAt(paragraph, "pPr")?.attributes.lvl) > 0 }]
      : [];
  });
}

function textItem(shape: XmlElement): SlideItem[] {
  const mark = elementAt(shape, "nvSpPr", "nvPr", "ph");
  const placeholder = mark && (mark.attributes.type ?? "body");
  const paragraphs = paragraphsIn(elementAt(shape, "txBody"));
  if (paragraphs.length === 0 || FURNITURE.includes(placeholder ?? "")) return [];
  const fontSize = descendantsOf(shape, "rPr").reduce(
    (largest, { attributes }) => Math.max(largest, Number(attributes.sz) || 0),
    0,
  );
  const isChapter = elementAt(shape, "nvSpPr", "cNvPr")?.attributes.name === CHAPTER_SHAPE;
  return [{ kind: "text", placeholder, isChapter, paragraphs, fontSize }];
}

function tableItem(table: XmlElement): SlideItem[] {
  const cellText = (cell: XmlElement) =>
    paragraphsIn(cell)
      .map(({ text }) => text)
      .join(" ");
  const rows = elementsOf(table, "tr").map((row) => elementsOf(row, "tc").map(cellText));
  return rows.flat().some(Boolean) ? [{ kind: "table", rows }] : [];
}

export function itemsIn(element: XmlElement | undefined): SlideItem[] {
  switch (element?.name) {
    case undefined:
      return [];
    case "sp":
      return textItem(element);
    case "tbl":
      return tableItem(element);
    case "pic":
      return [{ kind: "picture", blip: descendantsOf(element, "blip")[0] }];
    case "relIds":
      return [{ kind: "diagram", references: element }];
    case "chart":
    case "oleObj": {
      // An embedded object may bring a picture of itself.
      const pictures = elementsOf(element).flatMap(itemsIn);
      return pictures.length > 0 ? pictures : [{ kind: "object" }];
    }
    case "AlternateContent":
      // The same shape in several forms, of which one is enough.
      return (
        elementsOf(element)
          .map(itemsIn)
          .find((items) => items.length > 0) ?? []
      );
    default:
      return elementsOf(element).flatMap(itemsIn);
  }
}

/** Decks park shapes beside a slide to fly them in on the next. Nobody sees them on this one. */
export function itemsOnSlide(slide: XmlElement, slideSize: XmlElement | undefined): SlideItem[] {
  const isParked = (shape: XmlElement) => {
    const frame = elementAt(shape, "spPr", "xfrm");
    const measure = (element: XmlElement | undefined, name: string) =>
      Number(element?.attributes[name]);
    return ["x", "y"].some((axis) => {
      const start = measure(elementAt(frame, "off"), axis);
      return (
        start >= measure(slideSize, `c${axis}`) ||
        start + measure(elementAt(frame, "ext"), `c${axis}`) < 0
      );
    });
  };
  return elementsOf(elementAt(slide, "cSld", "spTree"))
    .filter((shape) => !isParked(shape))
    .flatMap(itemsIn);
}

/** The title placeholder, or on a slide made without placeholders the largest type. */
export function titleAmong(items: SlideItem[]) {
  const texts = items.filter((item) => item.kind === "text");
  const marked = texts.find(
    ({ placeholder }) => placeholder === "title" || placeholder === "ctrTitle",
  );
  const headlines = texts.filter(
    ({ placeholder, paragraphs }) =>
      !placeholder && paragraphs.length <= 2 && /\p{L}/u.test(paragraphs[0]?.text ?? ""),
  );
  return marked ?? headlines.sort((a, b) => b.fontSize - a.fontSize)[0];
}
