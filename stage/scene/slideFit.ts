/*
 * Works out how far a scene is enlarged in a given room, from a rough guess at its height. Text is
 * counted in characters rather than measured, and the guess feeds both the title card test and the
 * space above the scene. The height is estimated twice, because a title card's extra zoom narrows
 * the width its text wraps in.
 */
import {
  filterVisibleCanvasBlocks,
  isTitleCard,
  relationItemsOf,
  SLIDE,
  type StageBlock,
  type StageScene,
  splitColumns,
  stageBlockType,
  usesFreeCanvas,
} from "@velmora/format";

interface Size {
  width: number;
  height: number;
}

const MAX_ZOOM = 2;

function blockHeight(block: StageBlock, width: number): number {
  if (block.role === "image") return 250;
  const { fontSize, lineHeight } = stageBlockType(block);
  // An empty line still counts as one. At width 330 and font size 20, 31 characters need 620 /
  // 300, so three lines.
  const lines = block.text
    .split("\n")
    .map((line) => Math.max(1, Math.ceil((line.length * fontSize) / (width - 30))));
  return 34 + lineHeight * lines.reduce((sum, count) => sum + count, 0);
}

/** Roughly, with every step shown. Measuring would make the scene creep upwards as it unfolds. */
function estimateHeight(scene: StageScene, width: number): number {
  const body = filterVisibleCanvasBlocks(scene);
  const split = width >= 448 ? splitColumns(scene.layout, body) : undefined;
  const columns = split ? [split.main, split.side] : [body];
  const heights = columns.map((blocks) =>
    blocks.reduce((sum, block) => sum + blockHeight(block, width / columns.length), 0),
  );
  const heading = 52 + 33 * Math.ceil((scene.title.length * 25) / width);
  const panel = scene.layout === "relation" ? 50 + 60 * relationItemsOf(scene).length : 0;
  return heading + panel + (usesFreeCanvas(scene.layout, body) ? 300 : Math.max(...heights));
}

/** How much a scene is enlarged in the given room, its width before that, and the space above it. */
export function fitSlide(scene: StageScene, room: Size) {
  const fitting = Math.min(room.width / SLIDE.width, room.height / SLIDE.height, MAX_ZOOM);
  // A room smaller than the slide gives a factor below 1, which is raised to 1: the scene narrows
  // instead of shrinking.
  const usual = Math.max(1, fitting);
  const shownWidth = Math.min(room.width, SLIDE.width * usual);
  const isEnlarged = isTitleCard(scene, estimateHeight(scene, shownWidth / usual));
  const zoom = isEnlarged ? usual * SLIDE.titleCardZoom : usual;
  const width = shownWidth / zoom;
  // Content taller than the room leaves no spare space, so it starts at the top.
  const spare = Math.max(0, room.height - estimateHeight(scene, width) * zoom);
  return { zoom, width, top: Math.round(spare * SLIDE.spaceAbove) };
}
