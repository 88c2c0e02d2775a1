/*
 * Draws the filters and sort orders as chips in strips that scroll sideways, for the layouts
 * without a sidebar and for the space under the expanded top bar. Choices, partly built here and
 * partly taken from the shared state helpers, become chips whose presses change the library state.
 * Two predicates decide whether sorting and locations are worth offering, and both arrangements
 * ask them, so the rules stay the same. Strips that would have nothing to offer are not drawn.
 */
import { Pressable } from "@velmora/platform/Pressable";
import { DesignTokens } from "@velmora/tokens";
import { font, PILL, type PresentationFrame, perPalette, ROW, surfaces, UiIcon } from "@velmora/ui";
import type { ReactNode } from "react";
import { ScrollView, type StyleProp, StyleSheet, Text, View, type ViewStyle } from "react-native";
import {
  type Choice,
  collectionChoices,
  manageCollectionsChoice,
  scopeChoices,
} from "../state/choices";
import { LIBRARY_LOCATIONS, LIBRARY_SORT_ORDERS } from "../state/filters";
import type { Library, LibraryProps } from "../state/useLibrary";
import { gutterOf } from "./gutter";

/**
 * Draws one choice and keeps no state of its own. The count is joined to the label, as in "label
 * 3"; a count of 0 leaves the label alone. The hit slop makes up for the low height of the chip.
 */
function FilterChip({
  frame,
  choice: { testID, label, spokenLabel, icon, count, selected, disabled, onPress },
  style,
}: {
  frame: PresentationFrame;
  choice: Choice;
  /**
   * Applied after the selected style and before the pressed one, so it can override the fill and
   * border of a selected chip, but not the feedback of a press.
   */
  style?: StyleProp<ViewStyle>;
}) {
  const { colors } = frame;
  const styles = stylesOf(colors);
  return (
    <Pressable
      role="button"
      aria-label={spokenLabel}
      aria-selected={selected}
      testID={testID}
      disabled={disabled}
      hitSlop={4}
      onPress={onPress}
      style={({ pressed }) => [
        styles.chip,
        selected && styles.selected,
        style,
        pressed && frame.styles.controlPressed,
      ]}
    >
      {icon && (
        <UiIcon name={icon} size={12} color={selected ? colors.brand : colors.textSecondary} />
      )}
      <Text numberOfLines={1} style={[styles.text, selected && styles.selectedText]}>
        {count ? `${label} ${count}` : label}
      </Text>
    </Pressable>
  );
}

function Chips({
  library: { frame },
  choices,
  style,
}: LibraryProps & { choices: Choice[]; style?: StyleProp<ViewStyle> }) {
  // The testID is also the React key, so two choices of one list must not share it.
  return choices.map((choice) => (
    <FilterChip key={choice.testID} frame={frame} choice={choice} style={style} />
  ));
}

function Strip({
  library,
  testID,
  children,
}: LibraryProps & { testID?: string; children: ReactNode }) {
  // The gutter is set on the content and not on the scroller, so the chips line up with the list
  // at rest but can scroll to the very edge of the screen.
  const styles = stylesOf(library.frame.colors);
  return (
    <ScrollView
      horizontal
      testID={testID}
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      style={styles.strip}
      contentContainerStyle={[styles.chips, gutterOf(library.metrics)]}
    >
      {children}
    </ScrollView>
  );
}

/**
 * Sorting needs at least two entries to make a difference, and it is not offered for search
 * results or in the "recent" and "trash" scopes.
 */
function offersSorting({ searching, lists, state: { libraryScope } }: Library): boolean {
  const sortable = libraryScope !== "recent" && libraryScope !== "trash";
  return sortable && !searching && lists.unifiedEntries.length > 1;
}

export function SortChips({ library }: LibraryProps) {
  // Checks for itself, because ScopeStrip mounts it without a condition. The divider there asks
  // the same question, so a line never stands without chips after it.
  if (!offersSorting(library)) return null;
  const { state, store, controlsDisabled } = library;
  const choices = LIBRARY_SORT_ORDERS.map(
    ({ key, label }): Choice => ({
      testID: `jor-library-sort-${key}`,
      label,
      icon: key === "updated" ? "sort" : undefined,
      selected: state.sortOrder === key,
      disabled: controlsDisabled,
      // Sets only the order. Choosing the selected order again sets the same value; it does not
      // reverse the direction.
      onPress: () => store.set({ sortOrder: key }),
    }),
  );
  return <Chips library={library} choices={choices} />;
}

/**
 * Locations apply only to "mine" with no collection chosen, the one combination in which the
 * filter is offered.
 */
function offersLocations({ searching, libraryReady, state, lists }: Library): boolean {
  const inMine = state.libraryScope === "mine" && state.collectionFilter === "all";
  // A location filter that matches nothing leaves the list empty. The second test keeps the chips
  // on screen then, or the user could not switch back to "all" from here.
  const anything = lists.unifiedEntries.length > 0 || state.locationFilter !== "all";
  return libraryReady && !searching && inMine && anything;
}

function LocationChips({ library }: LibraryProps) {
  const { state, store, controlsDisabled } = library;
  const choices = LIBRARY_LOCATIONS.map(({ key, label }) => ({
    testID: `jor-mine-location-${key}`,
    label,
    selected: state.locationFilter === key,
    disabled: controlsDisabled,
    onPress: () => store.set({ locationFilter: key }),
  }));
  return <Chips library={library} choices={choices} />;
}

function Divider({ library }: LibraryProps) {
  return <View style={stylesOf(library.frame.colors).divider} />;
}

function ScopeStrip({ library }: LibraryProps) {
  const { state, lists } = library;
  // The location is left out on purpose of this test: it looks only at scope and collection.
  const atHome = state.libraryScope === "mine" && state.collectionFilter === "all";
  // The trash is counted too. With no maps but one in the trash, the sum is 1 and the strip stays,
  // so the trash scope can still be reached; with both lists empty there is nowhere to go.
  if (atHome && lists.unifiedEntries.length + lists.trashEntries.length === 0) return null;
  // Copies each choice without its icon to save width; the sidebar shows the same choices with
  // theirs.
  const choices = scopeChoices(library).map((choice) => ({ ...choice, icon: undefined }));
  return (
    <Strip library={library}>
      <Chips library={library} choices={choices} />
      {offersSorting(library) && <Divider library={library} />}
      <SortChips library={library} />
    </Strip>
  );
}

/**
 * The dashed chip for managing collections comes last, so it scrolls along behind a long row of
 * names.
 */
function CollectionStrip({ library }: LibraryProps) {
  const { frame } = library;
  const styles = stylesOf(frame.colors);
  return (
    <Strip library={library} testID="jor-collection-bar">
      <Chips library={library} choices={collectionChoices(library)} style={styles.square} />
      <FilterChip
        frame={frame}
        choice={manageCollectionsChoice(library)}
        style={[styles.square, styles.dashed]}
      />
    </Strip>
  );
}

/** The filters of the layouts that have no sidebar. */
export function FilterStrips({ library }: LibraryProps) {
  // While searching, or before the library is ready, no filters are shown at all. The trash scope
  // below also hides the collections.
  if (library.searching || !library.libraryReady) return null;
  return (
    <>
      <ScopeStrip library={library} />
      {offersLocations(library) && (
        <Strip library={library}>
          <LocationChips library={library} />
        </Strip>
      )}
      {library.state.libraryScope !== "trash" && <CollectionStrip library={library} />}
    </>
  );
}

/** Under the expanded top bar: the locations and, where the bar has no room, the sort orders. */
export function WorkspaceStrip({ library, withSorting }: LibraryProps & { withSorting: boolean }) {
  // Without withSorting the sort orders are left out here, and the caller is expected to place
  // SortChips itself.
  const sorting = withSorting && offersSorting(library);
  const locations = offersLocations(library);
  // Returning null matters for the layout: an empty strip would still take up its vertical
  // padding. The divider is drawn only when there are chips on both sides of it.
  if (!sorting && !locations) return null;
  return (
    <Strip library={library}>
      {locations && <LocationChips library={library} />}
      {locations && sorting && <Divider library={library} />}
      {sorting && <SortChips library={library} />}
    </Strip>
  );
}

/**
 * The strip must neither grow nor shrink, as a ScrollView does both by default and would take
 * height from the list. The dashed border appends 66 to textSecondary as an alpha of 40%, which
 * works only while that colour is written as six hex digits.
 */
const stylesOf = perPalette((colors) =>
  StyleSheet.create({
    strip: { flexGrow: 0, flexShrink: 0 },
    chips: { ...ROW, paddingVertical: 4, gap: 6 },
    chip: {
      ...ROW,
      ...PILL,
      ...surfaces(colors).card,
      minHeight: 30,
      paddingHorizontal: 12,
      gap: 4,
    },
    selected: surfaces(colors).active,
    // A long name must not push the other collections out of the strip.
    square: { borderRadius: DesignTokens.radius.control, paddingHorizontal: 10, maxWidth: 190 },
    dashed: {
      borderStyle: "dashed",
      borderColor: `${colors.textSecondary}66`,
      backgroundColor: "transparent",
    },
    text: { ...font(12, 18, "500"), flexShrink: 1, color: colors.textSecondary },
    selectedText: { fontWeight: "600", color: colors.brand },
    divider: { width: 1, height: 16, marginHorizontal: 3, backgroundColor: colors.surfacePressed },
  }),
);
