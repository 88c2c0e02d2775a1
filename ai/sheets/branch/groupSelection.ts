// A selection of change groups never holds a group without those that it depends on.
import { type AiDraftGroup, ownValue } from "@velmora/format";
import type { BranchGroupMeta } from "../../session";

type Groups = readonly AiDraftGroup[];
type Meta = Readonly<Record<string, BranchGroupMeta>>;

/**
 * Either mark is enough. Without an entry in `meta` the group's own flag decides.
 */
export function isDestructive(group: AiDraftGroup, meta: Meta): boolean {
  return group.destructive || ownValue(meta, group.id)?.hasRemove === true;
}

export function dependenciesOf(groupId: string, meta: Meta): string[] {
  return ownValue(meta, groupId)?.dependsOn ?? [];
}

/**
 * Changes the set it is given. It repeats because a removal can undo a group already passed: if A
 * needs B and B needs an absent R, the first pass drops only B and the second drops A. Groups that
 * need just each other stay.
 */
function withoutUnsupported(selection: Set<string>, needsOf: (id: string) => string[]) {
  let sizeBefore: number;
  do {
    sizeBefore = selection.size;
    for (const id of selection) {
      if (!needsOf(id).every((needed) => selection.has(needed))) selection.delete(id);
    }
  } while (selection.size < sizeBefore);
  return selection;
}

/** Nothing is removed, and nothing rests on a missing group, unless the user asks for it. */
export function resolveInitialBranchSelection(groups: Groups, meta: Meta): Set<string> {
  const harmless = groups.filter((group) => !isDestructive(group, meta)).map(({ id }) => id);
  return withoutUnsupported(new Set(harmless), (id) => dependenciesOf(id, meta));
}

export function toggleBranchGroupSelection(
  selection: ReadonlySet<string>,
  groupId: string,
  groups: Groups,
  meta: Meta,
): Set<string> {
  const known = new Set(groups.map(({ id }) => id));
  // Dependencies outside the draft are ignored here, unlike in the initial selection, so the user
  // can still tick such a group.
  const needsOf = (id: string) => dependenciesOf(id, meta).filter((needed) => known.has(needed));
  const next = new Set(selection);
  if (next.delete(groupId)) return withoutUnsupported(next, needsOf);

  // The loop also visits ids pushed while it runs. Skipping those already selected ends it when
  // groups need each other.
  const queue = [groupId];
  for (const id of queue) {
    if (!known.has(id) || next.has(id)) continue;
    next.add(id);
    queue.push(...needsOf(id));
  }
  return next;
}
