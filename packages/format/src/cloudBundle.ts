import type { PortableDocument } from "./portable";

/** The identity of a document's history. Only histories with one `bootstrapId` may be merged. */
export interface DocumentLineage {
  documentId: string;
  bootstrapId: string;
}

/** One document as the engine exports it for the cloud. */
export interface CloudBundle {
  documentId: string;
  title: string;
  /** Empty in a light reply to a `deltaOnly` export. */
  snapshotBase64: string;
  /** What the given remote version lacks; the empty text when it lacks nothing. */
  deltaBase64?: string;
  /** Equal versions give equal texts. */
  versionVectorBase64: string;
  lineage: DocumentLineage;
  /** Left out of a light reply. */
  portable?: PortableDocument;
  assetIds: string[];
  /** The record time that the export reflects. */
  updatedAt: number;
}
