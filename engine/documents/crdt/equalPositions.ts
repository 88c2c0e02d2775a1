// Earlier builds gave equal positions to items that two devices added at one place. Loro makes room
// between such items by moving them, and that move would override one that somebody really meant.
import type { LoroDoc, LoroTree, OpId, TreeID } from "loro-crdt";
import { randomHex } from "../ids";
import { withHandle } from "./handles";

interface Placed {
  target: TreeID;
  position: string;
  by: OpId;
}

function childrenOf(tree: LoroTree, parent: TreeID | undefined): Placed[] {
  const above = parent && tree.getNodeByID(parent);
  const children = above ? withHandle(above, (node) => node.children()) : tree.roots();
  return (children ?? []).map((child) =>
    withHandle(child, (node) => ({
      target: node.id,
      position: node.fractionalIndex() ?? "",
      by: node.getLastMoveId() ?? node.creationId(),
    })),
  );
}

/** The siblings' positions after Loro has made room, tried on a copy. */
function spreadPositions(doc: LoroDoc, tree: LoroTree, parent: TreeID | undefined, index: number) {
  const siblings = withHandle(doc.fork(), (copy) =>
    withHandle(copy.getTree(tree.id), (trial) => {
      trial.createNode(parent, index).free();
      return childrenOf(trial, parent);
    }),
  );
  return new Map(siblings.map(({ target, position }) => [target, position]));
}

/**
 * Makes room before the child at `index`. Each move is written as the very next operation after the
 * one that placed its item, by a peer whose short id loses a tie. Any later move thus wins over it.
 */
export function makeRoom(doc: LoroDoc, tree: LoroTree, parent: TreeID | undefined, index: number) {
  const spread = spreadPositions(doc, tree, parent, index);
  for (const { target, position, by } of childrenOf(tree, parent)) {
    const fractional_index = spread.get(target) ?? position;
    if (fractional_index === position) continue;
    const { lamport, counter, timestamp } = doc.getChangeAt(by);
    const content = { type: "move", target, parent: parent ?? null, fractional_index };
    const change = {
      id: `0@${BigInt(`0x${randomHex(5)}`)}`,
      deps: [`${by.counter}@${by.peer}`],
      lamport: lamport + by.counter - counter + 1,
      timestamp,
      ops: [{ container: tree.id, counter: 0, content }],
    };
    doc.importJsonUpdates(
      JSON.stringify({ schema_version: 1, start_version: {}, peers: null, changes: [change] }),
    );
  }
}
