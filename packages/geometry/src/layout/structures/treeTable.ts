import { rectCenter } from "../../boxes";
import type { LayoutRect } from "../../shapes";
import { type Axes, type Box, pointAt, readingAxes, toRect } from "../axes";
import { encloseChildren } from "../enclose";
import { moveRect, nearestPoint } from "../rects";
import {
  decorate,
  type Measure,
  occupy,
  ownRect,
  place,
  type Structure,
  type Topic,
} from "../topic";
import { cellsUnder, columnsOf, measureCells, sumOf } from "./tableMeasure";

interface Grid {
  axes: Axes;
  /** Where each level begins along u, and where the table ends. */
  starts: readonly number[];
  end: number;
}

/** A cell whose children have to be placed. Along v, they are measured from where it begins. */
interface Parent {
  topic: Topic;
  measure: Measure;
  rect: LayoutRect;
  /** That of its children. */
  level: number;
  /** The room that they share along v. */
  breadth: number;
}

function resize(topic: Topic, { width, height }: Pick<LayoutRect, "width" | "height">) {
  topic.width = width;
  topic.height = height;
  occupy(topic, ownRect(topic));
}

/** Fits a topic into its box, or centres a diagram there. */
function settle(topic: Topic, box: Box, parentRect: LayoutRect, axes: Axes) {
  const origin = rectCenter(parentRect);
  const rect = toRect(axes, box);
  if (!topic.standsApart) resize(topic, rect);
  const center = rectCenter(rect);
  const content = rectCenter(topic.extent);
  place(topic, { x: center.x - content.x - origin.x, y: center.y - content.y - origin.y });
  decorate(topic, { kind: "table-cell", rect: moveRect(ownRect(rect), content), segments: [] });
  const joint = nearestPoint(parentRect, pointAt(axes, box.u0, (box.v0 + box.v1) / 2));
  const foot = { x: joint.x - origin.x, y: joint.y - origin.y };
  topic.link = { kind: "cell", axes, foot, lead: [] };
  topic.summarySide = axes.flow;
  topic.inTable = true;
}

/** Shares a cell's room among its children, and returns those that are parents in turn. */
function divide(parent: Parent, { axes, starts, end }: Grid): Parent[] {
  const {
    topic,
    level,
    breadth,
    measure: { spans },
  } = parent;
  const extra = Math.floor((breadth - sumOf(spans)) / spans.length);
  const parents: Parent[] = [];
  let v0 = 0;
  // The children as they were measured stay untouched, for the next time.
  topic.children = topic.children.map((measured, index) => {
    const child = { ...measured };
    const measure = cellsUnder(child);
    const v1 = index === spans.length - 1 ? breadth : v0 + (spans[index] ?? 0) + extra;
    // A cell without children runs on to the table's end.
    const [u0, u1] = [starts[level] ?? 0, measure ? (starts[level + 1] ?? end) : end];
    settle(child, { u0, u1, v0, v1 }, parent.rect, axes);
    if (measure) {
      const rect = toRect(axes, { u0, u1, v0: 0, v1: v1 - v0 });
      parents.push({ topic: child, measure, rect, level: level + 1, breadth: v1 - v0 });
    }
    v0 = v1;
    return child;
  });
  return parents;
}

/** Places all cells, except those under one that has the same room and the same columns as before. */
function fill(header: Parent, grid: Grid) {
  const columns = `${grid.starts} ${grid.end}`;
  const parents = [header];
  for (const parent of parents) {
    for (const child of divide(parent, grid)) {
      const { tiled } = child.measure;
      const fits =
        tiled?.columns === columns &&
        tiled.level === child.level &&
        tiled.breadth === child.breadth;
      if (fits) Object.assign(child.topic, tiled.inside);
      else parents.push(child);
    }
  }
  for (const { topic, measure, level, breadth } of parents.slice(1).reverse()) {
    encloseChildren(topic);
    const { children, extent, below } = topic;
    measure.tiled = { columns, level, breadth, inside: { children, extent, below } };
  }
}

function tile(header: Topic, axes: Axes) {
  const measure = measureCells(header, axes);
  const { starts, end } = columnsOf(measure);
  const span = sumOf(measure.spans);
  // The header lies across the top in both directions, and the table is never narrower than it.
  const box =
    axes.flow === "right"
      ? { u0: 0, u1: Math.max(end, header.width), v0: 0, v1: span }
      : { u0: 0, u1: end, v0: 0, v1: Math.max(span, header.width) };
  const body = toRect(axes, box);
  resize(header, { width: body.width, height: header.height });
  const rect = { ...body, y: -header.height, height: header.height };
  fill({ topic: header, measure, rect, level: 0, breadth: box.v1 }, { axes, starts, end: box.u1 });
  const frame = { ...ownRect(header), height: header.height + body.height };
  decorate(header, {
    kind: "table-frame",
    rect: frame,
    segments: [],
    branchRootId: header.node.id,
  });
}

/** Cells that tile without gaps under a header, each parent spanning its children. */
export function treeTable(flow: "right" | "down"): Structure {
  const axes = readingAxes(flow);
  // Rows and columns line up across the whole table, so cells only measure and the header places them.
  const cell: Structure = {
    flow,
    table: flow,
    handDown: () => () => cell,
    measure: (topic) => measureCells(topic, axes),
  };
  return {
    flow: "down",
    table: flow,
    handDown: cell.handDown,
    arrange: (header) => tile(header, axes),
  };
}
