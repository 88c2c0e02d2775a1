import type { LibraryEntry, LibraryShelfSnapshot } from "@velmora/model";
import { findDocumentCollection, isDocumentPinned } from "@velmora/storage";
import {
  formatTrashDate,
  type PresentationFrame,
  resolveLibraryEntryStatusInfo,
} from "@velmora/ui";
import { useMemo } from "react";
import type { LibraryStore } from "../state/LibraryStore";
import { resolveDisplayTitle } from "../state/listModel";
import type { Library } from "../state/useLibrary";

/** What every entry is drawn with. It changes seldom, so the entries of a long list stay still. */
export interface EntryContext {
  frame: PresentationFrame;
  store: LibraryStore;
  libraryShelf: LibraryShelfSnapshot;
  signedIn: boolean;
  cloudOnline: boolean;
  inboxEntryId: string | null;
  disabled: boolean;
}

export function useEntryContext(library: Library): EntryContext {
  const { frame, store, workDisabled: disabled } = library;
  const { libraryShelf, signedIn, cloudOnline } = library.facts;
  const { inboxEntryId } = library.lists;
  return useMemo(
    () => ({ frame, store, libraryShelf, signedIn, cloudOnline, inboxEntryId, disabled }),
    [frame, store, libraryShelf, signedIn, cloudOnline, inboxEntryId, disabled],
  );
}

function modifiedLabel(time = 0): string {
  const date = new Date(time);
  return date.getTime() > 0 ? formatTrashDate(date.toISOString()) : "最近更新";
}

function resolveAccessibilityLabel(
  entry: LibraryEntry,
  displayTitle: string,
  statusLabel: string,
  dateText: string,
): string {
  const title = entry.title.trim();
  const name = title && title !== displayTitle ? `${displayTitle}（${title}）` : displayTitle;
  return [name, statusLabel, dateText].join("，");
}

/** The texts and marks of an entry, the same in its card, its grid cell and its row. */
export function resolveEntryMeta(entry: LibraryEntry, context: EntryContext) {
  const { id, nodeCount, sheetCount = 0, branches = [] } = entry;
  const { libraryShelf, signedIn, cloudOnline, inboxEntryId } = context;
  const isInbox = id === inboxEntryId;
  const statusInfo = resolveLibraryEntryStatusInfo({ entry, signedIn, cloudOnline, isInbox });
  const displayTitle = resolveDisplayTitle(entry);
  const dateText = modifiedLabel(entry.modifiedAt);
  return {
    entry,
    displayTitle,
    dateText,
    statusInfo,
    entryLabel: resolveAccessibilityLabel(entry, displayTitle, statusInfo.statusLabel, dateText),
    pinnedEntry: isDocumentPinned(libraryShelf, id),
    itemCollection: findDocumentCollection(libraryShelf, id),
    countText: nodeCount === undefined ? null : `${nodeCount} 个节点`,
    sheetCountText: sheetCount > 1 ? `${sheetCount} 张图页` : null,
    branchPreview: branches.slice(0, 3).join(" · ") || null,
  };
}

export type LibraryEntryMeta = ReturnType<typeof resolveEntryMeta>;
