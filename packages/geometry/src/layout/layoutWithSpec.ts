import type {
  DocumentGroups,
  LayoutDirection,
  LayoutSpec,
  LayoutStructure,
  LineShape,
} from "@velmora/format";
import type { LayoutRect } from "../shapes";
import { type Run, resolveRuns } from "./groupFrames";
import { emptyRecord, moveRect, unionOf } from "./rects";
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

function plantTopics({ nodes, spec }: LayoutInput): Map<string, Topic> {
  const structure = structureOf(spec);
  const topics = new Map<string, Topic>();
  for (const { id, parentId, width, height } of nodes) {
    const parent = parentId === null ? undefined : topics.get(parentId);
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
    topics.set(id, topic);
  }
  return topics;
}

/** A branch's own structure counts once it has children, unless it repeats the table it is in. */
function adoptStructure(topic: Topic, inherited: Structure, spec: LayoutSpec | undefined) {
  const own = spec && topic.children.length > 0 ? structureOf(spec) : undefined;
  const repeatsTable = own?.table && own.table === inherited.table;
  topic.structure = own && !repeatsTable ? own : inherited;
  topic.standsApart = topic.parent !== undefined && topic.structure !== inherited;
}

/** Lays one tree out. Every pass is a loop over the pre-order, so depth costs no stack. */
export function layoutWithSpec(input: LayoutInput): LayoutOutput {
  const { nodeLayouts, gap, groups, lineShape } = input;
  const byId = plantTopics(input);
  const topics = [...byId.values()];
  const childrenFirst = [...topics].reverse();
  const tops = topics.slice(0, 1);

  const runs =
    groups &&
    resolveRuns(groups, (id) => {
      const topic = byId.get(id);
      return topic && { parent: topic.parent, parentId: topic.parentId, index: topic.index };
    });
  for (const topic of childrenFirst) {
    topic.runs = runs?.get(topic) ?? NO_RUNS;
    topic.weight = Math.max(topic.weight, topic.height + gap.y);
    if (topic.parent) topic.parent.weight += topic.weight;
  }
  for (const top of tops) adoptStructure(top, top.structure, nodeLayouts[top.id]);
  for (const topic of topics) {
    if (topic.children.length === 0) continue;
    const inherited = topic.structure.handDown(topic);
    for (const child of topic.children) {
      adoptStructure(child, inherited(child.index), nodeLayouts[child.id]);
    }
  }
  for (const topic of childrenFirst) {
    if (topic.children.length === 0 || !topic.structure.arrange) continue;
    topic.structure.arrange(topic, gap);
    encloseChildren(topic);
  }

  const frames = framesOver(runs?.get(undefined) ?? NO_RUNS, tops);
  const whole = unionOf([
    ...tops.map(({ extent }) => extent),
    ...frames.map(({ bounds }) => bounds),
  ]);
  const rects = emptyRecord<LayoutRect>();
  for (const topic of topics) {
    topic.x += topic.parent?.x ?? -whole.x;
    topic.y += topic.parent?.y ?? -whole.y;
    rects[topic.id] = moveRect(ownRect(topic), topic);
  }
  return { rects, bounds: { ...whole, x: 0, y: 0 }, topics, lineShape };
}
