import { type DocumentNode, sharedEnds } from "@velmora/format";

export type NodesById = Pick<ReadonlyMap<string, DocumentNode>, "get" | "has">;

/** Beyond this, a new index is cheaper than carrying the changes along. */
const MAX_CHANGES = 500;

/**
 * Indexes one version of a map's topics after another. Each index stays as it is. A later one lays
 * the changes over an earlier, so that an edit costs the same in a map of any size.
 */
export function createNodeIndexer(): (nodes: readonly DocumentNode[]) => NodesById {
  let last: readonly DocumentNode[] = [];
  let whole = new Map<string, DocumentNode>();
  /** Undefined for a topic that has gone. */
  let changes = new Map<string, DocumentNode | undefined>();

  return (nodes) => {
    const { head, tail } = sharedEnds(last, nodes);
    const gone = last.slice(head, last.length - tail);
    const come = nodes.slice(head, nodes.length - tail);
    last = nodes;
    if (changes.size + gone.length + come.length > MAX_CHANGES) {
      [whole, changes] = [new Map(), new Map()];
      for (const node of nodes) whole.set(node.id, node);
    } else {
      changes = new Map(changes);
      for (const { id } of gone) changes.set(id, undefined);
      for (const node of come) changes.set(node.id, node);
    }
    const [below, above] = [whole, changes];
    const get = (id: string) => (above.has(id) ? above.get(id) : below.get(id));
    return { get, has: (id) => get(id) !== undefined };
  };
}
