import { type StageBlock, shareOfFreeCanvas } from "@velmora/format";

const CARD_GAP = 8;
/** Cards closer together than this share of the height were laid over each other on purpose. */
const MIN_PITCH = 0.05;

/** The height at which no card is cut off, or runs into the one below it. */
export function freeCanvasHeight(
  body: readonly StageBlock[],
  cardHeights: Readonly<Record<string, number>>,
): number {
  const cards = body.map((block) => ({ id: block.id, ...shareOfFreeCanvas(block) }));
  const needs = cards.map(({ id, left, top, width }) => {
    const inLine = cards.filter((other) => Math.abs(other.left - left) < width);
    const pitches = [...inLine.map((other) => other.top - top), 1 - top].filter(
      (pitch) => pitch >= MIN_PITCH,
    );
    return ((cardHeights[id] ?? 0) + CARD_GAP) / Math.min(...pitches);
  });
  return Math.ceil(Math.max(0, ...needs));
}
