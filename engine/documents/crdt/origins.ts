import type { OpId } from "loro-crdt";

/** Names the operation that wrote a character, or that gave an item its place. */
export type Stamp = string;

export const stampOf = ({ peer, counter }: OpId): Stamp => `${counter}@${peer}`;

/**
 * Undo restores a character or a place by a new operation, but older steps name the first one.
 * It learns of new stamps, and of places that already are as they were, so an action that fails
 * leaves nothing here that could mislead.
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
