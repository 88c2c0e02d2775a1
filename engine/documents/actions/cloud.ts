// Handing a document's history out, and taking one in from the cloud or from a backup.
import { type CloudBundle, type EngineExtras, FiniteNumber } from "@velmora/format";
import * as v from "valibot";
import { changing } from "../../handler";
import { loadReceived } from "../crdt/intake";
import type { Replica } from "../crdt/Replica";
import { readBootstrapId, readContent } from "../crdt/readContent";
import {
  changedNoEarlierThan,
  decodeBlob,
  deltaSince,
  encodeVersion,
  hasMoreThan,
} from "../crdt/versions";
import { writeDocument } from "../crdt/writeDocument";
import type { Library } from "../Library";
import { parsePortable } from "../portable";
import { orDamaged, refuseOtherHistory } from "../refuse";
import { keepDisplaced, sameContent } from "./library";
import { flag, id, optionalText, textList } from "./payloads";

type ImportReport = EngineExtras<"importCloudDocument">;
/**
 * Used in two places: reconcile returns it when the local document stays, and importCloudDocument
 * adds it when a protected import left the record as it was.
 */
const NEWER_LOCAL: ImportReport = { importSkippedReason: "newer-local" };

/**
 * The report is empty because a merge neither displaces a document, which would need a kept copy,
 * nor skips the import.
 */
function mergeInto(library: Library, documentId: string, blobs: Uint8Array[]): ImportReport {
  library.merge(documentId, blobs);
  return {};
}

/**
 * The replica belongs to takeIn, which frees it unless the library adopts it. The blobs are the
 * snapshot and updates the replica was loaded from, so they can also be merged into the local
 * document instead.
 */
interface Incoming {
  documentId: string;
  replica: Replica;
  /** Absent for a portable document, whose history and age are unknown. */
  blobs?: Uint8Array[];
  preserveNewerLocal?: boolean;
  unrelated?: boolean;
}

/** Decides what becomes of a whole incoming document; "adopt" when it takes the local one's place. */
function reconcile(library: Library, incoming: Incoming): ImportReport | "adopt" {
  const { documentId, replica, blobs, preserveNewerLocal, unrelated } = incoming;
  const local = library.find(documentId);
  if (!local) return "adopt";

  // The caller's flag alone does not rule out a merge; hasMoreThan must also hold for the local
  // history against the incoming one. When both do, even an equal bootstrap id goes on to the
  // comparisons below.
  const isApart = unrelated && hasMoreThan(library.replica(documentId).doc, replica.doc);
  // Merging needs blobs and a shared bootstrap id. The local document then takes in the blobs, and
  // the replica is left for takeIn to free.
  if (blobs && !isApart && readBootstrapId(replica) === local.content.bootstrapId) {
    return mergeInto(library, documentId, blobs);
  }
  // The cloud's history of the same content is taken over, or the two could not sync. A backup's is not.
  const wantsHistory = blobs && !preserveNewerLocal;
  // For a portable document or a protected import, equal content ends here with nothing written.
  if (!wantsHistory && sameContent(local.content, readContent(replica))) return {};
  // The comparison is strict, so a tie keeps the local document. With preserveNewerLocal and a
  // local time of 100, an incoming 101 is adopted while 100 gives NEWER_LOCAL. A portable document
  // has no blobs and so never counts as newer.
  const isKnownOlder = blobs && local.record.updatedAt < changedNoEarlierThan(replica.doc);
  return preserveNewerLocal && !isKnownOlder ? NEWER_LOCAL : "adopt";
}

function takeIn(library: Library, incoming: Incoming): ImportReport {
  const { documentId, replica } = incoming;
  let isAdopted = false;
  try {
    const verdict = reconcile(library, incoming);
    if (verdict !== "adopt") return verdict;
    // Entries are searched here because one may carry no content, in which case keepDisplaced
    // copies its stored record. This must come before adopt, while the old entry still stands
    // under the id.
    const local = library.entries().find(({ record }) => record.id === documentId);
    const keptLocalDocumentId = local && keepDisplaced(library, local, readContent(replica));
    // Set before the call, so that the replica is not freed here once adopt has been given it,
    // even if adopt throws.
    isAdopted = true;
    library.adopt(documentId, replica);
    return { keptLocalDocumentId };
  } finally {
    if (!isAdopted) replica.free();
  }
}

const importEntries = {
  id: v.pipe(id, v.minLength(1)),
  snapshotBase64: optionalText,
  updatesBase64: textList,
  pendingUpdatesBase64: textList,
  portable: v.optional(v.unknown()),
  lineage: v.optional(v.object({ bootstrapId: v.string() })),
  openAfter: flag,
  deltaRecords: flag,
  preserveNewerLocal: flag,
  unrelated: flag,
  updatedAt: v.optional(FiniteNumber),
};

/**
 * Takes the first form that fits: a non-empty snapshot with its updates, then a portable document,
 * then updates alone. Only the first two can replace the local document; updates alone are merged
 * into it.
 */
function importDocument(
  library: Library,
  payload: v.InferOutput<v.ObjectSchema<typeof importEntries, undefined>>,
): ImportReport {
  const { id: documentId, snapshotBase64, portable, lineage, preserveNewerLocal } = payload;
  const { unrelated } = payload;
  const updates = [...payload.updatesBase64, ...payload.pendingUpdatesBase64].map(decodeBlob);
  if (snapshotBase64) {
    const snapshot = decodeBlob(snapshotBase64);
    const replica = loadReceived(snapshot, updates);
    return takeIn(library, {
      documentId,
      replica,
      blobs: [snapshot, ...updates],
      preserveNewerLocal,
      unrelated,
    });
  }
  // A portable document counts only when no updates came with it. Otherwise it is ignored and the
  // updates are merged below.
  if (portable && updates.length === 0) {
    const replica = writeDocument(parsePortable(portable));
    return takeIn(library, { documentId, replica, preserveNewerLocal });
  }
  // Bare updates make sense only on the history they were written for, so a stated lineage must
  // match before they are merged. Without a lineage nothing is compared here.
  if (lineage && lineage.bootstrapId !== library.content(documentId).bootstrapId) {
    refuseOtherHistory();
  }
  return mergeInto(library, documentId, updates);
}

export const cloudActions = {
  exportCloudBundle: changing(
    { id, remoteVersionVectorBase64: optionalText, deltaOnly: flag, lightweightReply: flag },
    (library, { id, remoteVersionVectorBase64: remote, deltaOnly, lightweightReply: light }) => {
      const { record, content } = library.get(id);
      const { doc } = library.replica(id);
      // The snapshot is left empty only when the reply is light, delta-only and has a remote
      // version to count from. Without that version there is no delta, so the snapshot stays in.
      const cloudBundle: CloudBundle = {
        documentId: id,
        title: record.title,
        snapshotBase64: light && remote && deltaOnly ? "" : record.snapshot,
        deltaBase64: remote ? deltaSince(doc, remote) : undefined,
        versionVectorBase64: encodeVersion(doc),
        lineage: { documentId: id, bootstrapId: content.bootstrapId },
        portable: light ? undefined : library.portable(id),
        assetIds: content.assets.map((asset) => asset.id),
        updatedAt: record.updatedAt,
      };
      return { extras: { cloudBundle }, replyForm: light ? "light" : undefined };
    },
  ),

  importCloudDocument: changing(importEntries, (library, payload) => {
    // Read before the import, because a change is recognised below by the library holding a
    // different record object.
    const before = library.record(payload.id);
    const report = orDamaged(() => importDocument(library, payload));
    const hasChanged = library.record(payload.id) !== before;
    if (payload.updatedAt !== undefined && hasChanged) {
      // The new time always passes the previous one. With 500 before, a payload time of 300 gives
      // 501 and 900 gives 900.
      library.setTime(payload.id, Math.max(payload.updatedAt, (before?.updatedAt ?? 0) + 1));
    }
    const versionVectorBase64 = encodeVersion(library.replica(payload.id).doc);
    if (payload.openAfter) library.show(payload.id);
    // The root id is read after show, so it belongs to the document just opened. NEWER_LOCAL is
    // spread after the report, so a protected import that changed nothing carries it even when
    // reconcile returned an empty report.
    return {
      nodeId: payload.openAfter ? library.open().sheet.root.id : undefined,
      extras: {
        ...report,
        ...(payload.preserveNewerLocal && !hasChanged && NEWER_LOCAL),
        cloudDeltaSync: { versionVectorBase64 },
      },
      replyForm: payload.deltaRecords ? "delta" : undefined,
    };
  }),
};
