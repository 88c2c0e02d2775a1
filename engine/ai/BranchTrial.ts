/*
 * Rehearses edit operations on an in-memory copy of one branch, so that a list of them is either
 * carried through to the end or answered with a reason. The copy maps each topic id to its node,
 * the order of its children and whether it may be touched. Building it compares the live branch
 * with the nodes a draft was made from. Trying operations clones the copy, then checks and
 * performs them one at a time, each against the state left by the one before. Nothing here writes
 * to a live topic.
 */
import type { AiOperation } from "@velmora/format";
import { branchOf, flatten, type Topic } from "../documents/content";
import { contextNodesOf, isSameNode, type ContextNode as Node } from "./context";

/**
 * Replaced and never mutated, which is what lets a cloned map share its entries with the trial it
 * came from.
 */
interface Entry {
  readonly node: Node;
  readonly childIds: readonly string[];
  /** "edited": the service saw another version of it, or none. "private": it may never see it. */
  readonly state: "open" | "edited" | "private";
}

// Each completes the sentence "这组建议…".
const FAULTS = {
  unknown: "指向了分支之外或已不存在的节点",
  private: "会改动私密节点",
  edited: "会覆盖生成之后的手动修改",
  tree: "会破坏脑图的层级结构",
  long: "含有过长的标题",
};

/** A longer title is refused and not cut, since it may carry the user's own words. */
const MAX_TITLE_CHARS = 2000;

/** A copy of a branch on which operations are tried before any of them touches the document. */
export class BranchTrial {
  private constructor(
    private readonly rootId: string,
    private readonly entries: Map<string, Entry>,
    /** Also the ids of the rest of the sheet, and of topics that were removed on the way. */
    private readonly takenIds: Set<string>,
  ) {}

  static of(root: Topic, seen: readonly Node[], sheetIds: Iterable<string>): BranchTrial {
    const before = new Map(seen.map((node) => [node.id, node]));
    const now = new Map(contextNodesOf(root).map((node) => [node.id, node]));
    const entries = branchOf(root).map(({ id, parent, children }): [string, Entry] => {
      const node = now.get(id);
      const childIds = children.map((child) => child.id);
      if (node) {
        return [
          id,
          { node, childIds, state: isSameNode(node, before.get(id)) ? "open" : "edited" },
        ];
      }
      // Keeps the links of a private topic but not its text, so that walks up and down the tree
      // still pass through it.
      const blank = { id, parentId: parent?.id ?? null, title: "", note: "" };
      return [id, { node: blank, childIds, state: "private" }];
    });
    return new BranchTrial(root.id, new Map(entries), new Set(sheetIds));
  }

  /** The branch after all the operations, or why one of them cannot be done. */
  after(operations: readonly AiOperation[]): BranchTrial | string {
    // A failure halfway drops this clone with the operations already performed on it, and the
    // trial that was asked stays usable.
    const next = new BranchTrial(this.rootId, new Map(this.entries), new Set(this.takenIds));
    for (const operation of operations) {
      const fault = next.faultOf(operation);
      if (fault) return FAULTS[fault];
      next.perform(operation);
    }
    return next;
  }

  publicNodes(): Node[] {
    // The order comes from the child lists. The map itself would give new topics last and moved
    // ones at their old place.
    return this.branch(this.rootId).flatMap(({ node, state }) => (state === "private" ? [] : node));
  }

  private faultOf(operation: AiOperation): keyof typeof FAULTS | undefined {
    const { id, type } = operation;
    // A title that is already longer than the limit may stay as long as it is: with 2500
    // characters now, 2500 pass and 2501 do not.
    const room = Math.max(MAX_TITLE_CHARS, this.entries.get(id)?.node.title.length ?? 0);
    if ("title" in operation && (operation.title?.length ?? 0) > room) return "long";
    // Holds for additions and moves alike. An edited parent is accepted, since gaining a child
    // overwrites nothing that was typed there.
    if ("parentId" in operation) {
      const parent = this.entries.get(operation.parentId);
      if (!parent) return "unknown";
      if (parent.state === "private") return "private";
    }
    if (type === "add") return this.takenIds.has(id) ? "tree" : undefined;

    const entry = this.entries.get(id);
    if (!entry) return "unknown";
    if (type !== "update" && id === this.rootId) return "tree";
    // The new parent may be neither the topic itself nor anything below it, or the moved part
    // would hang from itself and be cut off from the root.
    if (type === "move" && this.liesIn(operation.parentId, id)) return "tree";
    // A removal takes everything below along, so one private or edited descendant is enough to
    // stop it. When both occur, "private" is reported, as it is looked for first.
    const states = (type === "remove" ? this.branch(id) : [entry]).map(({ state }) => state);
    return (["private", "edited"] as const).find((state) => states.includes(state));
  }

  private perform(operation: AiOperation): void {
    const { id } = operation;
    if (operation.type === "add") {
      const { parentId, title, note } = operation;
      this.takenIds.add(id);
      // Open from the start, so that later operations may update, move or remove what an earlier
      // one added.
      this.entries.set(id, { node: { id, parentId, title, note }, childIds: [], state: "open" });
      this.attach(id, parentId, operation.index);
    } else if (operation.type === "update") {
      this.changeNode(id, ({ title, note }) => ({
        title: operation.title ?? title,
        note: operation.note ?? note,
      }));
    } else if (operation.type === "move") {
      // Detaching must come first, because it finds the old parent through the `parentId` that
      // attaching overwrites. It also means that the index counts the siblings without the topic:
      // moving a to index 1 within a, b, c gives b, a, c.
      this.detach(id);
      this.attach(id, operation.parentId, operation.index);
    } else {
      this.detach(id);
      // The whole branch is collected before the first deletion, since the walk needs the child
      // lists that are about to go.
      for (const { node } of this.branch(id)) this.entries.delete(node.id);
    }
  }

  private attach(id: string, parentId: string, index: number | undefined): void {
    this.changeChildren(parentId, (ids) => {
      // Without an index the topic goes last. So it does with one past the end, because `slice`
      // clamps: index 5 among two children appends.
      const at = index ?? ids.length;
      return [...ids.slice(0, at), id, ...ids.slice(at)];
    });
    this.changeNode(id, () => ({ parentId }));
  }

  private detach(id: string): void {
    this.changeChildren(this.parentOf(id) ?? "", (ids) => ids.filter((other) => other !== id));
  }

  private changeNode(id: string, change: (node: Node) => Partial<Node>): void {
    const entry = this.entries.get(id);
    if (entry) this.entries.set(id, { ...entry, node: { ...entry.node, ...change(entry.node) } });
  }

  private changeChildren(id: string, change: (ids: readonly string[]) => string[]): void {
    const entry = this.entries.get(id);
    if (entry) this.entries.set(id, { ...entry, childIds: change(entry.childIds) });
  }

  private parentOf(id: string): string | null {
    return this.entries.get(id)?.node.parentId ?? null;
  }

  private liesIn(id: string, ancestorId: string): boolean {
    let at: string | null = id;
    // Ends because `faultOf` lets no cycle arise, and an id without an entry counts as having no
    // parent.
    while (at !== null && at !== ancestorId) at = this.parentOf(at);
    return at !== null;
  }

  private branch(id: string): Entry[] {
    const ids = flatten(id, (at) => this.entries.get(at)?.childIds ?? []);
    return ids.flatMap((at) => this.entries.get(at) ?? []);
  }
}
