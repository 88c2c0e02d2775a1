import type { ContentSearchHit } from "@velmora/format";
import { type LibraryEntry, UNTITLED_DOCUMENT } from "@velmora/model";
import { resolveDisplayTitle } from "./listModel";

export interface SearchResultGroup {
  documentId: string;
  documentTitle: string;
  entry: LibraryEntry | null;
  /** The title, the central topic or a first-level branch matched. */
  matchedEntryMeta: boolean;
  hits: ContentSearchHit[];
}

export const normalizeQuery = (text: string) => text.trim().toLocaleLowerCase();

function matchesEntry({ title, rootTitle = "", branches = [] }: LibraryEntry, query: string) {
  return [title, rootTitle, ...branches].some((text) => text.toLocaleLowerCase().includes(query));
}

function groupOf(entry: LibraryEntry, matchedEntryMeta: boolean): SearchResultGroup {
  const documentTitle = resolveDisplayTitle(entry);
  return { documentId: entry.id, documentTitle, entry, matchedEntryMeta, hits: [] };
}

function unlistedGroupOf({ documentId, documentTitle }: ContentSearchHit): SearchResultGroup {
  const title = documentTitle || UNTITLED_DOCUMENT;
  return { documentId, documentTitle: title, entry: null, matchedEntryMeta: false, hits: [] };
}

/** A hit without a snippet matched nothing but the document's title. */
function repeatsTitle(group: SearchResultGroup, { snippet }: ContentSearchHit) {
  return group.matchedEntryMeta && !snippet.trim();
}

/**
 * Documents that match by title, then those found only by their content. The engine searches every
 * record; `hiddenIds` are the documents that stay out of sight unless the library lists them.
 */
export function groupSearchResults(
  query: string,
  hits: readonly ContentSearchHit[],
  entries: readonly LibraryEntry[],
  hiddenIds: ReadonlySet<string>,
): SearchResultGroup[] {
  if (!query) return [];
  const entriesById = new Map(entries.map((entry) => [entry.id, entry]));
  const groups = new Map<string, SearchResultGroup>();
  for (const entry of entries) {
    if (matchesEntry(entry, query)) groups.set(entry.id, groupOf(entry, true));
  }
  for (const hit of hits) {
    const entry = entriesById.get(hit.documentId);
    if (!entry && hiddenIds.has(hit.documentId)) continue;
    const group =
      groups.get(hit.documentId) ?? (entry ? groupOf(entry, false) : unlistedGroupOf(hit));
    groups.set(hit.documentId, group);
    if (!repeatsTitle(group, hit)) group.hits.push(hit);
  }
  return [...groups.values()];
}
