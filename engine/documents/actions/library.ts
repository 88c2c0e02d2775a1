// Whole documents: loading, opening, naming, copying, deleting and looking through them.
import { DocumentRecordSchema, resolveEffectiveDocumentTitle } from "@velmora/format";
import * as v from "valibot";
import { changing, reading } from "../../handler";
import { sessionOf } from "../../stage/actions";
import { META } from "../crdt/Replica";
import { decodeBlob } from "../crdt/versions";
import { editSheet } from "../editing/edit";
import { recoverableAssetIds } from "../editing/history";
import { newDocumentId } from "../ids";
import type { Library, ReadableDocument } from "../Library";
import { searchLibrary } from "../search";
import { flag, id, optionalText, textList } from "./payloads";

function rename(library: Library, documentId: string, title: string): void {
  const name = title.trim() || "未命名脑图";
  editSheet(library, { documentId }, ({ transaction }) => transaction.update(META, { name }));
}

/** Stores the document's content as a new document with a history of its own. */
export function duplicate(library: Library, sourceId: string, name: (title: string) => string) {
  const { content, summary } = library.get(sourceId);
  const title = name(resolveEffectiveDocumentTitle(content.title, summary.rootTitle));
  return library.create({ ...library.portable(sourceId), documentId: newDocumentId(), title });
}

function listAssetIds(library: Library, documentId?: string, includeRecoverable?: boolean) {
  const documents = documentId ? [library.get(documentId)] : library.readable();
  const ids = documents.flatMap(({ content }) => content.assets.map((asset) => asset.id));
  if (!includeRecoverable) return ids;
  // Only the clean-up asks this. A record that a later version may read again keeps its images.
  for (const { id, snapshot } of library.records()) if (snapshot) library.get(id);
  const undoable = library.openId ? recoverableAssetIds(library.open().history) : [];
  const inTalks = sessionOf(library).recoverableAssetIds((id) => library.find(id) !== undefined);
  return [...ids, ...undoable, ...library.copiedAssetIds, ...inTalks];
}

/** A backup that was made later may lack what was written here meanwhile. */
function mergeReplaced(library: Library, { record, content }: ReadableDocument): void {
  const restored = library.find(record.id);
  if (restored?.content.bootstrapId !== content.bootstrapId) return;
  if (restored.record.snapshot === record.snapshot) return;
  library.merge(record.id, [decodeBlob(record.snapshot)]);
  library.setTime(record.id, restored.record.updatedAt);
}

export const libraryActions = {
  restore: changing(
    { records: v.array(DocumentRecordSchema), rejectUnreadable: flag },
    (library, { records, rejectUnreadable }) => {
      const replaceable = rejectUnreadable ? library.readable() : [];
      const unreadableIds = library.restore(records, rejectUnreadable);
      for (const document of replaceable) mergeReplaced(library, document);
      return {
        extras: unreadableIds.length > 0 ? { unreadableIds } : {},
        brought: records,
        // Only a backup brings anything new. A start must never be refused.
        isStored: !rejectUnreadable,
      };
    },
  ),

  // Every action leaves the records up to date, so there is only the reply to give.
  snapshot: changing({}, () => {}),

  open: changing({ id, sheetId: optionalText, nodeId: optionalText }, (library, payload) => {
    const { id, sheetId, nodeId = "" } = payload;
    // Either may name something that has been deleted since; the document opens all the same.
    const { sheets } = library.content(id);
    const sheet =
      sheets.find((sheet) => sheet.id === sheetId) ??
      sheets.find(({ topics }) => topics.has(nodeId));
    library.show(id, sheet?.id);
    return { nodeId: sheet?.topics.get(nodeId)?.id };
  }),

  close: changing({}, (library) => library.close()),

  rename: changing({ title: v.string() }, (library, { title }) =>
    rename(library, library.open().id, title),
  ),

  renameRecord: changing({ id, title: v.string() }, (library, { id, title }) =>
    rename(library, id, title),
  ),

  duplicateRecord: changing({ id, customTitle: optionalText }, (library, { id, customTitle }) => ({
    extras: {
      createdDocumentId: duplicate(library, id, (title) => customTitle?.trim() || `${title} 副本`),
    },
  })),

  deleteRecord: changing(
    { id, expectedMaxUpdatedAt: v.optional(v.number()) },
    (library, { id, expectedMaxUpdatedAt = Number.POSITIVE_INFINITY }) => {
      if ((library.record(id)?.updatedAt ?? 0) > expectedMaxUpdatedAt) {
        return { extras: { deleteSkippedReason: "modified-locally" as const } };
      }
      library.remove(id);
      return { extras: {} };
    },
  ),

  searchContent: reading(
    { query: v.string(), skipDocumentIds: textList },
    (library, { query, skipDocumentIds }) => ({
      extras: searchLibrary(library, query, skipDocumentIds),
    }),
  ),

  listCatalogAssetIds: reading(
    { documentId: optionalText, includeRecoverable: flag },
    (library, { documentId, includeRecoverable }) => ({
      extras: {
        catalogAssetIds: [...new Set(listAssetIds(library, documentId, includeRecoverable))],
      },
    }),
  ),
};
