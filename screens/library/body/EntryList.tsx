/*
 * Draws the library's entries in one virtualised list, as rows in a single column or as cards in a
 * grid. The featured entry is kept out of the list's data and drawn in its header, while the
 * remaining entries are turned into list items, which may include spacers. Column count and entry
 * context are worked out once here and shared by header and items. The list is rebuilt from
 * scratch when its key changes.
 */
import { FILL_ROW, touches } from "@velmora/ui";
import { useCallback, useMemo } from "react";
import { FlatList, RefreshControl, StyleSheet, Text, View } from "react-native";
import { type EntryContext, useEntryContext } from "../entries/entryMeta";
import { EntryCard, EntryRow, FeaturedCard } from "../entries/entryViews";
import { type ListItem, toListItems } from "../state/listModel";
import type { Library, LibraryProps } from "../state/useLibrary";
import { EmptyList } from "./emptyStates";
import { renderListScroller } from "./renderListScroller";
import { useListFrame } from "./useListFrame";

/**
 * Spacers have no entry, so they carry an id of their own.
 */
const keyOf = (item: ListItem) => (item.kind === "entry" ? item.entry.id : item.id);

const GridRowSeparator = () => <View style={own.gridGap} />;

function Featured({ library, context }: LibraryProps & { context: EntryContext }) {
  const { featuredEntry, remainingEntries } = library.lists;
  if (!featuredEntry) return null;
  const { frame, metrics, shortWindow } = library;
  // A short window overrides the width class, whatever the latter is.
  const form = shortWindow ? "short" : metrics.layoutClass;
  return (
    <>
      <FeaturedCard key={featuredEntry.id} entry={featuredEntry} context={context} form={form} />
      {remainingEntries.length > 0 && (
        <Text style={[frame.styles.librarySectionLabel, metrics.isCompact && own.aboveRows]}>
          其余脑图
        </Text>
      )}
    </>
  );
}

function refreshControlOf({ facts, state, store, frame: { colors } }: Library) {
  // Without an account there is no pull to refresh, because the handler belongs to the cloud sync.
  if (!facts.signedIn) return undefined;
  return (
    <RefreshControl
      testID="jor-library-refresh-control"
      refreshing={state.refreshing}
      onRefresh={store.handlePullRefresh}
      colors={[colors.brand]}
      tintColor={colors.brand}
      progressBackgroundColor={colors.surface}
    />
  );
}

/** The featured card over the other entries: rows on a phone, a grid on wider windows. */
export function EntryList({ library }: LibraryProps) {
  const { remainingEntries, featuredEntry } = library.lists;
  const { libraryScope, locationFilter, collectionFilter, sortOrder } = library.state;
  const columns = library.metrics.libraryGridColumns;
  // Decides the item component, the gaps and the batch sizes together. FlatList rejects a
  // columnWrapperStyle on a single column, so that style must stay undefined there.
  const gridLayout = columns > 1;
  const context = useEntryContext(library);
  // Keeps the same array between renders until the entries or the column count change, so the list
  // is not handed new data for nothing.
  const listItems = useMemo(
    () => toListItems(remainingEntries, columns),
    [remainingEntries, columns],
  );
  const renderItem = useCallback(
    ({ item }: { item: ListItem }) => {
      // An empty view holds the spacer's place in its grid row, so the cards next to it do not
      // stretch over it.
      if (item.kind === "spacer") return <View style={[FILL_ROW, touches.none]} />;
      const Entry = gridLayout ? EntryCard : EntryRow;
      return <Entry entry={item.entry} context={context} />;
    },
    [gridLayout, context],
  );

  // The empty state depends on the featured entry too: with one featured entry and no others the
  // data is empty, yet the library is not. In a grid, FlatList counts rows in its render settings,
  // so 6 initial rows of 3 columns are up to 18 cards.
  return (
    <FlatList
      {...useListFrame(library)}
      // A list cannot change its columns, and another view should start at its top.
      key={[columns, libraryScope, locationFilter, collectionFilter, sortOrder].join()}
      testID="jor-library-list"
      data={listItems}
      keyExtractor={keyOf}
      renderScrollComponent={renderListScroller}
      renderItem={renderItem}
      numColumns={columns}
      columnWrapperStyle={gridLayout ? own.gridRow : undefined}
      ItemSeparatorComponent={gridLayout ? GridRowSeparator : undefined}
      ListHeaderComponent={<Featured library={library} context={context} />}
      ListEmptyComponent={featuredEntry ? undefined : <EmptyList library={library} />}
      refreshControl={refreshControlOf(library)}
      initialNumToRender={gridLayout ? 6 : 10}
      // Batches small enough to fit into a frame, and often enough to keep up with a fling.
      maxToRenderPerBatch={gridLayout ? 1 : 2}
      updateCellsBatchingPeriod={16}
      windowSize={5}
    />
  );
}

const own = StyleSheet.create({
  gridRow: { gap: 12 },
  gridGap: { height: 12 },
  aboveRows: { marginBottom: 0 },
});
