// Whole documents: loading, opening, naming, copying, deleting and looking through them.
import { DocumentRecordSchema, resolveEffectiveDocumentTitle } from "@velmora/format";
import * as v from "valibot";
import { changing, reading } from "../../handler";
import { sessionOf } from "../../stage/actions";
import type { DocumentContent } from "../content";
import { sameValue } from "../crdt/fields";
import { META } from "../crdt/Replica";
import { decodeBlob } from "../crdt/versions";
import { editSheet } from "../editing/edit";
import { recoverableAssetIds } from "../editing/history";
import { newDocumentId } from "../ids";
import type { Entry, Library, ReadableDocument } from "../Library";
import { toPortable } from "../portable";
import { searchLibrary } from "../search";
import { flag, id, optionalText, textList } from "./payloads";

function rename(library: Library, documentId: string, title: string): void {
  const name = title.trim() || "未命名脑图";
  editSheet(library, { documentId }, ({ transaction }) => transaction.update(META, { name }));
}

/** Stores the document's content as a new document with a history of its own. */
function duplicate(
  library: Library,
  { content, summary }: ReadableDocument,
  name: (title: string) => string,
) {
  const title = name(resolveEffectiveDocumentTitle(content.title, summary.rootTitle));
  return library.create({ ...toPortable(newDocumentId(), content), title });
}

export function sameContent(a: DocumentContent, b: DocumentContent): boolean {
  return sameValue(toPortable("", a), toPortable("", b));
}

/** Keeps a document of which another takes the place as one of its own, unless they say the same. */
export function keepDisplaced(
  library: Library,
  displaced: Entry,
  successor: DocumentContent,
): string | undefined {
  const name = (title: string) => `${title}（本机副本）`;
  if ("content" in displaced) {
    const isSame = sameContent(displaced.content, successor);
    return isSame ? undefined : duplicate(library, displaced, name);
  }
  const { record } = displaced;
  if (!record.snapshot) return undefined;
  const keptId = newDocumentId();
  library.put({ ...record, id: keptId, title: name(record.title) });
  return keptId;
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

/**
 * A backup that was made later may lack what was written here meanwhile. What cannot be merged, as it has
 * another history, is kept as a copy, whose id this answers.
 */
function saveReplaced(library: Library, replaced: Entry): string | undefined {
  const { record } = replaced;
  const restored = library.find(record.id);
  if (!restored || restored.record.snapshot === record.snapshot) return undefined;
  const { content } = restored;
  if (!("content" in replaced) || replaced.content.bootstrapId !== content.bootstrapId)
    return keepDisplaced(library, replaced, content);
  library.merge(record.id, [decodeBlob(record.snapshot)]);
  library.setTime(record.id, restored.record.updatedAt);
  return undefined;
}

export const libraryActions = {
  restore: changing(
    { records: v.array(DocumentRecordSchema), rejectUnreadable: flag },
    (library, { records, rejectUnreadable }) => {
      const replaceable = rejectUnreadable ? library.entries() : [];
      const unreadableIds = library.restore(records, rejectUnreadable);
      const keptLocalDocumentIds = replaceable.flatMap(
        (entry) => saveReplaced(library, entry) ?? [],
      );
      return {
        extras: {
          ...(unreadableIds.length > 0 && { unreadableIds }),
          ...(keptLocalDocumentIds.length > 0 && { keptLocalDocumentIds }),
        },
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
      createdDocumentId: duplicate(
        library,
        library.get(id),
        (title) => customTitle?.trim() || `${title} 副本`,
      ),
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
