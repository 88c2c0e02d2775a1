import type {
  DocumentGroups,
  LayoutDirection,
  LayoutSpec,
  LayoutStructure,
  LineShape,
} from "@velmora/format";
import type { LayoutRect } from "../shapes";
import { type Run, resolveRuns } from "./groupFrames";
import { unionOf } from "./rects";
import { fan } from "./structures/fan";
import { fishbone } from "./structures/fishbone";
import { mindMap } from "./structures/mindMap";
import { timeline } from "./structures/timeline";
import { treeChart, twoSidedTreeChart } from "./structures/treeChart";
import { treeTable } from "./structures/treeTable";
import {
  encloseChildren,
  framesOver,
  type Gap,
  ownRect,
  type Structure,
  type Topic,
} from "./topic";
import type { SizedRow } from "./types";

const across = (direction: LayoutDirection) => (direction === "left" ? "left" : "right");
const onwards = (direction: LayoutDirection) => (direction === "down" ? "down" : "right");

const STRUCTURES: Record<LayoutStructure, (direction: LayoutDirection) => Structure> = {
  mindmap: mindMap,
  logic: (direction) => fan(across(direction), "branch"),
  brace: (direction) => fan(across(direction), "brace"),
  orgchart: (direction) => fan(direction === "up" ? "up" : "down", "bus"),
  tree: (direction) => (direction === "both" ? twoSidedTreeChart() : treeChart(across(direction))),
  timeline: (direction) => timeline(onwards(direction)),
  fishbone: (direction) => fishbone(across(direction)),
  treetable: (direction) => treeTable(onwards(direction)),
};

const structureOf = ({ structure, direction }: LayoutSpec) => STRUCTURES[structure](direction);

export interface LayoutInput {
  /** One tree in pre-order. */
  rows: readonly SizedRow[];
  /** How many descendants each folded topic hides. */
  hiddenCounts: ReadonlyMap<string, number>;
  spec: LayoutSpec;
  lineShape: LineShape;
  gap: Gap;
  groups?: DocumentGroups;
}

export interface LayoutOutput {
  /** All that the tree takes, groups included. It begins at the origin. */
  bounds: LayoutRect;
  /** In pre-order, and before manual offsets. */
  topics: readonly Topic[];
  lineShape: LineShape;
}

const NONE: readonly never[] = [];

function plantTopics({ rows, spec }: LayoutInput): Topic[] {
  const structure = structureOf(spec);
  const topics: Topic[] = [];
  const path: Topic[] = [];
  for (const { node, depth, width, height } of rows) {
    const parent = depth > 0 ? path[depth - 1] : undefined;
    const rect = ownRect({ width, height });
    const topic: Topic = {
      node,
      id: node.id,
      parentId: parent?.id ?? null,
      row: topics.length,
      width,
      height,
      x: 0,
      y: 0,
      parent,
      children: [],
      index: parent?.children.length ?? 0,
      depth,
      weight: 1,
      runs: NONE,
      structure,
      standsApart: false,
      link: undefined,
      decorations: NONE,
      footprint: rect,
      extent: rect,
      outline: undefined,
      summarySide: "right",
      inTable: false,
    };
    parent?.children.push(topic);
    path[depth] = topic;
    topics.push(topic);
  }
  return topics;
}

/** A branch's own structure holds, unless it only repeats the table that the branch is in. */
function adoptStructure(topic: Topic, inherited: Structure) {
  const spec = topic.children.length > 0 ? topic.node.layoutOverride : undefined;
  const own = spec && structureOf(spec);
  const repeatsTable = own?.table && own.table === inherited.table;
  topic.structure = own && !repeatsTable ? own : inherited;
  topic.standsApart = topic.parent !== undefined && topic.structure !== inherited;
}

/** Gives every topic its structure, from the top down. */
function chooseStructures(topics: readonly Topic[]) {
  for (const topic of topics) {
    if (!topic.parent) adoptStructure(topic, topic.structure);
    if (topic.children.length === 0) continue;
    const inherited = topic.structure.handDown(topic);
    for (const child of topic.children) adoptStructure(child, inherited(child.index));
  }
}

/** Hands each parent the runs over its children. Returns those around the whole tree. */
function assignRuns(topics: readonly Topic[], groups: DocumentGroups): readonly Run[] {
  const byId = new Map(topics.map((topic) => [topic.id, topic]));
  const runs = resolveRuns(groups, (id) => byId.get(id));
  for (const [parent, own] of runs) if (parent) parent.runs = own;
  return runs.get(undefined) ?? NONE;
}

/** Lays one tree out. Every pass is a loop over the pre-order, so depth costs no stack. */
export function layoutWithSpec(input: LayoutInput): LayoutOutput {
  const { gap, groups, lineShape, hiddenCounts } = input;
  const topics = plantTopics(input);
  const childrenFirst = [...topics].reverse();
  const tops = topics.slice(0, 1);
  const outerRuns = groups ? assignRuns(topics, groups) : NONE;

  for (const topic of childrenFirst) {
    if (topic.children.length === 0) topic.weight += hiddenCounts.get(topic.id) ?? 0;
    if (topic.parent) topic.parent.weight += topic.weight;
  }
  chooseStructures(topics);
  for (const topic of childrenFirst) {
    if (topic.children.length === 0 || !topic.structure.arrange) continue;
    topic.structure.arrange(topic, gap);
    encloseChildren(topic);
  }

  const frames = framesOver(outerRuns, tops);
  const whole = unionOf([
    ...tops.map(({ extent }) => extent),
    ...frames.map(({ bounds }) => bounds),
  ]);
  for (const topic of topics) {
    topic.x += topic.parent?.x ?? -whole.x;
    topic.y += topic.parent?.y ?? -whole.y;
  }
  return { bounds: { ...whole, x: 0, y: 0 }, topics, lineShape };
}
