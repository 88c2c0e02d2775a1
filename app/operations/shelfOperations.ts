/*
 * Organises the library into collections and pins. An action derives a new shelf from the current
 * one and passes it to `commit`, which saves it and supplies the message. The actions share one
 * serial queue, because two edits begun from the same shelf would lose one of the changes.
 */
import { createSerialQueue } from "@velmora/format";
import {
  type Core,
  failure,
  type LibraryShelfSnapshot,
  type Outcome,
  reportingFailure,
  type ShelfActions,
} from "@velmora/model";
import {
  assignDocumentCollection,
  COLLECTION_GONE_MESSAGE,
  createShelfCollection,
  dissolveShelfCollection,
  findActiveCollection,
  isDocumentPinned,
  renameShelfCollection,
  setDocumentPinned,
} from "@velmora/storage";
import { changeLibraryShelf } from "@/cloud/sync/shelf";

export function createShelfOperations(core: Core): ShelfActions {
  const inTurn = createSerialQueue();

  /** Each edit begins with what the one before it has left. */
  const withShelf = <Fields>(edit: (shelf: LibraryShelfSnapshot) => Outcome<Fields>) =>
    inTurn(() =>
      reportingFailure(async () => {
        // Must come before the snapshot is read: a shelf that failed to load at the start is
        // fetched here, so the edit does not build on an empty one.
        await core.loadStartupState();
        return edit(core.sync.shelfSnapshot);
      }),
    );

  async function commit(shelf: LibraryShelfSnapshot, message: string) {
    // Awaited before the message is returned, so a failed save ends in `reportingFailure` and not
    // in a success.
    await changeLibraryShelf(core, shelf);
    return { ok: true, message } as const;
  }

  return {
    createCollection: (name) =>
      withShelf(async (shelf) => {
        // A refusal, such as a name already in use, is returned without a commit.
        const result = createShelfCollection(shelf, { name });
        if (!result.ok) return result;
        const { collection } = result;
        const committed = await commit(result.shelf, `已创建分组「${collection.name}」`);
        return { ...committed, collectionId: collection.id };
      }),

    renameCollection: (collectionId, name) =>
      withShelf(async (shelf) => {
        const result = renameShelfCollection(shelf, { collectionId, name });
        return result.ok ? commit(result.shelf, `已重命名为「${result.collection.name}」`) : result;
      }),

    dissolveCollection: (collectionId) =>
      withShelf((shelf) =>
        commit(dissolveShelfCollection(shelf, { collectionId }), "已解散分组，脑图已退回未分组"),
      ),

    assignDocumentCollection: (documentId, collectionId) =>
      withShelf(async (shelf) => {
        // A `null` collection means taking the map out, so it needs no check. Checking inside the
        // turn also catches a collection dissolved by an earlier queued edit.
        if (collectionId && !findActiveCollection(shelf, collectionId)) {
          return failure(COLLECTION_GONE_MESSAGE);
        }
        return commit(
          assignDocumentCollection(shelf, { documentId, collectionId }),
          collectionId ? "已移入分组" : "已移出分组（未分组）",
        );
      }),

    toggleDocumentPin: (documentId) =>
      withShelf((shelf) => {
        // Read inside the turn, so two quick toggles pin and then unpin.
        const pinned = !isDocumentPinned(shelf, documentId);
        return commit(
          setDocumentPinned(shelf, { documentId, pinned }),
          pinned ? "已置顶脑图" : "已取消置顶",
        );
      }),
  };
}
