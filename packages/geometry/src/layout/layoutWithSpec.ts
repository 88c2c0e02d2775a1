import type {
  DocumentGroups,
  LayoutDirection,
  LayoutSpec,
  LayoutStructure,
  LineShape,
} from "@velmora/format";
import type { LayoutRect } from "../shapes";
import { type Run, resolveRuns } from "./groupFrames";
import { emptyRecord, unionOf } from "./rects";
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
  rectAround,
  type Structure,
  type Topic,
} from "./topic";
import type { LayoutNode, RectsById } from "./types";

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
  nodes: readonly LayoutNode[];
  spec: LayoutSpec;
  /** The structures of branches that have their own. */
  nodeLayouts: Readonly<Record<string, LayoutSpec>>;
  lineShape: LineShape;
  gap: Gap;
  groups?: DocumentGroups;
}

export interface LayoutOutput {
  /** Before manual offsets. */
  rects: RectsById;
  /** All that the tree takes, groups included. It begins at the origin. */
  bounds: LayoutRect;
  topics: readonly Topic[];
  lineShape: LineShape;
}

const NO_RUNS: readonly Run[] = [];

function plantTopics({ nodes, spec }: LayoutInput): Topic[] {
  const structure = structureOf(spec);
  const topics: Topic[] = [];
  for (const { id, parentId, width, height } of nodes) {
    // In pre-order the parent is the previous topic or one of its ancestors.
    let parent = topics.at(-1);
    while (parent && parent.id !== parentId) parent = parent.parent;
    const rect = ownRect({ width, height });
    const topic: Topic = {
      id,
      parentId,
      width,
      height,
      x: 0,
      y: 0,
      parent,
      children: [],
      index: parent?.children.length ?? 0,
      depth: parent ? parent.depth + 1 : 0,
      weight: 0,
      runs: NO_RUNS,
      structure,
      standsApart: false,
      link: undefined,
      decorations: [],
      footprint: rect,
      extent: rect,
      outline: undefined,
      summarySide: "right",
      inTable: false,
    };
    parent?.children.push(topic);
    topics.push(topic);
  }
  return topics;
}

/** A branch's own structure holds, unless it only repeats the table that the branch is in. */
function adoptStructure(topic: Topic, inherited: Structure, spec: LayoutSpec | undefined) {
  const own = spec && structureOf(spec);
  const repeatsTable = own?.table && own.table === inherited.table;
  topic.structure = own && !repeatsTable ? own : inherited;
  topic.standsApart = topic.parent !== undefined && topic.structure !== inherited;
}

/** Gives every topic its structure, from the top down. */
function chooseStructures(topics: readonly Topic[], { nodeLayouts }: LayoutInput) {
  const ownSpec = ({ id, children }: Topic) => (children.length > 0 ? nodeLayouts[id] : undefined);
  for (const topic of topics) {
    if (!topic.parent) adoptStructure(topic, topic.structure, ownSpec(topic));
    if (topic.children.length === 0) continue;
    const inherited = topic.structure.handDown(topic);
    for (const child of topic.children)
      adoptStructure(child, inherited(child.index), ownSpec(child));
  }
}

/** Hands each parent the runs over its children. Returns those around the whole tree. */
function assignRuns(topics: readonly Topic[], groups: DocumentGroups): readonly Run[] {
  const byId = new Map(topics.map((topic) => [topic.id, topic]));
  const runs = resolveRuns(groups, (id) => byId.get(id));
  for (const [parent, own] of runs) if (parent) parent.runs = own;
  return runs.get(undefined) ?? NO_RUNS;
}

/** Lays one tree out. Every pass is a loop over the pre-order, so depth costs no stack. */
export function layoutWithSpec(input: LayoutInput): LayoutOutput {
  const { gap, groups, lineShape } = input;
  const topics = plantTopics(input);
  const childrenFirst = [...topics].reverse();
  const tops = topics.slice(0, 1);
  const outerRuns = groups ? assignRuns(topics, groups) : NO_RUNS;

  for (const topic of childrenFirst) {
    topic.weight = Math.max(topic.weight, topic.height + gap.y);
    if (topic.parent) topic.parent.weight += topic.weight;
  }
  chooseStructures(topics, input);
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
  const rects = emptyRecord<LayoutRect>();
  for (const topic of topics) {
    topic.x += topic.parent?.x ?? -whole.x;
    topic.y += topic.parent?.y ?? -whole.y;
    rects[topic.id] = rectAround(topic, topic);
  }
  return { rects, bounds: { ...whole, x: 0, y: 0 }, topics, lineShape };
}
