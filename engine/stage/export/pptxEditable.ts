import { relationItemsOf, type StageBlock, type StageScene, stageBlockType } from "@velmora/format";
import type { LayoutRect } from "@velmora/geometry";
import type PptxGenJS from "pptxgenjs";
import { cleanText } from "../../files/text";
import { ALIGNMENTS, describeRelation, fitInto } from "./cards";
import { colorsOf, type SceneColors } from "./colors";
import { addPicture, colorOf, frameOf, points, runsOf, TEXT_BOX, writeDeck } from "./deck";
import { type ExportJob, MISSING_PICTURE, type SizedPicture } from "./job";
import { BODY, COLUMN_GAP, columnsOf, fitTitle } from "./pages";
import { lineCountOf, type Paragraph, plain, prefixed } from "./paragraphs";

const SCALES = [1.9, 1.7, 1.5, 1.3, 1.1, 0.9, 0.7, 0.5];
const BULLET_INDENT = 32;
const CAPTION_HEIGHT = 36;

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
    if (index > 0) return { paragraph, size: fontSize, style };
    const isBulleted = block.role === "point" && !number && style.align === "left";
    return {
      paragraph: number ? prefixed(`${number}. `, paragraph) : paragraph,
      size: fontSize,
      style: {
        ...style,
        paraSpaceBefore: 8,
        bullet: isBulleted && { indent: points(BULLET_INDENT) },
      },
    };
  });
}

/** One text box, in the largest type at which everything fits. */
function addTexts(slide: PptxGenJS.Slide, entries: Entry[], area: LayoutRect): void {
  const heightAt = (scale: number) =>
    entries.reduce(
      (sum, { paragraph, size }) =>
        sum +
        11 +
        lineCountOf(paragraph, size * scale, area.width - BULLET_INDENT) * size * scale * 1.4,
      0,
    );
  const scale =
    SCALES.find((candidate) => heightAt(candidate) <= area.height) ?? Math.min(...SCALES);
  const runs = entries.flatMap(({ paragraph, size, style }) =>
    runsOf(paragraph, area.width, { ...style, fontSize: points(size * scale) }),
  );
  slide.addText(runs, { ...TEXT_BOX, ...frameOf(area), isTextBox: true, fit: "shrink" });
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
    style: { color: colorOf(colors.theme.accent), paraSpaceBefore: 8 },
  }));

  for (const { area, blocks } of columnsOf(scene)) {
    const shown = blocks.flatMap((block) => {
      const picture = pictures.get(block.assetId ?? "");
      return picture
        ? [{ picture, text: block.text, caption: block.text ? entriesOf(block, job, colors) : [] }]
        : [];
    });
    const texts = blocks
      .filter(({ assetId }) => !pictures.has(assetId ?? ""))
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
      const { theme } = colorsOf(job.stage, scene);
      const { size, text } = fitTitle(scene);
      const slide = deck.addSlide({ masterName: MASTER.title });
      slide.background = { color: colorOf(theme.background) };
      const title = {
        text: cleanText(text),
        options: {
          fontSize: points(size),
          bold: true,
          color: colorOf(theme.ink),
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
