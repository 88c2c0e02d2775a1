/*
 * Lays out a sheet and turns it into a drawing, which is a list of plain shapes with a size and a
 * background. The layout yields a map canvas, whose lines, topics and labels become shapes listed
 * from back to front. They keep the canvas's own coordinates inside a group that is shifted by the
 * margin and the heading. Label frames arrive with their size settled, so text is fitted or
 * clamped to them and does not move them. Stacking then joins several such drawings into one.
 */
import type { EngineDocument } from "@velmora/format";
import {
  buildMapCanvas,
  groupCardLook,
  groupColor,
  type LayoutRect,
  type MapCanvas,
  type MapThemePaint,
  projectTree,
  RELATION_LABEL_FONT_SIZE,
  RELATION_LABEL_MAX_WIDTH,
  RELATION_LABEL_PAD_X,
  type RenderedRelation,
  raisedRelations,
  rectCenter,
  relationPaths,
  resolveDocumentPaint,
  roundedRectPath,
  sheetDirection,
  type TreeRow,
  type VectorPath,
  vectorPaths,
  widthForExtras,
} from "@velmora/geometry";
import { palette } from "@velmora/tokens";
import { advanceOf } from "../drawing/advance";
import type { Drawing, Shape } from "../drawing/drawing";
import { clampText } from "../drawing/wrap";
import { topicHeight, topicShapes } from "./topicShapes";

export type DrawnSheet = Pick<
  EngineDocument,
  "rootId" | "nodes" | "relations" | "groups" | "layout" | "layoutSpec" | "theme"
>;

const MARGIN = 24;
const HEADING = { size: 18, height: 44 };
const LABEL = { size: RELATION_LABEL_FONT_SIZE, lineHeight: 17, radius: 8, summaryLines: 4 };

const roomIn = (frame: LayoutRect) => frame.width - RELATION_LABEL_PAD_X;

function labelLines(text: string, frame: LayoutRect, color: string, most = 1): Shape[] {
  const { x, y } = rectCenter(frame);
  // The lines are centred as a block on the frame: two lines lie 8.5 above and below its centre,
  // three lie at -17, 0 and 17, and a single line sits on the centre itself.
  return clampText(text, LABEL.size, roomIn(frame), most).map((line, index, { length }) => ({
    kind: "text",
    text: line,
    x,
    y: y + (index - (length - 1) / 2) * LABEL.lineHeight,
    align: "center",
    size: LABEL.size,
    color,
  }));
}

/** For a frame that was made for the whole text, though wide letters may need more than was reckoned. */
function fittedLine(text: string, frame: LayoutRect, color: string): Shape[] {
  // Only text that measures wider than the room is given a width to keep to; for other text the
  // width stays undefined.
  const isWide = advanceOf(text, LABEL.size) > roomIn(frame);
  const width = isWide ? roomIn(frame) : undefined;
  const { x, y } = rectCenter(frame);
  return [{ kind: "text", text, x, y, align: "center", size: LABEL.size, color, width }];
}

/**
 * A frame below the maximum width was not held back by it, so it has room for the whole text. At
 * the maximum the text may be longer and has to be clamped.
 */
const hasRoom = (frame: LayoutRect) => frame.width < RELATION_LABEL_MAX_WIDTH;

/** How many labels end in an ellipsis. On the screen a tap shows the rest. */
function countShortened({ relations, summaries }: MapCanvas): number {
  // Allows one line more than is drawn and sees whether the text needs it. A summary that fills 5
  // lines where 4 are shown counts as shortened.
  const overflows = (text: string, frame: LayoutRect, most: number) =>
    clampText(text, LABEL.size, roomIn(frame), most + 1).length > most;
  // These tests must match how relationLabel and groupLabels draw. Relation labels with room and
  // boundary titles go through fittedLine, which does not clamp, so they are not counted.
  return [
    ...relations.filter(
      ({ labelText, labelFrame }) =>
        labelFrame && !hasRoom(labelFrame) && overflows(labelText, labelFrame, 1),
    ),
    ...summaries.filter(({ title = "", boxRect }) => overflows(title, boxRect, LABEL.summaryLines)),
  ].length;
}

function groupLabels({ boundaries, summaries }: MapCanvas, paint: MapThemePaint): Shape[] {
  const plate = (frame: LayoutRect, color: string | undefined): Shape => ({
    kind: "path",
    d: roundedRectPath(frame, LABEL.radius),
    fill: groupCardLook(paint).surface,
    stroke: groupColor(color, false, paint),
  });
  // Each plate comes before its text, or it would cover it. A boundary without a title or title
  // frame gets no label, while a summary gets its plate even without a title.
  return [
    ...boundaries.flatMap(({ title, titleRect, color }) =>
      title && titleRect
        ? [
            plate(titleRect, color),
            ...fittedLine(title, titleRect, groupCardLook(paint, color).text),
          ]
        : [],
    ),
    ...summaries.flatMap(({ title = "", boxRect, color }) => [
      plate(boxRect, color),
      ...labelLines(title, boxRect, groupCardLook(paint).text, LABEL.summaryLines),
    ]),
  ];
}

function relationLabel({ labelText, labelFrame }: RenderedRelation, paint: MapThemePaint): Shape[] {
  if (!labelFrame) return [];
  const { surface, text, border, radius, borderWidth, underline } = paint.relationLabel;
  const { x, y, width, height } = labelFrame;
  const outline = roundedRectPath(labelFrame, radius);
  // An underlined label has a rule along its bottom edge in place of the outline. The edge may
  // thus follow another path than the fill, so the two are separate shapes.
  const edge = underline
    ? { d: `M ${x} ${y + height} H ${x + width}`, strokeWidth: 1.5 }
    : { d: outline, strokeWidth: borderWidth };
  return [
    { kind: "path", d: outline, fill: surface },
    { kind: "path", stroke: border, ...edge },
    ...(hasRoom(labelFrame) ? fittedLine : labelLines)(labelText, labelFrame, text),
  ];
}

/** Lays the sheet out twice, as the screen does: for the widths, then with the wrapped heights. */
function layOut(sheet: DrawnSheet, paint: MapThemePaint): MapCanvas {
  const { nodes, rootId, layoutSpec, groups, relations } = sheet;
  const layout = sheetDirection(sheet);
  const leastWidthOf = (row: TreeRow) => widthForExtras(row, false);
  const options = { layout, layoutSpec, groups, lineShape: paint.lineShape, leastWidthOf };
  // The first pass serves to find each topic's width, at which topicHeight wraps the text. Both
  // passes need the same options, or the heights would belong to other widths than those drawn.
  const normalHeights = new Map(
    projectTree(nodes, rootId, options).positions.map((position) => [
      position.node.id,
      topicHeight(position, paint),
    ]),
  );
  const projection = projectTree(nodes, rootId, { ...options, normalHeights });
  return buildMapCanvas(projection, relations, layout);
}

function pathShape({ strokeDasharray, ...path }: VectorPath): Shape {
  // A pattern such as "6 4" or "6,4" becomes [6, 4]; it needs exactly one separator between
  // numbers. Without a pattern, dash stays undefined.
  return { kind: "path", ...path, dash: strokeDasharray?.split(/[ ,]/).map(Number) };
}

export interface SheetDrawing extends Drawing {
  shortenedLabels: number;
}

/** A whole sheet, nothing collapsed, in its theme or else in the light palette. */
export function drawSheet(sheet: DrawnSheet, heading?: string): SheetDrawing {
  const paint = resolveDocumentPaint(sheet.theme, undefined, palette.light);
  const canvas = layOut(sheet, paint);
  // The order decides what covers what: the raised relations come after the topics so that they
  // show above them, and the relation labels come last so that no line runs through their text.
  const map = [
    ...vectorPaths(canvas, paint).map(pathShape),
    ...canvas.positions.flatMap((position) => topicShapes(position, paint)),
    ...relationPaths(raisedRelations(canvas), paint).map(pathShape),
    ...groupLabels(canvas, paint),
    ...canvas.relations.flatMap((relation) => relationLabel(relation, paint)),
  ];

  // The map starts at y 24 without a heading and at 68 with one.
  const top = MARGIN + (heading ? HEADING.height : 0);
  // Clamped to the map's width, so that a long sheet title cannot widen the drawing.
  const headings = (heading ? clampText(heading, HEADING.size, canvas.width) : []).map(
    (text): Shape => ({
      kind: "text",
      text,
      x: MARGIN,
      y: MARGIN + HEADING.height / 2,
      align: "left",
      size: HEADING.size,
      color: paint.nodeText,
      bold: true,
    }),
  );
  // A canvas of 500 by 300 gives a drawing of 548 by 348, or 548 by 392 with a heading.
  return {
    width: canvas.width + 2 * MARGIN,
    height: top + canvas.height + MARGIN,
    background: paint.canvas,
    shapes: [...headings, { kind: "group", x: MARGIN, y: top, shapes: map }],
    shortenedLabels: countShortened(canvas),
  };
}

/** One drawing below the other, for the formats that have no pages. */
export function stackDrawings(drawings: Drawing[]): Drawing {
  const stack: Drawing = { width: 0, height: 0, background: palette.light.canvas, shapes: [] };
  for (const { width, height, background, shapes } of drawings) {
    // The offset is read before the height grows. Drawings of 400 by 300 and 600 by 200 give a
    // stack of 600 by 500, with the second starting at y 300.
    stack.shapes.push({ kind: "group", x: 0, y: stack.height, shapes });
    stack.width = Math.max(stack.width, width);
    stack.height += height;
    // A stack has a single background, that of the last drawing; the light palette's holds only
    // for an empty list.
    stack.background = background;
  }
  return stack;
}
