/*
 * Chooses what fills the main area by a chain of early returns, whose order sets the priority:
 * loading, error, search, ordinary entries, and last the trash.
 */
import { ScrollView } from "react-native";
import type { LibraryProps } from "../state/useLibrary";
import { EntryList } from "./EntryList";
import { ErrorState, LoadingState } from "./emptyStates";
import { SearchResults } from "./SearchResults";
import { TrashItemsList } from "./TrashItemsList";
import { useListFrame } from "./useListFrame";

export function MainBody({ library }: LibraryProps) {
  const { facts, lists, state, actions, frame } = library;
  // Called before the early returns, since a hook may not be skipped on some renders.
  const listFrame = useListFrame(library);

  // Entries that are already there stay visible during loading.
  if (facts.libraryPhase === "loading" && lists.unifiedEntries.length === 0) {
    return <LoadingState library={library} />;
  }
  // An error replaces the content even when entries exist.
  if (facts.libraryPhase === "error") {
    return (
      <ScrollView {...listFrame}>
        <ErrorState library={library} />
      </ScrollView>
    );
  }
  // Comes before the scope check, so a search started in the trash shows search results.
  if (library.searching) return <SearchResults library={library} />;
  if (state.libraryScope !== "trash") return <EntryList library={library} />;
  return (
    <ScrollView
      {...listFrame}
      testID="jor-trash-inline"
      contentContainerStyle={[listFrame.contentContainerStyle, { gap: 10 }]}
    >
      <TrashItemsList
        items={lists.trashEntries}
        actions={actions}
        frame={frame}
        cloudReachable={facts.cloudReachable}
      />
    </ScrollView>
  );
}
