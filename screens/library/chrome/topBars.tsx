/*
 * Builds the bars above the document list from one library object, in two arrangements. One stacks
 * header, search row and filter strips; the other fits title, count, sorting, search and actions
 * into a single row beside the sidebar, with a strip below. Neither holds state: widths from the
 * metrics decide on each render which controls appear and how compact their labels are.
 */
import { font, ROW } from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import { LIBRARY_SCOPES } from "../state/filters";
import type { Library, LibraryProps } from "../state/useLibrary";
import { QuickStartButtons, WorkspaceActions } from "./createActions";
import { gutterOf } from "./gutter";
import { TopHeader } from "./Header";
import { SearchBar } from "./SearchBar";
import { sidebarWidthOf } from "./Sidebar";
import { FilterStrips, SortChips, WorkspaceStrip } from "./strips";

/** All that stands above the list in the compact and medium layouts. */
export function StackedTopBar({ library }: LibraryProps) {
  // No sidebar is subtracted in this layout, so the 780 limit for compact labels applies to the
  // full width.
  const { metrics, shortWindow } = library;
  return (
    <>
      <TopHeader library={library} />
      <View style={[own.searchRow, shortWindow && own.tight, gutterOf(metrics)]}>
        <SearchBar library={library} />
        {metrics.isWideScreen ? (
          <WorkspaceActions library={library} compactLabels={metrics.width < 780} />
        ) : (
          <QuickStartButtons library={library} />
        )}
      </View>
      <FilterStrips library={library} />
    </>
  );
}

/**
 * A search outranks scope and collection, as it does in viewCount. An id that matches no
 * collection gets the generic title.
 */
function viewTitle({ searching, state: { libraryScope, collectionFilter }, lists }: Library) {
  if (searching) return "搜索结果";
  // The trash ignores the collection filter, so its own label shows even while a collection is
  // still chosen.
  if (libraryScope === "trash" || collectionFilter === "all") {
    return LIBRARY_SCOPES.find(({ key }) => key === libraryScope)?.label;
  }
  if (collectionFilter === "pinned") return "置顶脑图";
  if (collectionFilter === "ungrouped") return "未分组";
  return lists.collections.find(({ id }) => id === collectionFilter)?.name ?? "分组";
}

function viewCount({ searching, state, lists }: Library): string {
  if (searching) return state.contentSearching ? "检索中…" : `${lists.searchResults.length} 份匹配`;
  const listed = state.libraryScope === "trash" ? lists.trashEntries : lists.sortedEntries;
  return `${listed.length} 份`;
}

/** All that stands above the list beside the sidebar. */
export function WorkspaceTopBar({ library }: LibraryProps) {
  const { metrics } = library;
  const { colors, styles } = library.frame;
  const workspaceWidth = metrics.width - sidebarWidthOf(library);
  // If the window were 1200 wide and the sidebar 260, 940 would remain: the sort chips move down
  // to the strip, while the action labels stay full because 940 is not below 860.
  const sortingInBar = workspaceWidth >= 960;
  return (
    <>
      <View style={[own.bar, gutterOf(metrics)]}>
        <View style={own.view}>
          <Text role="heading" numberOfLines={1} style={[own.title, { color: colors.textPrimary }]}>
            {viewTitle(library)}
          </Text>
          <Text numberOfLines={1} style={styles.caption}>
            {viewCount(library)}
          </Text>
        </View>
        <View style={own.sorting}>{sortingInBar && <SortChips library={library} />}</View>
        <SearchBar library={library} style={own.search} />
        <WorkspaceActions library={library} compactLabels={workspaceWidth < 860} />
      </View>
      <WorkspaceStrip library={library} withSorting={!sortingInBar} />
    </>
  );
}

/**
 * The search field grows a hundred times faster than the title block, so it takes nearly all spare
 * width until it reaches 360, and the title gets the rest.
 */
const own = StyleSheet.create({
  searchRow: { ...ROW, paddingTop: 4, paddingBottom: 8, gap: 8 },
  tight: { paddingTop: 0, paddingBottom: 2 },
  bar: { ...ROW, paddingTop: 18, paddingBottom: 10, gap: 8 },
  view: { flexGrow: 1, flexShrink: 1, minWidth: 92 },
  title: font(22, 30, "600"),
  sorting: { ...ROW, gap: 6 },
  search: { flex: 100, minWidth: 150, maxWidth: 360 },
});
