/*
 * Turns scenes into slides whose text stays editable, on masters with real title and body
 * placeholders. For each scene subtitleOf decides the path: runs for a subtitle lead to a centred
 * cover, undefined to writeContent, which sets text, tables and pictures in columns below the
 * heading. Both paths begin with startSlide, which asks for a slide and fits the heading on it.
 * Text is measured before it is written, so sizes are chosen by height, and a long column goes on
 * to further slides.
 */
import {
  filterVisibleCanvasBlocks,
  getSceneStepCount,
  headingStyleOf,
  relationItemsOf,
  type StageBlock,
  type StageScene,
} from "@velmora/format";
import type { LayoutRect } from "@velmora/geometry";
import { flattenInlineSegments, type InlineSegment } from "@velmora/markdown";
import type PptxGenJS from "pptxgenjs";
import { layOutText, plainText } from "../../drawing/richText";
import { CHAPTER_SHAPE } from "../import/slide";
import { ALIGNMENTS, headingOf } from "./blockText";
import { colorsOf, type SceneColors } from "./colors";
import { writeDeck } from "./deck";
import { frameOf, paragraphRuns, SCRIPT_GAP, TEXT_BOX, writtenLines } from "./deckText";
import { layOutColumn, setParagraphs } from "./editableColumn";
import { type Paragraph, PartList } from "./editableParts";
import { bottomOf, box, fitInto } from "./items";
import type { ExportJob, SizedPicture } from "./job";
import { columnsOf } from "./pages";
import { SlideCanvas } from "./SlideCanvas";

const BODY: LayoutRect = { x: 72, y: 168, width: 1136, height: 504 };
const SUBTITLE: LayoutRect = { x: 160, y: 372, width: 960, height: 300 };
const COLUMN_GAP = 24;
const CAPTION_HEIGHT = 48;
const CHAPTER = { size: 22, height: 30 };
const RULE = { width: 64, height: 5 };
const SUBTITLE_SCALES = [2, 1.75, 1.5];

interface Layout {
  name: string;
  title: LayoutRect;
  /** Tried in turn. */
  titleSizes: number[];
}

const CONTENT: Layout = {
  name: "演说",
  title: { ...BODY, y: 68, height: 84 },
  titleSizes: [48, 44, 36, 32, 28, 22],
};
const COVER: Layout = {
  name: "标题",
  title: { ...BODY, y: 150, height: 180 },
  titleSizes: [72, 60, 48, 36, 28],
};

function placeholder(
  type: "title" | "body",
  rect: LayoutRect,
  more: Partial<PptxGenJS.PlaceholderProps>,
) {
  // The name equals the type, because addText finds a placeholder by its name. Options in more
  // come last and win.
  return {
    placeholder: { options: { name: type, type, ...frameOf(rect), margin: 0, ...more }, text: "" },
  };
}

/** Real placeholders, so that the outline view and other programs find each slide's title. */
const masters = (): PptxGenJS.SlideMasterProps[] => [
  {
    title: CONTENT.name,
    objects: [placeholder("title", CONTENT.title, { align: "left", valign: "middle" })],
  },
  {
    title: COVER.name,
    objects: [
      placeholder("title", COVER.title, { align: "center", valign: "bottom" }),
      placeholder("body", SUBTITLE, { align: "center", valign: "top" }),
    ],
  },
];

interface SceneWriter {
  scene: StageScene;
  job: ExportJob;
  colors: SceneColors;
  pictures: ReadonlyMap<string, SizedPicture>;
  addSlide(masterName: string): PptxGenJS.Slide;
}

/** A new slide with the scene's heading, in the largest type that fits, and its chapter. */
function startSlide({ scene, job, colors, addSlide }: SceneWriter, layout: Layout, suffix = "") {
  const canvas = new SlideCanvas(addSlide(layout.name), job, colors.theme);
  if (layout === COVER) canvas.addBackdrop();
  const style = headingStyleOf(scene);
  // On a cover, start means centre; any other alignment the heading asks for is kept.
  const align = layout === COVER && style.align === "start" ? "center" : ALIGNMENTS[style.align];
  const set = (segments: InlineSegment[], size: number, color: string) => {
    const look = { size, lineHeight: size * 1.25, color, bold: true, scriptGap: SCRIPT_GAP };
    const text = layOutText(segments, look, layout.title.width);
    const runs = paragraphRuns(writtenLines(text), { align, wash: colors.theme.wash });
    return { runs, height: text.height };
  };

  const heading = job.inOneLine([...flattenInlineSegments(headingOf(scene)), ...plainText(suffix)]);
  // Sizes are scaled before they are measured. At scale 1 a plain title of two lines needs 2 × 36
  // × 1.25 = 90 at size 36, over the 84 of CONTENT, but 80 at size 32, which is taken.
  const titles = layout.titleSizes.map((size) => set(heading, size * style.scale, colors.heading));
  // The largest size that fits wins; if none does, the smallest is written all the same.
  const title = titles.find(({ height }) => height <= layout.title.height) ?? titles.at(-1);
  canvas.slide.addText(title?.runs ?? [], { placeholder: "title" });
  if (scene.chapter) {
    // The cover's title stands on the bottom of its frame, so the chapter goes above the real
    // text: one line at 72 gives 330 - 90 = 240, and the chapter starts at 210. A content title's
    // frame has its top at 68, which puts the chapter at 38.
    const top = layout === COVER ? bottomOf(layout.title) - (title?.height ?? 0) : layout.title.y;
    const frame = frameOf({ ...BODY, y: top - CHAPTER.height, height: CHAPTER.height });
    const { runs } = set(plainText(scene.chapter), CHAPTER.size, colors.theme.accent);
    canvas.slide.addText(runs, { ...TEXT_BOX, ...frame, objectName: CHAPTER_SHAPE });
  }
  return canvas;
}

function partsOf(blocks: StageBlock[], { scene, job, colors }: SceneWriter): PartList {
  const list = new PartList(job, colors);
  blocks.forEach((block, index) => {
    list.addBlock(block, scene.layout === "sequence" ? index + 1 : undefined);
  });
  return list;
}

/** The talk's opening and its close are title slides, and so is a scene that is only a heading. */
function subtitleOf(writer: SceneWriter): PptxGenJS.TextProps[] | undefined {
  const { scene, job, colors } = writer;
  const blocks = filterVisibleCanvasBlocks(scene);
  // An empty list is truthy, so a scene with only a heading still becomes a cover.
  if (blocks.length === 0) return [];
  const { mainScenes } = job.route;
  // Compared by identity, so scene must be the very object in job.route. The last scene also has
  // to gather; the first needs no particular transition.
  const closes = scene === mainScenes.at(-1) && scene.transition === "gather";
  const isAtOnce = getSceneStepCount(scene) === 0;
  const isPlain =
    /^(?:thesis|sequence)$/.test(scene.layout) && !blocks.some(({ assetId }) => assetId);
  if (!((scene === mainScenes[0] || closes) && isAtOnce && isPlain)) return undefined;

  // A cover has room for just one text part; another kind or a second part sends the scene to
  // writeContent.
  const [part, ...others] = partsOf(blocks, writer).parts;
  if (part?.kind !== "text" || others.length > 0) return undefined;
  const centred = part.entries.map(
    ({ segments, look }): Paragraph => ({ segments, look: { ...look, align: "center" }, depth: 0 }),
  );
  return SUBTITLE_SCALES.map((scale) =>
    setParagraphs(centred, SUBTITLE.width, { scale, colors }),
  ).find(({ height }) => height <= SUBTITLE.height)?.runs;
}

function writeCover(writer: SceneWriter, subtitle: PptxGenJS.TextProps[]): void {
  const canvas = startSlide(writer, COVER);
  const x = BODY.x + (BODY.width - RULE.width) / 2;
  const rule = { x, y: bottomOf(COVER.title) + 16, ...RULE };
  canvas.addBox(box(rule, RULE.height / 2, writer.colors.theme.apricot));
  canvas.slide.addText(subtitle, { placeholder: "body" });
}

/** The pictures in a grid, each above its caption. */
async function addPictures(
  canvas: SlideCanvas,
  blocks: StageBlock[],
  area: LayoutRect,
  writer: SceneWriter,
) {
  // Aims at cells about 1.5 times as wide as high. Four pictures in 1136 by 504 give √6.01 = 2.45,
  // so 3 columns and 2 rows of about 379 by 252. With no blocks the sizes are not finite numbers,
  // but the loop then never runs.
  const across = Math.ceil(Math.sqrt((blocks.length * area.width) / area.height / 1.5));
  const columns = Math.min(blocks.length, across);
  const [width, height] = [area.width / columns, area.height / Math.ceil(blocks.length / columns)];
  for (const [index, block] of blocks.entries()) {
    const picture = writer.pictures.get(block.assetId ?? "");
    if (!picture) continue;
    const cell = {
      x: area.x + (index % columns) * width,
      y: area.y + Math.floor(index / columns) * height,
      width: width - 8,
    };
    // Takes at most half of the row. In a row of 252 the picture gets 252 - 8 - 48 = 196, and the
    // 6 between picture and caption fits into the 8 left free.
    const captionHeight = block.text ? Math.min(CAPTION_HEIGHT, height / 2) : 0;
    const rect = fitInto({ ...cell, height: height - 8 - captionHeight }, picture);
    canvas.addPicture(picture, rect, block.text);
    if (!block.text) continue;
    const caption = new PartList(writer.job, writer.colors);
    caption.addBlock({ ...block, align: "center" });
    const room = { ...cell, y: bottomOf(rect) + 6, height: captionHeight };
    for (const { draw } of layOutColumn(caption.parts, room, writer.colors).flat())
      await draw(canvas);
  }
}

async function writeContent(writer: SceneWriter): Promise<void> {
  const { scene, pictures, colors } = writer;
  const canvases = [startSlide(writer, CONTENT)];
  const canvasAt = (index: number) => {
    // Opened when first needed and shared by the columns: if the first column fills three slides
    // and the next one two, the next reuses the first two. Indexes come in ascending order, so
    // none is skipped.
    canvases[index] ??= startSlide(writer, CONTENT, "（续）");
    return canvases[index];
  };
  const isPicture = ({ assetId }: StageBlock) => pictures.has(assetId ?? "");

  for (const { area, blocks } of columnsOf(scene, BODY, COLUMN_GAP)) {
    const shown = blocks.filter(isPicture);
    // startSlide has already written the title. A block whose picture is not in the map stays here
    // and goes through addBlock like the text blocks.
    const list = partsOf(
      blocks.filter((block) => block.role !== "title" && !isPicture(block)),
      writer,
    );
    if (scene.layout === "relation")
      for (const relation of relationItemsOf(scene)) list.addRelation(relation);
    const isShared = shown.length > 0 && list.parts.length > 0;
    // Text goes left and pictures right: of 1136, each half gets (1136 - 24) / 2 = 556, and the
    // pictures start at 72 + 1136 - 556 = 652. Unshared, width is the whole area and the shift is
    // 0.
    const width = isShared ? (area.width - COLUMN_GAP) / 2 : area.width;
    for (const [index, placed] of layOutColumn(list.parts, { ...area, width }, colors).entries())
      for (const { draw } of placed) await draw(canvasAt(index));
    await addPictures(
      canvasAt(0),
      shown,
      { ...area, x: area.x + area.width - width, width },
      writer,
    );
  }
}

/** A slide for each scene, or more where its text would get too small: ordinary boxes and tables. */
export function writeEditableDeck(job: ExportJob) {
  return writeDeck(
    job,
    async (scene, addSlide, pictures) => {
      const writer = { scene, job, colors: colorsOf(job.stage, scene), pictures, addSlide };
      const subtitle = subtitleOf(writer);
      if (subtitle) writeCover(writer, subtitle);
      else await writeContent(writer);
    },
    masters(),
  );
}
