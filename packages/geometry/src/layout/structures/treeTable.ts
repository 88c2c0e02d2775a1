import { rectCenter } from "../../boxes";
import type { LayoutRect } from "../../shapes";
import { type Axes, type Box, pointAt, readingAxes, sizeAlong, toRect } from "../axes";
import { encloseChildren } from "../enclose";
import { labelSize } from "../groupFrames";
import { moveRect, nearestPoint } from "../rects";
import { decorate, occupy, ownRect, place, type Structure, type Topic } from "../topic";

/** Around a diagram that stands inside a cell, and around the label of a group. */
const MARGIN = 12;

/** A topic's place in the table. u runs from level to level and v from sibling to sibling. */
interface Cell {
  topic: Topic;
  level: number;
  children: Cell[];
  /** The least room that it takes with its children along v. */
  span: number;
  box: Box;
}

const UNDIVIDED: Box = { u0: 0, u1: 0, v0: 0, v1: 0 };

function cellOf(topic: Topic, level: number): Cell {
  return { topic, level, children: [], span: 0, box: UNDIVIDED };
}

/** The header and every cell under it, each after its parent. */
function collectCells(header: Topic): [Cell, ...Cell[]] {
  const cells: [Cell, ...Cell[]] = [cellOf(header, -1)];
  for (const cell of cells) {
    if (cell.topic.children.length === 0) continue;
    if (cell.topic !== header && cell.topic.standsApart) continue;
    cell.children = cell.topic.children.map((child) => cellOf(child, cell.level + 1));
    for (const child of cell.children) cells.push(child);
  }
  return cells;
}

function contentSize({ topic }: Cell) {
  if (!topic.standsApart) return topic;
  return { width: topic.extent.width + 2 * MARGIN, height: topic.extent.height + 2 * MARGIN };
}

const spanOf = (cells: readonly Cell[]) => cells.reduce((sum, { span }) => sum + span, 0);

/** The children's span, with each run of them at least as wide as its label. */
function childrenSpan({ topic, children }: Cell, axes: Axes): number {
  for (const run of topic.runs) {
    const members = children.slice(run.first, run.last + 1);
    const lacking = sizeAlong(labelSize(run), axes.order) + MARGIN - spanOf(members);
    if (members[0] && lacking > 0) members[0].span += lacking;
  }
  return spanOf(children);
}

/** Where each level begins. Cells without children run past their level and do not count. */
function levelStarts(body: readonly Cell[], axes: Axes): number[] {
  const sizes: number[] = [];
  for (const cell of body) {
    const size = cell.children.length > 0 ? sizeAlong(cell.topic, axes.flow) : 0;
    sizes[cell.level] = Math.max(sizes[cell.level] ?? 0, size);
  }
  const starts = [0];
  for (const size of sizes) starts.push((starts.at(-1) ?? 0) + size);
  return starts;
}

/** Shares a cell's span among its children. One without children runs on to the table's end. */
function divide({ box, children }: Cell, starts: readonly number[], end: number) {
  const extra = Math.floor((box.v1 - box.v0 - spanOf(children)) / children.length);
  let v0 = box.v0;
  for (const child of children) {
    const v1 = child === children.at(-1) ? box.v1 : v0 + child.span + extra;
    const u1 = child.children.length > 0 ? (starts[child.level + 1] ?? end) : end;
    child.box = { u0: starts[child.level] ?? 0, u1, v0, v1 };
    v0 = v1;
  }
}

function resize(topic: Topic, { width, height }: Pick<LayoutRect, "width" | "height">) {
  topic.width = width;
  topic.height = height;
  occupy(topic, ownRect(topic));
}

/** Fits the topics of a cell's children into their boxes, or centres a diagram in its box. */
function settle(parent: Cell, parentRect: LayoutRect, axes: Axes) {
  const origin = rectCenter(parentRect);
  for (const { topic, box } of parent.children) {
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
}

function tile(header: Topic, axes: Axes) {
  const cells = collectCells(header);
  const top = cells[0];
  const body = cells.slice(1);
  const deepestFirst = [...body].reverse();
  for (const cell of deepestFirst) {
    cell.span = Math.max(sizeAlong(contentSize(cell), axes.order), childrenSpan(cell, axes));
  }
  const starts = levelStarts(body, axes);
  const needs = (cell: Cell) => (starts[cell.level] ?? 0) + sizeAlong(contentSize(cell), axes.flow);
  const end = body.reduce((most, cell) => Math.max(most, needs(cell)), 0);
  const span = childrenSpan(top, axes);
  // The header lies across the top in both directions, and the table is never narrower than it.
  top.box =
    axes.flow === "right"
      ? { u0: 0, u1: Math.max(end, header.width), v0: 0, v1: span }
      : { u0: 0, u1: end, v0: 0, v1: Math.max(span, header.width) };
  const parents = body.filter(({ children }) => children.length > 0);
  divide(top, starts, top.box.u1);
  for (const cell of parents) divide(cell, starts, top.box.u1);

  const grid = toRect(axes, top.box);
  resize(header, { width: grid.width, height: header.height });
  settle(top, { ...grid, y: -header.height, height: header.height }, axes);
  for (const cell of parents) settle(cell, toRect(axes, cell.box), axes);
  for (const { topic } of deepestFirst) if (!topic.standsApart) encloseChildren(topic);
  const frame = { ...ownRect(header), height: header.height + grid.height };
  decorate(header, {
    kind: "table-frame",
    rect: frame,
    segments: [],
    branchRootId: header.node.id,
  });
}

/** Cells that tile without gaps under a header, each parent spanning its children. */
export function treeTable(flow: "right" | "down"): Structure {
  // Rows and columns line up across the whole table, so its header places every cell at once.
  const cell: Structure = { flow, table: flow, handDown: () => () => cell };
  return {
    flow: "down",
    table: flow,
    handDown: cell.handDown,
    arrange: (header) => tile(header, readingAxes(flow)),
  };
}
