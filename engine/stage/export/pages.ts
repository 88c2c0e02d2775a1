/*
 * Fits a scene onto a fixed page and derives the pages for its steps. The layout is worked out in
 * unzoomed units: heading first, then cards in the height that remains, either on a free canvas or
 * in columns. The constructor repeats this with smaller and smaller zooms until the result fits,
 * and keeps that one layout. The pages differ only in which cards they show and how those are
 * coloured, and each carries the zoom and origin that bring its items into place.
 */
import {
  blockStatesAt,
  clampColumnRatio,
  DIMMED_BLOCK_OPACITY,
  filterVisibleCanvasBlocks,
  getSceneStepCount,
  isTitleCard,
  placeOnFreeCanvas,
  relationItemsOf,
  SLIDE,
  type StageBlock,
  type StageScene,
  splitColumns,
  usesFreeCanvas,
} from "@velmora/format";
import type { LayoutRect } from "@velmora/geometry";
import { mapOutline, parseOutline, type Stroke } from "../../drawing/outline";
import { markdownOf, plainHeadingOf } from "./blockText";
import { blockCard, type Card, type CardStyle, headingItems, relationCard } from "./cards";
import { colorsOf, type SceneColors } from "./colors";
import { around, below, bottomOf, box, type PageItem, type Slot } from "./items";
import type { ExportJob, SizedPicture } from "./job";

export const PAGE = { width: 1280, height: 720 };
/** Where a scene may lie on its page. */
const ROOM: LayoutRect = { x: 100, y: 44, width: 1080, height: 632 };
const FULL_ZOOM = ROOM.width / SLIDE.width;
const BACKDROP_SHARE = 0.22;

const HEADING_GAP = 18;
const COLUMN_GAP = 12;
const CARD_GAP = 10;
const PICTURE_HEIGHT = { usual: 184, lone: 260, free: 110 };
const LEAST_FREE_HEIGHT = 300;

/** Tried in turn until the scene fits. Small type also flows into further columns. */
const FITS = [FULL_ZOOM, 1.4, 1.3, 1.2, 1.1, 1, 0.9, 0.8, 0.7, 0.6, 0.5, 0.4].flatMap((zoom) =>
  (zoom > 1 ? [1] : [1, 2, 3]).map((flows) => ({ zoom, flows })),
);
/**
 * The last resort, taken without a check when nothing in the list fits. From zoom 1 down, the list
 * tries one, two and three flows before it shrinks the type further.
 */
const TIGHTEST_FIT = { zoom: 0.3, flows: 3 };

type Fit = typeof TIGHTEST_FIT;

/** Items are enlarged by `zoom`, and their origin lies at `x`, `y` on the page. */
export interface Placement {
  x: number;
  y: number;
  zoom: number;
}

export interface Page extends Placement {
  theme: SceneColors["theme"];
  items: PageItem[];
}

/** The player's waves along the bottom of a page. */
export function backdropOutlines(): Stroke[][] {
  const { paths, width, height } = SLIDE.waves;
  // The waves are squeezed into the bottom 22% of the page: y = 0 lands at 720 * 0.78 = 561.6, and
  // y = height lands on the lower edge at 720.
  return paths.map((d) =>
    mapOutline(parseOutline(d), ([x, y]) => [
      (x / width) * PAGE.width,
      PAGE.height * (1 - BACKDROP_SHARE * (1 - y / height)),
    ]),
  );
}

/** The body's columns, each with its share of the area. */
export function columnsOf(scene: StageScene, area: LayoutRect, gap: number) {
  const body = filterVisibleCanvasBlocks(scene);
  const columns = splitColumns(scene.layout, body);
  const isLone = scene.layout === "evidence" && !(columns?.main.length && columns.side.length);
  // An evidence scene with one column empty uses the whole area instead of leaving half of it
  // blank.
  if (!columns || isLone) return [{ area, blocks: body }];
  // The ratio divides what is left after the gap. For a width of 1080, a gap of 12 and a ratio of
  // 0.6, the main column gets 640.8 and the side column 1080 - 652.8 = 427.2.
  const width = (area.width - gap) * clampColumnRatio(scene.columnRatio);
  const taken = width + gap;
  return [
    { area: { ...area, width }, blocks: columns.main },
    { area: { ...area, x: area.x + taken, width: area.width - taken }, blocks: columns.side },
  ];
}

/** Stacks cards down the area, going on beside them while it has another of its `flows` left. */
function stack(makers: ((slot: Slot) => Card)[], area: LayoutRect, flows: number): Card[] {
  const width = (area.width - CARD_GAP * (flows - 1)) / flows;
  let [flow, y] = [0, area.y];
  return makers.map((make) => {
    // Reads flow and y afresh at each call, so that calling it again after they change lays the
    // card out in its new place.
    const place = () => make({ x: area.x + flow * (width + CARD_GAP), y, width });
    let card = place();
    // A card moves on only if it overflows, isn't the first in its flow, and another flow is left.
    // One that is too tall by itself therefore stays at the top instead of leaving an empty flow
    // behind. In the last flow cards may run past the area, which the fit check then notices.
    if (bottomOf(card.frame) > bottomOf(area) && y > area.y && flow < flows - 1) {
      [flow, y] = [flow + 1, area.y];
      card = place();
    }
    y = bottomOf(card.frame) + CARD_GAP;
    return card;
  });
}

function cardsInColumns(scene: StageScene, body: LayoutRect, style: CardStyle, flows: number) {
  const relations = scene.layout === "relation" ? relationItemsOf(scene) : [];
  return columnsOf(scene, body, COLUMN_GAP).flatMap(({ area, blocks }) => {
    // A block alone in its column gets the taller picture; the relation panel doesn't count as a
    // block here.
    const own = blocks.length === 1 ? { ...style, pictureHeight: PICTURE_HEIGHT.lone } : style;
    const makers = blocks.map(
      (block, index) => (slot: Slot) =>
        blockCard(block, slot, own, scene.layout === "sequence" ? index + 1 : undefined),
    );
    const panel =
      relations.length > 0 ? [(slot: Slot) => relationCard(relations, slot, style)] : [];
    return stack([...makers, ...panel], area, flows);
  });
}

function cardsOnCanvas(blocks: StageBlock[], body: LayoutRect, style: CardStyle): Card[] {
  // A tall heading can leave little or no height for the body. The canvas keeps at least 300 all
  // the same, and the overflow then makes this fit fail.
  const canvas = { ...body, height: Math.max(LEAST_FREE_HEIGHT, body.height) };
  const cards = blocks.map((block) => {
    const { left, top, width } = placeOnFreeCanvas(block, canvas);
    const slot = { x: body.x + left, y: body.y + top, width };
    return blockCard(block, slot, { ...style, pictureHeight: PICTURE_HEIGHT.free });
  });
  const { surfaceAlt, border } = style.colors.theme;
  // The canvas itself goes first as a card without a block, so it lies under the others and no
  // step hides or dims it.
  return [{ frame: box(canvas, 16, surfaceAlt, border), items: [] }, ...cards];
}

function layOut(scene: StageScene, style: CardStyle, { zoom, flows }: Fit) {
  // Dividing by the zoom gives the layout more room instead of smaller type: at 0.5 the slot is
  // 2160 wide, and the page later halves everything.
  const slot = { x: 0, y: 0, width: ROOM.width / zoom };
  const heading = headingItems(scene, slot, style);
  const top = below(slot, heading, HEADING_GAP);
  const body = { ...top, height: ROOM.height / zoom - top.y };
  const blocks = filterVisibleCanvasBlocks(scene);
  const cards = usesFreeCanvas(scene.layout, blocks)
    ? cardsOnCanvas(blocks, body, style)
    : cardsInColumns(scene, body, style, flows);
  const { height } = around(slot, [...heading, ...cards.map(({ frame }) => frame)], 0);
  // One page unit of tolerance: content up to 633 high still counts as fitting the 632 of the
  // room.
  return { heading, cards, height, fits: height * zoom <= ROOM.height + 1 };
}

/** A scene laid out once for all its steps, so that nothing moves from one page to the next. */
export class ScenePages {
  private readonly style: CardStyle;
  private readonly fit: Fit;
  private readonly layout: ReturnType<typeof layOut>;
  private dimmedCards?: Card[];

  constructor(
    private readonly scene: StageScene,
    private readonly job: ExportJob,
    pictures: ReadonlyMap<string, SizedPicture>,
    scriptGap?: number,
  ) {
    // The layout runs once for each fit tried, so the Markdown is parsed beforehand. The lookup
    // goes by object identity: a copied block would come back with no text.
    const texts = new Map(scene.blocks.map((block) => [block, markdownOf(block)]));
    this.style = {
      colors: colorsOf(job.stage, scene),
      pictureHeight: PICTURE_HEIGHT.usual,
      markdownOf: (block) => texts.get(block) ?? [],
      pictures,
      scriptGap,
    };
    // The height at full zoom in a single flow helps decide whether the scene is a title card. If
    // it is, a larger zoom is tried first, but it has to fit like any other.
    const { height } = layOut(scene, this.style, { zoom: FULL_ZOOM, flows: 1 });
    const enlarged = { zoom: FULL_ZOOM * SLIDE.titleCardZoom, flows: 1 };
    const fits = isTitleCard(scene, height) ? [enlarged, ...FITS] : FITS;
    this.fit = fits.find((fit) => layOut(scene, this.style, fit).fits) ?? TIGHTEST_FIT;
    this.layout = layOut(scene, this.style, this.fit);
    // The pages are still made when even the tightest fit overflows; the job only records a
    // message about it.
    if (!this.layout.fits)
      job.omissions.add(`「${plainHeadingOf(scene)}」的内容超出了一页，请先拆幕再导出。`);
  }

  /** Everything shown, and nothing singled out. */
  complete(): Page {
    return this.pageOf(this.layout.cards.flatMap(({ frame, items }) => [frame, ...items]));
  }

  steps(): Page[] {
    // Step 0 is the opening state, so a count of 3 gives four pages, for steps 0 to 3.
    return Array.from({ length: getSceneStepCount(this.scene) + 1 }, (_, step) =>
      this.pageOf(this.itemsAt(step)),
    );
  }

  private itemsAt(step: number): PageItem[] {
    const stateOf = blockStatesAt(filterVisibleCanvasBlocks(this.scene), step);
    const { accent, accentSoft } = this.style.colors.theme;
    return this.layout.cards.flatMap((card, index) => {
      // A card without a block has no state and is shown plainly at every step.
      const state = card.block && stateOf(card.block);
      if (state?.shown === false) return [];
      // The dimmed cards are matched by index, which holds because both layouts come from the same
      // scene with the same fit.
      const { frame, items } = (state?.dimmed && this.dimmed()[index]) || card;
      const tint = state?.emphasized && { fill: accentSoft };
      const ring = state?.focused && { stroke: accent, strokeWidth: 2 };
      // Tint and ring change the frame alone, and a false or undefined one spreads nothing.
      return [{ ...frame, ...tint, ...ring }, ...items];
    });
  }

  private dimmed(): Card[] {
    const colors = colorsOf(this.job.stage, this.scene, DIMMED_BLOCK_OPACITY);
    // Colours are fixed in the items during layout, so dimming needs a second layout. It is made
    // when first needed, then kept for later steps.
    this.dimmedCards ??= layOut(this.scene, { ...this.style, colors }, this.fit).cards;
    return this.dimmedCards;
  }

  private pageOf(items: PageItem[]): Page {
    const { zoom } = this.fit;
    // Height left over is shared out above and below the content: with 400 used, 232 is spare, and
    // spaceAbove says how much of it goes on top. Overflowing content starts at the top of the
    // room.
    const spare = Math.max(0, ROOM.height - this.layout.height * zoom);
    return {
      x: ROOM.x,
      y: ROOM.y + spare * SLIDE.spaceAbove,
      zoom,
      theme: this.style.colors.theme,
      items: [...this.layout.heading, ...items],
    };
  }
}
