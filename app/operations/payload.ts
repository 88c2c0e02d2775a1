import { acceptsNewContent, type Core } from "@velmora/model";

/** The members that have a value: an optional key is left out, never sent empty. */
export function ifGiven<Members extends Record<string, unknown>>(
  members: Members,
): Partial<Members> {
  const given: Partial<Members> = {};
  for (const key in members) if (members[key]) given[key] = members[key];
  return given;
}

/** The engine knows nothing of the trash or of cloud roles, so it is told which maps to pass over. */
export function mapsToPassOver({ latestModel: model }: Core): { skipDocumentIds?: string[] } {
  const closed = model.entries.filter((entry) => !acceptsNewContent(entry, model));
  return closed.length > 0 ? { skipDocumentIds: closed.map(({ id }) => id) } : {};
}
