import type { LayoutDirection, LayoutSpec, LayoutStructure } from "@velmora/format";
import { encloseChildren } from "./enclose";
import { fan } from "./structures/fan";
import { fishbone } from "./structures/fishbone";
import { mindMap } from "./structures/mindMap";
import { timeline } from "./structures/timeline";
import { treeChart, twoSidedTreeChart } from "./structures/treeChart";
import { treeTable } from "./structures/treeTable";
import { type Branch, type Gap, ownRect, type Structure, type Topic } from "./topic";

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

const made = new Map<string, Structure>();

/** Always the same object for one spec, since a branch keeps its layout under the same structure. */
export function structureOf({ structure, direction }: LayoutSpec): Structure {
  const key = `${structure} ${direction}`;
  const known = made.get(key) ?? STRUCTURES[structure](direction);
  made.set(key, known);
  return known;
}

const NONE: readonly never[] = [];

/** A branch's own structure holds, unless it only repeats the table that the branch is in. */
function ownStructure({ node, children }: Branch, inherited: Structure) {
  const own = children.length > 0 && node.layoutOverride && structureOf(node.layoutOverride);
  return own && !(own.table && own.table === inherited.table) ? own : undefined;
}

function plant(branch: Branch, inherited: Structure): Topic {
  const { node, depth, width, height, slot, weight, offset, runs } = branch;
  const own = ownStructure(branch, inherited);
  const rect = ownRect(branch);
  return {
    node,
    depth,
    width,
    height,
    slot,
    weight,
    offset,
    runs,
    children: NONE,
    x: 0,
    y: 0,
    structure: own ?? inherited,
    standsApart: own !== undefined && depth > 0,
    link: undefined,
    decorations: NONE,
    footprint: rect,
    extent: rect,
    outline: undefined,
    summarySide: "right",
    inTable: false,
    measure: undefined,
    below: undefined,
    meta: undefined,
  };
}

/**
 * Lays one tree out, entering only the branches that have no layout in the structure handed down to
 * them. Both passes are loops, so depth costs no stack.
 */
export function layOutBranch(top: Branch, structure: Structure, gap: Gap): Topic {
  const fresh: { branch: Branch; inherited: Structure; topic: Topic }[] = [];
  const topicFor = (branch: Branch, inherited: Structure): Topic => {
    // Placing a topic changes it, so a parent gets a copy. What lies below is shared.
    if (branch.arranged?.inherited === inherited) return { ...branch.arranged.topic };
    const topic = plant(branch, inherited);
    if (branch.children.length > 0) fresh.push({ branch, inherited, topic });
    return topic;
  };
  const result = topicFor(top, structure);
  for (const { branch, topic } of fresh) {
    const inherited = topic.structure.handDown(branch);
    topic.children = branch.children.map((child, index) => topicFor(child, inherited(index)));
  }
  for (const { branch, inherited, topic } of fresh.reverse()) {
    const { arrange, measure } = topic.structure;
    if (arrange) {
      arrange(topic, gap);
      encloseChildren(topic);
    } else topic.measure = measure?.(topic);
    branch.arranged = { inherited, topic: { ...topic } };
  }
  return result;
}
