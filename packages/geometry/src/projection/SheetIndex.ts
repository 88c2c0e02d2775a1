import type { DocumentNode } from "@velmora/format";
import type { Branch } from "../layout/topic";
import { childrenByParent } from "../siblings";
import { visibleTree } from "./visibleTree";

/** What is known of one topic from one projection to the next. */
export interface Entry {
  node: DocumentNode;
  slot: number;
  children: readonly Entry[];
  /** The number of topics in its subtree, or 0 while that has to be counted again. */
  weight: number;
  branch: Branch | undefined;
}

const NONE: readonly never[] = [];

/** What is left of two lists without the nodes that kept their places, counted from either end. */
function differences(before: readonly DocumentNode[], after: readonly DocumentNode[]) {
  const gone: DocumentNode[] = [];
  const come: DocumentNode[] = [];
  let start = 0;
  while (start < before.length && before[start] === after[start]) start++;
  for (let b = before.length - 1, a = after.length - 1; b >= start || a >= start; b--, a--) {
    const old = b >= start ? before[b] : undefined;
    const node = a >= start ? after[a] : undefined;
    if (old === node) continue;
    if (old) gone.push(old);
    if (node) come.push(node);
  }
  return { gone, come };
}

/** Counts the subtrees that have changed, and no others. */
function weigh(top: Entry): number {
  const stale = top.weight ? [] : [top];
  for (const { children } of stale) {
    for (const child of children) if (!child.weight) stale.push(child);
  }
  for (const entry of stale.reverse()) {
    entry.weight = entry.children.reduce((sum, { weight }) => sum + weight, 1);
  }
  return top.weight;
}

/**
 * The topics of a sheet as a tree that follows their list. A node that is the same object as before
 * counts as unchanged, and an entry keeps its branch until something in or below it changes.
 */
export class SheetIndex {
  /** A number for every id ever met, by which any projection finds a topic's row. */
  readonly slots = new Map<string, number>();
  readonly entries = new Map<string, Entry>();
  /** The main root first. Only a damaged sheet has more. */
  tops: Entry[] = [];
  private nodes: readonly DocumentNode[] = NONE;
  /** The root that leads to all the nodes, if it does. */
  private soundRootId: string | undefined;

  follow(nodes: readonly DocumentNode[], rootId: string): void {
    if (rootId !== this.soundRootId) {
      this.entries.clear();
      this.nodes = NONE;
    }
    if (nodes !== this.nodes) this.takeChanges(nodes, rootId);
    const root = this.entries.get(rootId);
    const sound = root !== undefined && weigh(root) === nodes.length;
    this.soundRootId = sound ? rootId : undefined;
    if (sound) this.tops = [root];
    else this.splitIntoTrees(nodes, rootId);
  }

  /** Gives up the branches that hold this topic. */
  touch(id: string): void {
    let entry = this.entries.get(id);
    for (; entry?.weight; entry = this.parentOf(entry)) {
      entry.weight = 0;
      entry.branch = undefined;
    }
  }

  /** Makes all weights valid again after some topics were touched. */
  reweigh(): void {
    for (const top of this.tops) weigh(top);
  }

  parentOf({ node: { parentId } }: Entry): Entry | undefined {
    return parentId ? this.entries.get(parentId) : undefined;
  }

  private takeChanges(nodes: readonly DocumentNode[], rootId: string) {
    const { entries } = this;
    const { gone, come } = differences(this.nodes, nodes);
    this.nodes = nodes;
    const parentIds = new Set<string | undefined>();
    const staying = new Set<string>();
    for (const node of come) {
      const entry = entries.get(node.id);
      parentIds.add(node.parentId);
      if (!entry) {
        this.add(node);
        continue;
      }
      staying.add(node.id);
      if (entry.node !== node) this.touch(node.id);
      entry.node = node;
    }
    for (const { id, parentId } of gone) {
      parentIds.add(parentId);
      if (!staying.has(id)) entries.delete(id);
    }
    // The root is nobody's child, so that no way down from it runs in a circle.
    const regrouped = nodes.filter((node) => parentIds.has(node.parentId) && node.id !== rootId);
    const children = childrenByParent(regrouped);
    for (const id of parentIds) if (id) this.setChildren(id, children.get(id) ?? NONE);
  }

  private add(node: DocumentNode) {
    const slot = this.slots.get(node.id) ?? this.slots.size;
    this.slots.set(node.id, slot);
    this.entries.set(node.id, { node, slot, children: NONE, weight: 0, branch: undefined });
  }

  private setChildren(id: string, nodes: readonly DocumentNode[]) {
    const parent = this.entries.get(id);
    if (!parent) return;
    const children: Entry[] = [];
    for (const node of nodes) {
      const child = this.entries.get(node.id);
      if (child?.node === node) children.push(child);
    }
    const known = parent.children;
    if (known.length === children.length && known.every((one, at) => one === children[at])) return;
    this.touch(id);
    parent.children = children;
  }

  /** Cuts the further trees loose. Nothing of this is kept: the next list is read from scratch. */
  private splitIntoTrees(nodes: readonly DocumentNode[], rootId: string) {
    this.tops = visibleTree(nodes, rootId).rows.flatMap(
      ({ node, depth }) => (depth === 0 && this.entries.get(node.id)) || [],
    );
    const tops = new Set(this.tops);
    for (const parent of new Set(this.tops.map((top) => this.parentOf(top)))) {
      if (!parent) continue;
      this.touch(parent.node.id);
      parent.children = parent.children.filter((child) => !tops.has(child));
    }
    this.reweigh();
  }
}
