import type { BaseDirection, DocumentGroups, DocumentNode } from "@velmora/format";
import { MAP_LAYOUT } from "@velmora/tokens";
import { ORIGIN } from "../layout/axes";
import { type Run, resolveRuns } from "../layout/groupFrames";
import type { Branch } from "../layout/topic";
import type { TreeRow } from "../layout/types";
import { estimateNodeSize } from "./nodeSize";
import type { Entry, SheetIndex } from "./SheetIndex";
import type { ProjectTreeOptions } from "./types";

const { nodeHeight, rootNodeHeight, padding, parentGap } = MAP_LAYOUT;
const NONE: readonly never[] = [];

/** One tree of a sheet, with the groups around the whole of it. */
export interface GrownTree {
  top: Branch;
  runs: readonly Run[];
}

/** All that goes into a branch besides its nodes. */
interface Conditions extends ProjectTreeOptions {
  rootId: string;
  maxWidthCap: number | undefined;
  /** By the parent that they lie under. Those around a tree are listed by the id of its top. */
  runs: ReadonlyMap<Entry | string, readonly Run[]>;
}

const shownBelow = ({ node, children }: Entry, { collapsedIds }: ProjectTreeOptions) =>
  collapsedIds?.has(node.id) ? NONE : children;

/** A map of at most two levels that grows to one side narrows its topics to fit the view. */
function widthCap(tops: readonly Entry[], direction: BaseDirection, options: ProjectTreeOptions) {
  const { viewportWidth } = options;
  if (!viewportWidth || direction === "both" || direction === "down") return undefined;
  const second = tops.flatMap((top) => shownBelow(top, options));
  if (second.some((entry) => shownBelow(entry, options).length > 0)) return undefined;
  const levels = second.length > 0 ? 2 : 1;
  return Math.floor((viewportWidth - 2 * padding - (levels - 1) * parentGap) / levels);
}

function runsOf(index: SheetIndex, groups: DocumentGroups | undefined): Conditions["runs"] {
  if (!groups) return new Map();
  return resolveRuns<Entry | string>(groups, (id) => {
    const entry = index.entries.get(id);
    if (!entry) return undefined;
    const parent = index.tops.includes(entry) ? undefined : index.parentOf(entry);
    if (!parent) return { parent: id, parentId: null, index: 0 };
    return { parent, parentId: parent.node.id, index: parent.children.indexOf(entry) };
  });
}

function sameRuns(a: readonly Run[] = NONE, b: readonly Run[] = NONE): boolean {
  const isSame = ({ kind, group, first, last }: Run, other: Run | undefined) =>
    group === other?.group && kind === other.kind && first === other.first && last === other.last;
  return a.length === b.length && a.every((run, at) => isSame(run, b[at]));
}

/** The topics for which the two differ. */
function* affectedIds(a: Conditions, b: Conditions, { entries }: SheetIndex): Generator<string> {
  if (a.maxWidthCap !== b.maxWidthCap || a.leastWidthOf !== b.leastWidthOf) yield* entries.keys();
  if (a.assets !== b.assets || a.assetDataUris !== b.assetDataUris) {
    for (const { node } of entries.values()) if (node.assetIds) yield node.id;
  }
  const sameField =
    a.editingId === b.editingId &&
    a.editingWidth === b.editingWidth &&
    a.editingHeight === b.editingHeight;
  for (const [one, other] of [
    [a, b],
    [b, a],
  ] as const) {
    if (!sameField && one.editingId) yield one.editingId;
    if (one.collapsedIds !== other.collapsedIds) {
      for (const id of one.collapsedIds ?? NONE) if (!other.collapsedIds?.has(id)) yield id;
    }
    for (const [id, height] of one.normalHeights ?? NONE) {
      if (other.normalHeights?.get(id) !== height) yield id;
    }
    for (const [parent, runs] of one.runs) {
      if (typeof parent === "string" || sameRuns(runs, other.runs.get(parent))) continue;
      yield parent.node.id;
    }
  }
}

/**
 * Sums of binary fractions are exact, where those of thirds of a pixel are not. So a gap is the same
 * wherever on the canvas it lies, and rounding never tips a relation into another route.
 */
const onGrid = (length: number) => Math.ceil(length * 1024) / 1024;

function offsetOf({ canvasOffset: by }: DocumentNode) {
  return by?.x || by?.y ? { x: onGrid(by.x), y: onGrid(by.y) } : ORIGIN;
}

function sizerFor(conditions: Conditions) {
  const { rootId, assets, assetDataUris, maxWidthCap, normalHeights, leastWidthOf } = conditions;
  const { editingId, editingWidth, editingHeight = nodeHeight } = conditions;
  const assetsById = new Map(assets?.map((asset) => [asset.id, asset]));
  const sizing = { assetsById, assetDataUris, maxWidthCap };
  return (row: TreeRow, collapsed: boolean) => {
    const { node, depth } = row;
    const estimate = estimateNodeSize(node, depth, sizing);
    const edited = node.id === editingId;
    const wanted = (edited ? editingWidth : undefined) ?? leastWidthOf?.(row, collapsed) ?? 0;
    const known = edited ? editingHeight : normalHeights?.get(node.id);
    return {
      width: Math.max(estimate.width, Math.min(wanted, maxWidthCap ?? wanted)),
      height: Math.max(
        node.id === rootId ? rootNodeHeight : nodeHeight,
        onGrid(known ?? estimate.height),
      ),
    };
  };
}

/** Makes the branches that are missing, or stand at another depth now. */
function grow(tops: readonly Entry[], conditions: Conditions) {
  const sizeOf = sizerFor(conditions);
  const rows: (TreeRow & { entry: Entry })[] = [];
  const meet = (entry: Entry, depth: number) => {
    if (entry.branch?.depth !== depth) rows.push({ node: entry.node, depth, entry });
  };
  for (const top of tops) meet(top, 0);
  for (const { entry, depth } of rows) {
    for (const child of shownBelow(entry, conditions)) meet(child, depth + 1);
  }
  for (const row of rows.reverse()) {
    const { node, depth, entry } = row;
    const { slot, weight } = entry;
    const collapsed = conditions.collapsedIds?.has(node.id) ?? false;
    const { width, height } = sizeOf(row, collapsed);
    const isOpen = !collapsed && entry.children.length > 0;
    const children = isOpen ? entry.children.flatMap(({ branch }) => branch ?? NONE) : NONE;
    const runs = (isOpen && conditions.runs.get(entry)) || NONE;
    entry.branch = {
      node,
      depth,
      width,
      height,
      slot,
      weight,
      offset: offsetOf(node),
      children,
      runs,
      arranged: undefined,
    };
  }
}

/** Sizes the visible topics. A branch in which nothing has changed stays the object that it was. */
export function createGrower(index: SheetIndex) {
  let last: Conditions | undefined;
  return (rootId: string, direction: BaseDirection, options: ProjectTreeOptions) => {
    const maxWidthCap = widthCap(index.tops, direction, options);
    const runs = runsOf(index, options.groups);
    const conditions = { ...options, rootId, maxWidthCap, runs };
    if (last) for (const id of affectedIds(last, conditions, index)) index.touch(id);
    last = conditions;
    index.reweigh();
    grow(index.tops, conditions);
    const trees = index.tops.flatMap(({ node, branch }): GrownTree[] =>
      branch ? [{ top: branch, runs: runs.get(node.id) ?? NONE }] : [],
    );
    return { trees, maxWidthCap };
  };
}
