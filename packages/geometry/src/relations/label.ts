import type { Point } from "@velmora/format";
import { inflateRect, rectCenter, unionRects } from "../boxes";
import { pointOnCubic } from "../cubic";
import type { CubicSegment, LayoutRect } from "../shapes";
import { textAdvance } from "../textAdvance";
import { mindmapRelationCubic } from "./route";

export const RELATION_LABEL_FONT_SIZE = 12;
export const RELATION_LABEL_MAX_WIDTH = 144;
const RELATION_LABEL_HEIGHT = 20;
/** Added to the text's width once, not on each side. */
export const RELATION_LABEL_PAD_X = 12;

const CLEARANCE = 6;
/** An overlap that only rounding makes. */
const TOUCH = 1e-6;
const SEARCH_REACH = 240;
const SEARCH_STEP = 4;
/** Places along the curve to try, each counting as a move of `step` from its middle. */
const SAMPLES = [
  { t: 0.35, step: 60 },
  { t: 0.65, step: 60 },
  { t: 0.25, step: 100 },
  { t: 0.75, step: 100 },
  { t: 0.15, step: 140 },
  { t: 0.85, step: 140 },
];

export interface RelationLabelOptions {
  minWidth?: number;
  /** The routed curve. Without it the relation is routed over `nodes`. */
  cubic?: CubicSegment;
  nodes?: readonly LayoutRect[];
  /** Frames already taken, such as the labels placed before. */
  occupied?: readonly LayoutRect[];
}

export function relationLabelText(text: string): string {
  return text.replace(/\s+/g, " ").trim();
}

export function relationLabelSize(text: string): { width: number; height: number } | null {
  const label = relationLabelText(text);
  if (!label) return null;
  const width = Math.ceil(textAdvance(label, RELATION_LABEL_FONT_SIZE) + RELATION_LABEL_PAD_X);
  return { width: Math.min(RELATION_LABEL_MAX_WIDTH, width), height: RELATION_LABEL_HEIGHT };
}

export function overlapArea(a: LayoutRect, b: LayoutRect): number {
  const height = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y);
  if (height <= TOUCH) return 0;
  const width = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x);
  return width > TOUCH ? width * height : 0;
}

/** Unit vectors: the way the curve bulges, then the two normals of the line between the boxes. */
function escapeDirections(from: Point, to: Point, middle: Point): Point[] {
  return [
    { x: middle.x - (from.x + to.x) / 2, y: middle.y - (from.y + to.y) / 2 },
    { x: from.y - to.y, y: to.x - from.x },
    { x: to.y - from.y, y: from.x - to.x },
  ].flatMap(({ x, y }) => {
    const length = Math.hypot(x, y);
    return length < 1 ? [] : { x: x / length, y: y / length };
  });
}

/** Among equally near places, above reads best, then to the right. */
function bias({ x, y }: Point): number {
  if (y < -0.2) return 0;
  return x > 0.2 ? 1 : 2;
}

/** A box that meets none of these has no say in where the label goes. */
export function labelSearchAreas(text: string, cubic: CubicSegment): LayoutRect[] {
  const size = relationLabelSize(text);
  if (!size) return [];
  const around = (t: number, reach: number) => {
    const { x, y } = pointOnCubic(cubic, t);
    return inflateRect({ x: x - size.width / 2, y: y - size.height / 2, ...size }, reach);
  };
  return [around(0.5, SEARCH_REACH + CLEARANCE), ...SAMPLES.map(({ t }) => around(t, CLEARANCE))];
}

/** A frame near the curve's middle that is clear of the nodes, or else covers the least of them. */
export function placeRelationLabel(
  from: LayoutRect,
  to: LayoutRect,
  text: string,
  { minWidth = 0, cubic, nodes = [], occupied = [] }: RelationLabelOptions = {},
): LayoutRect | null {
  const size = relationLabelSize(text);
  if (!size) return null;
  const { height } = size;
  const width = Math.max(size.width, minWidth);
  const frameAt = ({ x, y }: Point) => ({ x: x - width / 2, y: y - height / 2, width, height });
  const curve = cubic ?? mindmapRelationCubic(from, to, nodes);
  const middle = pointOnCubic(curve, 0.5);
  const centered = frameAt(middle);
  const samples = SAMPLES.map(({ t, step }) => ({ frame: frameAt(pointOnCubic(curve, t)), step }));

  const reach = samples.reduce(
    (area, { frame }) => unionRects(area, frame),
    inflateRect(centered, SEARCH_REACH),
  );
  const area = inflateRect(reach, CLEARANCE);
  const obstacles = [[from, to], nodes, occupied]
    .flatMap((boxes) => boxes.filter((box) => overlapArea(box, area) > 0))
    .map((box) => inflateRect(box, CLEARANCE));
  const isFree = (frame: LayoutRect) => !obstacles.some((box) => overlapArea(frame, box) > 0);
  if (isFree(centered)) return centered;

  const directions = escapeDirections(rectCenter(from), rectCenter(to), middle);
  const moved = ({ x, y }: Point, step: number) =>
    frameAt({ x: middle.x + step * x, y: middle.y + step * y });
  const preferred = [...directions].sort((a, b) => bias(a) - bias(b));
  const blocked: typeof samples = [];
  for (let step = SEARCH_STEP; step <= SEARCH_REACH; step += SEARCH_STEP) {
    const found = preferred.map((direction) => moved(direction, step)).find(isFree);
    if (found) return found;
    blocked.push(...directions.map((direction) => ({ frame: moved(direction, step), step })));
  }
  const alongCurve = samples.find(({ frame }) => isFree(frame));
  return alongCurve?.frame ?? leastCovering([...blocked, ...samples], obstacles) ?? centered;
}

function leastCovering(
  tried: readonly { frame: LayoutRect; step: number }[],
  obstacles: readonly LayoutRect[],
): LayoutRect | undefined {
  const scored = tried.map(({ frame, step }) => ({
    frame,
    step,
    covered: Math.round(obstacles.reduce((sum, box) => sum + overlapArea(frame, box), 0) * 1024),
  }));
  return scored.sort((a, b) => a.covered - b.covered || a.step - b.step)[0]?.frame;
}
