import type { DocumentLineage } from "./cloudBundle";
import { isRecord } from "./guards";

/** The lineage in an untrusted value, when it names this document and a history. */
export function readLineageOf(documentId: string, value: unknown): DocumentLineage | undefined {
  if (!isRecord(value) || value.documentId !== documentId) return undefined;
  const { bootstrapId } = value;
  return typeof bootstrapId === "string" && bootstrapId ? { documentId, bootstrapId } : undefined;
}
