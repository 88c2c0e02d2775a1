import { ownValue } from "@velmora/format";
import type { AutoSyncMetadata, Core } from "@velmora/model";
import { changeAutoSyncMeta } from "@/cloud/sync/bookkeeping";
import {
  type MetadataChange,
  matchesAccountBinding,
  setDocumentAutoSyncPaused,
  setDocumentGlobalLocalOnly,
} from "@/cloud/sync/metadata";

interface Mark {
  documentId: string;
  set(meta: AutoSyncMetadata, present: boolean): MetadataChange;
}

/** Gives these documents back exactly the marks that they had. */
export type Unmark = (documentIds: readonly string[]) => Promise<void>;

/** None for a document that already syncs with the signed-in account. */
function marksFor({ sync }: Core, documentId: string): Mark[] {
  const account = sync.accountSession;
  if (matchesAccountBinding(ownValue(sync.syncMarks, documentId), account)) return [];
  const marks: Mark[] = [
    { documentId, set: (meta, present) => setDocumentGlobalLocalOnly(meta, documentId, present) },
  ];
  if (account) {
    marks.push({
      documentId,
      set: (meta, present) => setDocumentAutoSyncPaused(meta, account, documentId, present),
    });
  }
  return marks;
}

/** Comes before the documents are committed, or a sync pass in between would upload them. */
export async function markLocalOnlyIds(core: Core, ids: readonly string[]): Promise<Unmark> {
  const apply = (marks: Mark[], present: boolean) =>
    changeAutoSyncMeta(
      core,
      ...marks.map(
        ({ set }) =>
          (meta: AutoSyncMetadata) =>
            set(meta, present),
      ),
    );

  const added = ids
    .flatMap((id) => marksFor(core, id))
    .filter(({ set }) => set(core.sync.autoSyncMeta, true).changed);
  await apply(added, true);
  return (documentIds) =>
    apply(
      added.filter(({ documentId }) => documentIds.includes(documentId)),
      false,
    );
}
