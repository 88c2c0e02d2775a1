/*
 * Turns the library's current state into lists of choices: scopes, collections, managing
 * collections, and the workbench. Each is plain data with a callback into the store, so chips and
 * sidebar rows can be drawn from the same list. Nothing is remembered here; the lists have to be
 * built anew when the library changes.
 */
import type { UiIconName } from "@velmora/ui";
import { isScopeSelected, LIBRARY_SCOPES, namesCollection } from "./filters";
import type { Library } from "./useLibrary";

/** A place to go to, drawn as a chip on narrow windows and as a sidebar row on wide ones. */
export interface Choice {
  testID: string;
  label: string;
  /** Spoken in place of the label and the count. */
  spokenLabel?: string;
  icon?: UiIconName;
  /** Not shown when 0. */
  count?: number;
  selected?: boolean;
  disabled: boolean;
  onPress: () => void;
}

export function scopeChoices({ state, lists, store, searching, workDisabled }: Library): Choice[] {
  // Only the trash carries a count. No scope is marked while a search is on.
  return LIBRARY_SCOPES.map(({ key, label, icon }) => ({
    testID: `jor-filter-${key}`,
    label,
    icon,
    count: key === "trash" ? lists.trashEntries.length : 0,
    selected: !searching && isScopeSelected(key, state),
    disabled: workDisabled,
    onPress: () => store.selectScopeFilter(key),
  }));
}

export function collectionChoices(library: Library): Choice[] {
  const { state, store, searching, controlsDisabled } = library;
  const { collections, collectionCounts: counts } = library.lists;
  // During a search or in the trash no collection is marked, though the stored filter remains.
  const current = searching || state.libraryScope === "trash" ? null : state.collectionFilter;
  // Tapping an active filter returns to "all". During a search with collection c1 stored,
  // `current` is null, so tapping c1 selects it again and ends the search. With "pinned" stored,
  // the same tap goes to "all", because built-in filters are compared with the stored one.
  const isUndoneByTap = (filter: string) =>
    filter === (namesCollection(filter) ? current : state.collectionFilter);
  const choice = (filter: string, label: string, icon: UiIconName, count = 0): Choice => ({
    testID: `jor-collection-chip-${filter}`,
    label,
    icon,
    count,
    selected: filter === current,
    disabled: controlsDisabled,
    onPress: () => store.selectCollectionFilter(isUndoneByTap(filter) ? "all" : filter),
  });
  // An active filter keeps its chip even after its last map is gone, so the choice in force stays
  // visible.
  const offersPinned = counts.pinned > 0 || state.collectionFilter === "pinned";
  const offersUngrouped = collections.length > 0 || state.collectionFilter === "ungrouped";

  return [
    choice("all", "全部分组", "folder"),
    ...(offersPinned ? [choice("pinned", "置顶", "pin", counts.pinned)] : []),
    ...collections.map(({ id, name }) => choice(id, name, "folder", counts.byCollection.get(id))),
    ...(offersUngrouped ? [choice("ungrouped", "未分组", "inbox", counts.ungrouped)] : []),
  ];
}

export function manageCollectionsChoice({ lists, store, controlsDisabled }: Library): Choice {
  // Without collections the button offers to create the first one, yet it opens the same sheet and
  // is spoken the same way.
  const any = lists.collections.length > 0;
  return {
    testID: "jor-collection-manage",
    label: any ? "管理分组" : "新建分组",
    spokenLabel: "管理分组",
    icon: any ? "settings" : "folder-plus",
    disabled: controlsDisabled,
    onPress: () => store.openSheet("collections"),
  };
}

export function workbenchChoices({ facts, store, workDisabled }: Library): Choice[] {
  // An active draft counts as one more: two running jobs and a draft show 3.
  const aiBadgeCount = facts.runningAiJobCount + (facts.activeMindmapDraft ? 1 : 0);
  const methods: Choice = {
    testID: "jor-sidebar-methods",
    label: "思考方法",
    icon: "method",
    disabled: workDisabled,
    onPress: () => store.openSheet("methods"),
  };
  const ai: Choice = {
    testID: "jor-sidebar-ai",
    label: "AI 任务",
    icon: "ai",
    count: aiBadgeCount,
    disabled: workDisabled,
    onPress: () => store.openSheet("ai"),
  };
  return [methods, ai];
}
