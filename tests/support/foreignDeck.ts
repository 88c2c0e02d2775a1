// A small deck with the quirks that real ones have.
import { ONE_PIXEL_PNG, zipOf } from "./foreignFiles";

const STRICT = "http://purl.oclc.org/ooxml/officeDocument/relationships";

/**
 * Writes one relationship per tuple: ["p", "image", "../media/my%20logo.png"] becomes Id "p", a
 * Type that ends in "/image", and that Target.
 */
const links = (...entries: [id: string, kind: string, target: string][]) =>
  `<Relationships>${entries.map(([id, kind, target]) => `<Relationship Id="${id}" Type="${STRICT}/${kind}" Target="${target}"/>`).join("")}</Relationships>`;

/**
 * The size is in hundredths of a point, so the default 1800 means 18 pt and 4000 means 40 pt.
 */
const paragraph = (text: string, size = 1800) =>
  `<a:p><a:r><a:rPr sz="${size}"/><a:t>${text}</a:t></a:r></a:p>`;

/**
 * An empty `placeholder` leaves out the `p:ph` element, which makes the shape an ordinary one.
 */
const shape = (paragraphs: string, { placeholder = "", x = 0 } = {}) =>
  `<p:sp><p:nvSpPr><p:nvPr>${placeholder && `<p:ph type="${placeholder}"/>`}</p:nvPr></p:nvSpPr>
    <p:spPr><a:xfrm><a:off x="${x}" y="0"/><a:ext cx="10" cy="10"/></a:xfrm></p:spPr><p:txBody>${paragraphs}</p:txBody></p:sp>`;

const slide = (shapes: string[], attributes = "") =>
  `<p:sld ${attributes}><p:cSld><p:spTree>${shapes.join("")}</p:spTree></p:cSld></p:sld>`;

const row = (...cells: string[]) =>
  `<a:tr>${cells.map((cell) => `<a:tc><a:txBody>${paragraph(cell)}</a:txBody></a:tc>`).join("")}</a:tr>`;

/**
 * The slides are shown in the order b, c, a, which the relationships resolve to slide2, slide3 and
 * slide1, so file names do not give the order. Targets are partly absolute and partly relative,
 * and "my%20logo.png" must be decoded to find its entry. Slide3 is hidden by show="0". On slide1
 * the largest text, at 60 pt, starts at x 200 although the slide is 100 wide, so the 40 pt text is
 * the largest one in view. The "|" and "*" in the texts are plain characters that also mean
 * something in Markdown.
 */
export const DECK_FILES = {
  "_rels/.rels": links(["r", "officeDocument", "/ppt/presentation.xml"]),
  "ppt/presentation.xml": `<p:presentation><p:sldIdLst><p:sldId id="1" r:id="b"/><p:sldId id="2" r:id="c"/><p:sldId id="3" r:id="a"/></p:sldIdLst><p:sldSz cx="100" cy="100"/></p:presentation>`,
  "ppt/_rels/presentation.xml.rels": links(
    ["a", "slide", "slides/slide1.xml"],
    ["b", "slide", "/ppt/slides/slide2.xml"],
    ["c", "slide", "slides/slide3.xml"],
  ),
  "ppt/slides/slide2.xml": slide([
    shape(paragraph("开场"), { placeholder: "title" }),
    `<p:grpSp>${shape(paragraph("2 *乘* 3"))}</p:grpSp>`,
    shape(paragraph("7"), { placeholder: "sldNum" }),
    `<p:pic><p:blipFill><a:blip r:embed="p"/></p:blipFill></p:pic>`,
  ]),
  "ppt/slides/_rels/slide2.xml.rels": links(
    ["p", "image", "../media/my%20logo.png"],
    ["n", "notesSlide", "../notesSlides/notesSlide9.xml"],
  ),
  "ppt/notesSlides/notesSlide9.xml": slide([shape(paragraph("先问好"), { placeholder: "body" })]),
  "ppt/media/my logo.png": ONE_PIXEL_PNG,
  "ppt/slides/slide3.xml": slide([shape(paragraph("备用"))], 'show="0"'),
  "ppt/slides/slide1.xml": slide([
    shape(paragraph("画外", 6000), { x: 200 }),
    `<p:graphicFrame><a:tbl>${row("项", "值")}${row("a|b", "1")}</a:tbl></p:graphicFrame>`,
    shape(paragraph("数据", 4000)),
  ]),
};

export const DECK = zipOf(DECK_FILES);
