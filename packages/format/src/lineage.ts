import * as v from "valibot";

export const DocumentLineageSchema = v.object({ documentId: v.string(), bootstrapId: v.string() });

/** The identity of a document's history. Updates of different `bootstrapId`s are never merged. */
export type DocumentLineage = v.InferOutput<typeof DocumentLineageSchema>;

/** The lineage in an untrusted value, when it names this document and a history. */
export function readLineageOf(documentId: string, value: unknown): DocumentLineage | undefined {
  const { success, output } = v.safeParse(DocumentLineageSchema, value);
  return success && output.documentId === documentId && output.bootstrapId ? output : undefined;
}
