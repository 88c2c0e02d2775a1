import { relationItemsOf, type StageBlock, type StageScene, stageBlockType } from "@velmora/format";
import type { LayoutRect } from "@velmora/geometry";
import type PptxGenJS from "pptxgenjs";
import { cleanText } from "../../files/text";
import { ALIGNMENTS, describeRelation, fitInto } from "./cards";
import { colorsOf, type SceneColors } from "./colors";
import { addPicture, colorOf, frameOf, points, runsOf, TEXT_BOX, writeDeck } from "./deck";
import { type ExportJob, MISSING_PICTURE, type SizedPicture } from "./job";
import { BODY, COLUMN_GAP, columnsOf, FITS, type Fit, fitTitle, TIGHTEST_FIT } from "./pages";
import { lineCountOf, type Paragraph, plain, prefixed } from "./paragraphs";

const LINE_SPACING = 1.35;
const PARAGRAPH_GAP = 7;
const BULLET_INDENT = 32;
const CAPTION_HEIGHT = 48;

/** A real title placeholder, so that the outline view and other programs find each slide's title. */
const MASTER: PptxGenJS.SlideMasterProps = {
  title: "演说",
  objects: [
    {
      placeholder: {
        options: {
          name: "title",
          type: "title",
          ...frameOf({ ...BODY, y: 72, height: 76 }),
          margin: 0,
          align: "left",
          valign: "middle",
        },
        text: "",
      },
    },
  ],
};

interface Entry {
  paragraph: Paragraph;
  /** At the screen's scale. */
  size: number;
  style: PptxGenJS.TextPropsOptions;
}

function entriesOf(
  block: StageBlock,
  job: ExportJob,
  colors: SceneColors,
  number?: number,
): Entry[] {
  const { fontSize, fontWeight, italic } = stageBlockType(block);
  const written = job.paragraphsOf(block);
  const paragraphs =
    written.length === 0 && block.role === "image" ? [plain(MISSING_PICTURE)] : written;
  const style = {
    color: colorOf(colors.textOf(block)),
    bold: fontWeight !== "500",
    italic,
    align: ALIGNMENTS[block.align ?? "start"],
  };
  return paragraphs.map((paragraph, index) => {
    if (block.role === "detail")
      return { paragraph: prefixed("\u3000\u3000", paragraph), size: fontSize, style };
    if (index > 0) return { paragraph, size: fontSize, style };
    const isBulleted = block.role === "point" && !number && style.align === "left";
    return {
      paragraph: number ? prefixed(`${number}. `, paragraph) : paragraph,
      size: fontSize,
      style: { ...style, bullet: isBulleted && { indent: points(BULLET_INDENT) } },
    };
  });
}

function heightOf(entries: Entry[], scale: number, width: number): number {
  const heights = entries.map(
    ({ paragraph, size }) =>
      lineCountOf(paragraph, size * scale, width - BULLET_INDENT) * size * scale * LINE_SPACING,
  );
  return heights.reduce((sum, height) => sum + height + PARAGRAPH_GAP * scale, 0);
}

/** The entries dealt in order into boxes side by side. */
function boxesOf(entries: Entry[], area: LayoutRect, count: number) {
  const width = area.width / count;
  const share = Math.ceil(entries.length / count);
  return Array.from({ length: Math.ceil(entries.length / share) }, (_, index) => ({
    area: { ...area, x: area.x + index * width, width },
    entries: entries.slice(index * share, (index + 1) * share),
  }));
}

/** In the largest type at which everything fits. */
function addTexts(slide: PptxGenJS.Slide, entries: Entry[], area: LayoutRect): void {
  const fits = ({ scale, flows }: Fit) =>
    boxesOf(entries, area, flows).every(
      (box) => heightOf(box.entries, scale, box.area.width) <= area.height,
    );
  const { scale, flows } = FITS.find(fits) ?? TIGHTEST_FIT;
  for (const box of boxesOf(entries, area, flows)) {
    const runs = box.entries.flatMap(({ paragraph, size, style }) =>
      runsOf(paragraph, box.area.width, {
        ...style,
        fontSize: points(size * scale),
        paraSpaceAfter: points(PARAGRAPH_GAP * scale),
      }),
    );
    slide.addText(runs, { ...TEXT_BOX, ...frameOf(box.area), isTextBox: true, fit: "shrink" });
  }
}

/** The pictures in a grid, each above its caption. */
function addPictures(
  slide: PptxGenJS.Slide,
  shown: { picture: SizedPicture; caption: Entry[]; text: string }[],
  area: LayoutRect,
): void {
  const across = Math.ceil(Math.sqrt((shown.length * area.width) / area.height / 1.5));
  const columns = Math.min(shown.length, across);
  const [width, height] = [area.width / columns, area.height / Math.ceil(shown.length / columns)];
  shown.forEach(({ picture, caption, text }, index) => {
    const cell = {
      x: area.x + (index % columns) * width,
      y: area.y + Math.floor(index / columns) * height,
      width: width - 8,
    };
    const captionHeight = caption.length > 0 ? Math.min(CAPTION_HEIGHT, height / 2) : 0;
    const rect = fitInto({ ...cell, height: height - 8 - captionHeight }, picture);
    addPicture(slide, picture, rect, text);
    if (caption.length > 0)
      addTexts(slide, caption, { ...cell, y: rect.y + rect.height + 6, height: captionHeight });
  });
}

function addBody(
  slide: PptxGenJS.Slide,
  scene: StageScene,
  job: ExportJob,
  pictures: ReadonlyMap<string, SizedPicture>,
): void {
  const colors = colorsOf(job.stage, scene);
  const relations = (scene.layout === "relation" ? relationItemsOf(scene) : []).map((relation) => ({
    paragraph: plain(describeRelation(relation)),
    size: 15,
    style: { color: colorOf(colors.theme.accent) },
  }));

  for (const { area, blocks } of columnsOf(scene)) {
    const shown = blocks.flatMap((block) => {
      const picture = pictures.get(block.assetId ?? "");
      return picture
        ? [{ picture, text: block.text, caption: block.text ? entriesOf(block, job, colors) : [] }]
        : [];
    });
    const texts = blocks
      .filter(({ role, assetId }) => role !== "title" && !pictures.has(assetId ?? ""))
      .flatMap((block, index) =>
        entriesOf(block, job, colors, scene.layout === "sequence" ? index + 1 : undefined),
      )
      .concat(relations);
    const width = shown.length > 0 && texts.length > 0 ? (area.width - COLUMN_GAP) / 2 : area.width;
    if (texts.length > 0) addTexts(slide, texts, { ...area, width });
    if (shown.length > 0)
      addPictures(slide, shown, { ...area, x: area.x + area.width - width, width });
  }
}

/** One slide for each scene: a title, and ordinary text boxes with bullets. */
export function writeEditableDeck(job: ExportJob) {
  return writeDeck(
    job,
    (deck, scene, pictures) => {
      const { theme, heading } = colorsOf(job.stage, scene);
      const { size, text, align } = fitTitle(scene);
      const slide = deck.addSlide({ masterName: MASTER.title });
      slide.background = { color: colorOf(theme.background) };
      const title = {
        text: cleanText(text),
        options: {
          fontSize: points(size),
          bold: true,
          color: colorOf(heading),
          align,
          lang: TEXT_BOX.lang,
        },
      };
      slide.addText([title], { placeholder: "title" });
      if (scene.chapter) {
        const frame = frameOf({ ...BODY, y: 46, height: 28 });
        slide.addText(cleanText(scene.chapter), {
          ...TEXT_BOX,
          ...frame,
          isTextBox: true,
          align,
          fontSize: points(18),
          bold: true,
          color: colorOf(theme.accent),
        });
      }
      addBody(slide, scene, job, pictures);
      return [slide];
    },
    [MASTER],
  );
}
