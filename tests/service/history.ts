/*
 * Keeps the accepted updates of one document next to a replica that has them all merged. Each
 * append is tried on the replica first and recorded only if it moves the version vector.
 * Snapshots, deltas, the title and the portable form are read from the replica, so it must match
 * the recorded steps whenever append returns or throws.
 */
import {
  bytesToBase64,
  type DocumentLineage,
  messageOf,
  type PortableDocument,
} from "@velmora/format";
import { resolveEffectiveDocumentTitle } from "@velmora/model";
import { decodeImportBlobMeta } from "loro-crdt";
import { Replica } from "@/engine/documents/crdt/Replica";
import { readBootstrapId, readContent } from "@/engine/documents/crdt/readContent";
import { decodeBlob, deltaSince, encodeVersion } from "@/engine/documents/crdt/versions";
import { toPortable } from "@/engine/documents/portable";
import { Refusal } from "./http";

/** A document's durable updates, merged. Version n is the state after the n-th of them. */
export class History {
  readonly lineage: DocumentLineage;
  private readonly steps: { update: Uint8Array; vectorBase64: string }[] = [];
  /**
   * Not readonly, because a refused update makes append replace it.
   */
  private replica = new Replica();

  constructor(lineage: DocumentLineage) {
    this.lineage = lineage;
  }

  get version(): number {
    return this.steps.length;
  }

  /** An update that brings nothing new makes no version, and a refused one leaves no trace. */
  append(updateBase64: string): void {
    try {
      const update = decodeBlob(updateBase64);
      this.merge(update);
      const vectorBase64 = encodeVersion(this.replica.doc);
      // Before the first step the right side is undefined, so the first accepted update always
      // counts as version 1.
      if (vectorBase64 !== this.vectorBase64()) this.steps.push({ update, vectorBase64 });
    } catch (failure) {
      // The update may already be merged when it is refused, so the replica is dropped and rebuilt
      // from the recorded steps.
      this.replica.free();
      this.replica = Replica.load(this.steps.map(({ update }) => update));
      throw failure instanceof Refusal
        ? failure
        : new Refusal(400, "UPDATE_INVALID", messageOf(failure));
    }
  }

  /**
   * Version 1 sits at index 0; version 0 has no step and gives undefined.
   */
  vectorBase64(version = this.version): string | undefined {
    return this.steps[version - 1]?.vectorBase64;
  }

  snapshotBase64(): string {
    return bytesToBase64(this.replica.doc.export({ mode: "snapshot" }));
  }

  /** What a client at this vector lacks, as one update; empty when it lacks nothing. */
  since(vectorBase64: string): string {
    return deltaSince(this.replica.doc, vectorBase64);
  }

  portable(): PortableDocument {
    return toPortable(this.lineage.documentId, readContent(this.replica));
  }

  title(): string {
    const { title, sheets } = readContent(this.replica);
    return resolveEffectiveDocumentTitle(title, sheets[0].root.data.title);
  }

  private merge(update: Uint8Array): void {
    const { startFrontiers } = decodeImportBlobMeta(update, true);
    const held = this.replica.doc.oplogVersion();
    // A counter names an operation, while the held value is how many are known from that peer.
    // Needing counter 4 takes at least 5 held; with 4, the update is refused.
    if (startFrontiers.some(({ peer, counter }) => (held.get(peer) ?? 0) <= counter)) {
      throw new Refusal(409, "NEED_DEPENDENCIES", "云端缺少这次修改所依赖的内容。");
    }
    this.replica.merge([update]);
    // The id is read from the merged content, so this check can only follow the merge and relies
    // on append to undo it.
    if (readBootstrapId(this.replica) !== this.lineage.bootstrapId) {
      throw new Refusal(409, "LINEAGE_MISMATCH", "这些修改来自另一份文档历史。");
    }
  }
}
