import type { OpId, PeerID } from "loro-crdt";

/** Names the operation that wrote a character, or that gave an item its place. */
export type Stamp = string;

export const stampOf = ({ peer, counter }: OpId): Stamp => `${counter}@${peer}`;

export const idOf = (stamp: Stamp): OpId => {
  const [counter = "", peer = ""] = stamp.split("@");
  return { peer: peer as PeerID, counter: Number(counter) };
};

/**
 * Undo restores a character or a place by a new operation, but older steps name the first one. What an
 * action notes here stays when it fails, and does no harm: it is about operations that went with the
 * action, or about a place that was the former one already.
 */
export class Origins {
  private readonly firsts = new Map<Stamp, Stamp>();

  of(stamp: Stamp): Stamp {
    return this.firsts.get(stamp) ?? stamp;
  }

  noteRestored(stamp: Stamp, earlier: Stamp): void {
    this.firsts.set(stamp, this.of(earlier));
  }
}
