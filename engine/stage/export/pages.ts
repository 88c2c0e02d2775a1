import {
  blockStatesAt,
  clampColumnRatio,
  DIMMED_BLOCK_OPACITY,
  filterVisibleCanvasBlocks,
  getSceneStepCount,
  headingStyleOf,
  placeOnFreeCanvas,
  relationItemsOf,
  type StageBlock,
  type StageScene,
  splitColumns,
  UNTITLED_SCENE,
  usesFreeCanvas,
} from "@velmora/format";
import type { LayoutRect } from "@velmora/geometry";
import { clampText } from "../../drawing/wrap";
import {
  ALIGNMENTS,
  type BoxItem,
  blockCard,
  bottomOf,
  type Card,
  type CardStyle,
  type PageItem,
  relationCard,
  type Slot,
  textItem,
} from "./cards";
import { colorsOf, flatten, type SceneColors } from "./colors";
import type { ExportJob, SizedPicture } from "./job";
import { plain } from "./paragraphs";

export const PAGE = { width: 1280, height: 720 };
export const BODY: LayoutRect = { x: 72, y: 160, width: 1136, height: 500 };
export const COLUMN_GAP = 24;
const CARD_GAP = 9;
const TITLE_SIZES = [44, 36, 28];

/** Tried in turn until the body fits. Small type also flows into further columns. */
export const FITS = [1.7, 1.5, 1.35, 1.2, 1.05, 0.9, 0.8, 0.7, 0.6, 0.5, 0.4, 0.3].flatMap(
  (scale) => (scale > 1.1 ? [1] : [1, 2, 3]).map((flows) => ({ scale, flows })),
);

export type Fit = (typeof FITS)[number];
export const TIGHTEST_FIT: Fit = { scale: 0.3, flows: 3 };

export interface Page {
  background: string;
  items: PageItem[];
}

/** The type size at which the title takes one line, or else two lines of the smallest. */
export function fitTitle(scene: StageScene) {
  const { align, scale } = headingStyleOf(scene);
  const text = scene.title.replace(/\s+/g, " ") || UNTITLED_SCENE;
  const linesAt = (size: number) => clampText(text, size * scale, BODY.width, 2);
  const size = TITLE_SIZES.find((size) => linesAt(size).length === 1) ?? 28;
  return { size: size * scale, text, lines: linesAt(size), align: ALIGNMENTS[align] };
}

function headingOf(scene: StageScene, colors: SceneColors): PageItem[] {
  const { size, lines, align } = fitTitle(scene);
  const title = textItem({ ...BODY, y: 76 }, lines.map(plain), {
    size,
    lineHeight: lines.length > 1 ? 36 : 64,
    color: colors.heading,
    align,
    bold: true,
  });
  const [chapter] = clampText(scene.chapter ?? "", 18, BODY.width);
  if (!chapter) return [title];
  const style = { size: 18, lineHeight: 28, color: colors.theme.accent, align, bold: true };
  return [title, textItem({ ...BODY, y: 46 }, [plain(chapter)], style)];
}

/** The body's columns, each with its share of the page. */
export function columnsOf(scene: StageScene): { area: LayoutRect; blocks: StageBlock[] }[] {
  const body = filterVisibleCanvasBlocks(scene);
  const columns = splitColumns(scene.layout, body);
  const isLone = scene.layout === "evidence" && !(columns?.main.length && columns.side.length);
  if (!columns || isLone) return [{ area: BODY, blocks: body }];
  const width = (BODY.width - COLUMN_GAP) * clampColumnRatio(scene.columnRatio);
  const taken = width + COLUMN_GAP;
  return [
    { area: { ...BODY, width }, blocks: columns.main },
    { area: { ...BODY, x: BODY.x + taken, width: BODY.width - taken }, blocks: columns.side },
  ];
}

/** Stacks cards down the area, going on beside them while it has another of its `flows` left. */
function stack(
  makers: ((slot: Slot) => Card)[],
  area: LayoutRect,
  flows: number,
  gap: number,
): Card[] {
  const width = (area.width - gap * (flows - 1)) / flows;
  let [flow, y] = [0, area.y];
  return makers.map((make) => {
    const place = () => make({ x: area.x + flow * (width + gap), y, width });
    let card = place();
    if (bottomOf(card.frame) > bottomOf(area) && y > area.y && flow < flows - 1) {
      [flow, y] = [flow + 1, area.y];
      card = place();
    }
    y = bottomOf(card.frame) + gap;
    return card;
  });
}

function cardsInColumns(scene: StageScene, style: CardStyle, flows: number): Card[] {
  const relations = scene.layout === "relation" ? relationItemsOf(scene) : [];
  return columnsOf(scene).flatMap(({ area, blocks }) => {
    const own = { ...style, pictureHeight: style.pictureHeight * (blocks.length === 1 ? 2 : 1) };
    const makers = blocks.map(
      (block, index) => (slot: Slot) =>
        blockCard(block, slot, own, scene.layout === "sequence" ? index + 1 : undefined),
    );
    const panel =
      relations.length > 0 ? [(slot: Slot) => relationCard(relations, slot, style)] : [];
    return stack([...makers, ...panel], area, flows, CARD_GAP * style.scale);
  });
}

function cardsOnCanvas(body: StageBlock[], style: CardStyle): Card[] {
  return body.map((block) => {
    const { left, top, width } = placeOnFreeCanvas(block, BODY);
    return blockCard(
      block,
      { x: BODY.x + left, y: BODY.y + top, width },
      { ...style, pictureHeight: style.pictureHeight / 2 },
    );
  });
}

/** A scene laid out once for all its steps, so that nothing moves from one page to the next. */
export class ScenePages {
  private readonly colors: SceneColors;
  private readonly body: StageBlock[];
  private readonly cards: Card[] = [];

  constructor(
    private readonly scene: StageScene,
    job: ExportJob,
    pictures: ReadonlyMap<string, SizedPicture>,
  ) {
    this.colors = colorsOf(job.stage, scene);
    this.body = filterVisibleCanvasBlocks(scene);
    const texts = new Map(this.body.map((block) => [block, job.paragraphsOf(block)]));
    const paragraphsOf = (block: StageBlock) => texts.get(block) ?? [];

    for (const { scale, flows } of FITS) {
      const style = {
        scale,
        colors: this.colors,
        pictureHeight: 130 * scale,
        paragraphsOf,
        pictures,
      };
      this.cards = usesFreeCanvas(scene.layout, this.body)
        ? cardsOnCanvas(this.body, style)
        : cardsInColumns(scene, style, flows);
      if (this.cards.every(({ frame }) => bottomOf(frame) <= bottomOf(BODY) + 1)) return;
    }
    job.omissions.add(`「${scene.title || UNTITLED_SCENE}」的内容超出了一页，请先拆幕再导出。`);
  }

  /** Everything shown, and nothing singled out. */
  complete(): Page {
    return this.pageOf(this.cards.flatMap(({ frame, items }) => [frame, ...items]));
  }

  steps(): Page[] {
    return Array.from({ length: getSceneStepCount(this.scene) + 1 }, (_, step) =>
      this.pageOf(this.cards.flatMap((card) => this.itemsAt(step, card))),
    );
  }

  private itemsAt(step: number, { block, frame, items }: Card): PageItem[] {
    if (!block) return [frame, ...items];
    const { shown, emphasized, focused, dimmed } = blockStatesAt(this.body, step)(block);
    const { accent, accentSoft, background } = this.colors.theme;
    const lit: BoxItem = {
      ...frame,
      ...(emphasized && { fill: accentSoft }),
      ...(focused && { stroke: accent, strokeWidth: 3 }),
    };
    if (!shown) return [];
    if (!dimmed) return [lit, ...items];
    const fade = (color: string) => flatten(color, background, DIMMED_BLOCK_OPACITY);
    return [lit, ...items].map((item) => {
      if (item.kind === "text") return { ...item, color: fade(item.color) };
      return item.kind === "box"
        ? { ...item, fill: fade(item.fill), stroke: item.stroke && fade(item.stroke) }
        : item;
    });
  }

  private pageOf(items: PageItem[]): Page {
    return {
      background: this.colors.theme.background,
      items: [...headingOf(this.scene, this.colors), ...items],
    };
  }
}
