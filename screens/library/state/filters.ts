import type { UiIconName } from "@velmora/ui";

export const LIBRARY_SCOPES = [
  { key: "recent", label: "最近打开", icon: "clock" },
  { key: "mine", label: "我的脑图", icon: "sheets" },
  { key: "shared", label: "与我共享", icon: "users" },
  { key: "trash", label: "回收站", icon: "delete" },
] as const satisfies { key: string; label: string; icon: UiIconName }[];

export const LIBRARY_LOCATIONS = [
  { key: "all", label: "全部来源" },
  { key: "local", label: "本机" },
  { key: "cloud", label: "云端" },
] as const;

export const LIBRARY_SORT_ORDERS = [
  { key: "updated", label: "最近更新" },
  { key: "opened", label: "最近打开" },
  { key: "title", label: "按名称" },
] as const;

export type LibraryScope = (typeof LIBRARY_SCOPES)[number]["key"];

/** What the user has chosen to see. */
export interface LibraryFilters {
  libraryScope: LibraryScope;
  /** Narrows the scope "mine" only. */
  locationFilter: (typeof LIBRARY_LOCATIONS)[number]["key"];
  sortOrder: (typeof LIBRARY_SORT_ORDERS)[number]["key"];
  /** "all", "pinned", "ungrouped" or a collection's id. */
  collectionFilter: string;
}

export const DEFAULT_FILTERS: LibraryFilters = {
  libraryScope: "mine",
  locationFilter: "all",
  sortOrder: "updated",
  collectionFilter: "all",
};

export function namesCollection(collectionFilter: string): boolean {
  return !["all", "pinned", "ungrouped"].includes(collectionFilter);
}

/** The view that the library opens with, in any sort order. */
export function isHomeView({ libraryScope, locationFilter, collectionFilter }: LibraryFilters) {
  return libraryScope === "mine" && locationFilter === "all" && collectionFilter === "all";
}

/** A collection looks across all scopes, so none of them counts as chosen beside it. */
export function isScopeSelected(scope: LibraryScope, filters: LibraryFilters): boolean {
  return (
    filters.libraryScope === scope && (scope === "trash" || filters.collectionFilter === "all")
  );
}
