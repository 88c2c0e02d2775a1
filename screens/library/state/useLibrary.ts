/*
 * Gathers the model, the store's state, the preferences and the layout metrics into one object for
 * the library's components. Facts are taken flat from the model, the merged lists are built from
 * them, and filters, sorting and search work on those lists. Results pass through shallow
 * comparison, so an unchanged one keeps its identity and the memoised steps that depend on it are
 * skipped. Behind an open document, the sources of the merged lists stand still.
 */
import { activeCollections, useAppPreferences } from "@velmora/storage";
import { type PresentationFrame, useLayoutMetrics } from "@velmora/ui";
import { useEffect, useLayoutEffect, useMemo, useState, useSyncExternalStore } from "react";
import { Keyboard } from "react-native";
import { useRegainedAccess } from "@/cloud/account/useRegainedAccess";
import { buildUnifiedLibraryEntries, buildUnifiedTrashEntries } from "@/cloud/sync/libraryLists";
import { type LibraryFacts, selectLibraryFacts } from "./facts";
import { type LibraryInputs, type LibraryState, LibraryStore } from "./LibraryStore";
import { countCollections, findFeaturedEntry, findInboxEntryId, sortEntries } from "./listModel";
import { groupSearchResults, normalizeQuery } from "./searchResults";

/** The same object for as long as every member of `next` stays the same. */
function useShallowStable<T extends Record<string, unknown>>(next: T): T {
  const [kept, keep] = useState(next);
  // Only the keys of `next` are checked, so each caller has to pass the same set of keys on every
  // render.
  if (Object.keys(next).every((key) => Object.is(kept[key], next[key]))) return kept;
  // Setting state while rendering makes React render again at once, and that pass finds the
  // members equal. A member created anew on each render would repeat this without end, so callers
  // pass stable or memoised values.
  keep(next);
  return next;
}

/** What the lists are made of stands still behind the editor, so that edits do not reorder them. */
function useStill<T>(value: T, still: boolean): T {
  const [kept, keep] = useState(value);
  // When `still` ends, the newest value is taken and those in between are never seen.
  if (still || kept === value) return kept;
  keep(value);
  return value;
}

function useUnifiedLists(facts: LibraryFacts, still: boolean) {
  const current = useShallowStable({
    entries: facts.entries,
    localTrash: facts.localTrash,
    owedToCloudTrashIds: facts.owedToCloudTrashIds,
    signedIn: facts.signedIn,
    accountId: facts.accountId,
    cloudDocuments: facts.cloudDocuments,
    cloudTrash: facts.cloudTrash,
    cloudCatalogLoaded: facts.cloudCatalogLoaded,
    cleanSyncedIds: facts.cleanSyncedIds,
    pausedLocalOnlyIds: facts.pausedLocalOnlyIds,
  });
  const sources = useStill(current, still);
  return useMemo(() => {
    const trashEntries = buildUnifiedTrashEntries(sources);
    const unifiedEntries = buildUnifiedLibraryEntries(sources);
    // Gathers the device's own entries and the trash, then takes out what is listed. With entries
    // `a` and `b`, trashed `c` and only `a` listed, `b` and `c` remain hidden.
    const hiddenIds = new Set([...sources.entries, ...trashEntries].map(({ id }) => id));
    for (const { id } of unifiedEntries) hiddenIds.delete(id);
    return { unifiedEntries, trashEntries, hiddenIds };
  }, [sources]);
}

function useLists(facts: LibraryFacts, state: LibraryState, still: boolean) {
  const { libraryShelf, signedIn, cloudRecencyTrusted } = facts;
  const { libraryScope, locationFilter, sortOrder, collectionFilter, contentHits } = state;
  const { lastOpenedById, quickCaptureTargetId } = useAppPreferences();
  const { unifiedEntries, trashEntries, hiddenIds } = useUnifiedLists(facts, still);
  const normalizedQuery = normalizeQuery(state.searchQuery);

  // Kept apart from the sorting, so that a new filter or sort order does not count the collections
  // again.
  const shelved = useMemo(
    () => ({
      collections: activeCollections(libraryShelf),
      collectionCounts: countCollections(unifiedEntries, libraryShelf),
      inboxEntryId: findInboxEntryId(unifiedEntries, quickCaptureTargetId),
    }),
    [unifiedEntries, libraryShelf, quickCaptureTargetId],
  );
  const sources = useShallowStable({
    unifiedEntries,
    libraryShelf,
    signedIn,
    cloudRecencyTrusted,
    lastOpenedById,
  });
  const filters = useShallowStable({ libraryScope, locationFilter, sortOrder, collectionFilter });
  const ordered = useMemo(() => {
    const sortedEntries = sortEntries(sources, filters);
    const featuredEntry = findFeaturedEntry(sortedEntries, sources, filters, shelved.inboxEntryId);
    // Compares by identity, which works because the featured entry comes out of this same array.
    // Without one, nothing is removed.
    const remainingEntries = sortedEntries.filter((entry) => entry !== featuredEntry);
    return { sortedEntries, featuredEntry, remainingEntries };
  }, [sources, filters, shelved.inboxEntryId]);
  const searchResults = useMemo(
    () => groupSearchResults(normalizedQuery, contentHits, unifiedEntries, hiddenIds),
    [normalizedQuery, contentHits, unifiedEntries, hiddenIds],
  );

  return useShallowStable({
    unifiedEntries,
    trashEntries,
    hiddenIds,
    searchResults,
    ...shelved,
    ...ordered,
  });
}

/** Everything that the pieces of the screen draw from. It keeps its identity while that does. */
export function useLibrary(inputs: LibraryInputs, frame: PresentationFrame, behindEditor: boolean) {
  // The initializer makes one store for the life of the component. Later inputs reach it through
  // `follow` instead.
  const [store] = useState(() => new LibraryStore(inputs, () => Keyboard.dismiss()));
  // Has no dependency list on purpose: each committed render hands over its inputs, before the
  // passive effects run.
  useLayoutEffect(() => store.follow(inputs));
  const state = useSyncExternalStore(store.subscribe, store.get);
  const { entries, document } = inputs.model;
  // Without an open document nothing is frozen, even if `behindEditor` is set.
  const still = behindEditor && document !== null;
  // The entries are held still before the facts are taken. Otherwise each edit that replaces them
  // would give `facts` a new identity, and with it the whole result.
  const facts = useShallowStable(selectLibraryFacts(inputs.model, useStill(entries, still)));
  useRegainedAccess(facts.cloudReachable, state.screenError, () => store.set({ screenError: "" }));
  const lists = useLists(facts, state, still);
  // Runs again when the merged lists are rebuilt, since that is when `hiddenIds` becomes a new
  // set.
  useEffect(() => store.passOverInSearch([...lists.hiddenIds]), [store, lists.hiddenIds]);
  const metrics = useLayoutMetrics();
  const { actions } = inputs;

  // Covers both the store's own operations and a model that is busy with no document open.
  const controlsDisabled = state.operationRunning || facts.busy;
  const libraryReady = facts.libraryPhase === "ready";
  return useShallowStable({
    store,
    actions,
    frame,
    metrics,
    state,
    facts,
    lists,
    libraryReady,
    controlsDisabled,
    /** For the controls that open or create a document. */
    workDisabled: controlsDisabled || !libraryReady,
    searching: state.searchQuery.trim() !== "",
    shortWindow: metrics.height < 460,
  });
}

export type Library = ReturnType<typeof useLibrary>;

export interface LibraryProps {
  library: Library;
}
