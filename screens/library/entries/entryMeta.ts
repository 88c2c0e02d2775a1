import { keepIdentity, type LibraryEntry } from "@velmora/model";
import { findDocumentCollection, isDocumentPinned } from "@velmora/storage";
import {
  formatTrashDate,
  type PresentationFrame,
  resolveLibraryEntryStatusInfo,
} from "@velmora/ui";
import { createContext, useMemo, useState } from "react";
import type { LibraryStore } from "../state/LibraryStore";
import { resolveDisplayTitle } from "../state/listModel";
import type { Library } from "../state/useLibrary";

/** What an entry shows of the shelf. */
interface ShelfMark {
  id: string;
  pinned: boolean;
  collectionName: string | undefined;
}

/** What every entry is drawn with. It changes seldom, so the entries of a long list stay still. */
export interface EntryContext {
  frame: PresentationFrame;
  store: LibraryStore;
  shelfMarks: ShelfMark[];
  signedIn: boolean;
  cloudOnline: boolean;
  inboxEntryId: string | null;
}

/** It changes twice with every operation, so it goes past the entries straight to their buttons. */
export const EntriesDisabled = createContext(false);

/** The shelf changes whenever a map is opened, and these marks do not. */
function useShelfMarks({ facts: { libraryShelf }, lists: { unifiedEntries } }: Library) {
  const marks = useMemo(
    () =>
      unifiedEntries
        .map(({ id }) => ({
          id,
          pinned: isDocumentPinned(libraryShelf, id),
          collectionName: findDocumentCollection(libraryShelf, id)?.name,
        }))
        .filter(({ pinned, collectionName }) => pinned || collectionName),
    [libraryShelf, unifiedEntries],
  );
  const [kept, keep] = useState(marks);
  const current = keepIdentity(kept, marks);
  if (current !== kept) keep(current);
  return current;
}

export function useEntryContext(library: Library): EntryContext {
  const { frame, store } = library;
  const { signedIn, cloudOnline } = library.facts;
  const { inboxEntryId } = library.lists;
  const shelfMarks = useShelfMarks(library);
  return useMemo(
    () => ({ frame, store, shelfMarks, signedIn, cloudOnline, inboxEntryId }),
    [frame, store, shelfMarks, signedIn, cloudOnline, inboxEntryId],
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
  const { shelfMarks, signedIn, cloudOnline, inboxEntryId } = context;
  const mark = shelfMarks.find((mark) => mark.id === id);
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
    pinnedEntry: mark?.pinned ?? false,
    collectionName: mark?.collectionName,
    countText: nodeCount === undefined ? null : `${nodeCount} 个节点`,
    sheetCountText: sheetCount > 1 ? `${sheetCount} 张图页` : null,
    branchPreview: branches.slice(0, 3).join(" · ") || null,
  };
}

export type LibraryEntryMeta = ReturnType<typeof resolveEntryMeta>;
