import { type DocumentGroups, type EngineDocument, isRecord, sharedEnds } from "@velmora/format";

/** Equality of plain data, where a member that is undefined counts as absent. */
function sameValue(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((item, i) => sameValue(item, b[i]));
  }
  if (!isRecord(a) || !isRecord(b)) return false;
  for (const key in a) if (!sameValue(a[key], b[key])) return false;
  for (const key in b) if (a[key] === undefined && b[key] !== undefined) return false;
  return true;
}

/** `next`, or `previous` in its place when they are equal, so that memoised views stay still. */
export function keepIdentity<T>(previous: T | undefined, next: T): T {
  return previous !== undefined && sameValue(previous, next) ? previous : next;
}

/** `keepIdentity` for each item, wherever it has moved to, and for the list. */
export function keepItemIdentity<T extends { id: string }>(
  previous: T[] | undefined,
  next: T[],
): T[] {
  if (!previous) return next;
  const { head, tail } = sharedEnds(previous, next);
  const before = previous.slice(head, previous.length - tail);
  let byId: Map<string, T> | undefined;
  const predecessor = ({ id }: T, index: number) => {
    if (before[index]?.id === id) return before[index];
    byId ??= new Map(before.map((item) => [item.id, item]));
    return byId.get(id);
  };
  const kept = next
    .slice(head, next.length - tail)
    .map((item, index) => keepIdentity(predecessor(item, index), item));
  const unchanged = kept.length === before.length && kept.every((item, i) => item === before[i]);
  return unchanged ? previous : next.slice(0, head).concat(kept, next.slice(next.length - tail));
}

function keepGroupIdentity(previous: DocumentGroups | undefined, next: DocumentGroups) {
  return keepIdentity(previous, {
    ...next,
    boundaries: keepItemIdentity(previous?.boundaries, next.boundaries),
    summaries: keepItemIdentity(previous?.summaries, next.summaries),
  });
}

/** A reply is fresh JSON throughout. This gives back the objects of all that the edit left alone. */
export function keepDocumentIdentity(
  previous: EngineDocument | null,
  next: EngineDocument,
): EngineDocument {
  if (previous?.id !== next.id) return next;
  const nodes = keepItemIdentity(previous.nodes, next.nodes);
  return keepIdentity(nodes === previous.nodes ? previous : undefined, {
    ...next,
    nodes,
    relations: next.relations && keepItemIdentity(previous.relations, next.relations),
    groups: next.groups && keepGroupIdentity(previous.groups, next.groups),
    sheets: keepItemIdentity(previous.sheets, next.sheets),
    assets: keepItemIdentity(previous.assets, next.assets),
    layoutSpec: keepIdentity(previous.layoutSpec, next.layoutSpec),
    theme: keepIdentity(previous.theme, next.theme),
  });
}
