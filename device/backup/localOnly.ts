import { ownValue } from "@velmora/format";
import type { AutoSyncMetadata, Core } from "@velmora/model";
import { changeAutoSyncMeta, secureAutoSyncMeta } from "@/cloud/sync/bookkeeping";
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

const changesOf = (marks: Mark[], present: boolean) =>
  marks.map(
    ({ set }) =>
      (meta: AutoSyncMetadata) =>
        set(meta, present),
  );

/** A document may be shown, or arrive with a later commit, although its request failed. */
export function mayStillArrive({ unsavedReply, replyMissed }: Core): boolean {
  return unsavedReply !== null || replyMissed;
}

/**
 * Comes before the documents are committed, or a sync pass in between would upload them. Rejects
 * when the marks cannot be stored: after a restart the documents would pass for ordinary ones.
 */
export async function markLocalOnlyIds(core: Core, ids: readonly string[]): Promise<Unmark> {
  const marks = ids.flatMap((id) => marksFor(core, id));
  const added = marks.filter(({ set }) => set(core.sync.autoSyncMeta, true).changed);
  const unmark: Unmark = (documentIds) => {
    const undone = added.filter(({ documentId }) => documentIds.includes(documentId));
    return changeAutoSyncMeta(core, ...changesOf(undone, false));
  };
  if (marks.length === 0 || (await secureAutoSyncMeta(core, ...changesOf(added, true))))
    return unmark;
  await unmark(ids);
  throw new Error("未能保存「仅本机」设置，恢复已停止。请检查存储空间后重试。");
}
