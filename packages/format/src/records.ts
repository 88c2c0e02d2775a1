import * as v from "valibot";

export const DocumentRecordSchema = v.object({
  id: v.pipe(v.string(), v.minLength(1)),
  title: v.string(),
  /** The Loro snapshot as base64. Empty in a record whose stored value could not be read. */
  snapshot: v.string(),
  updatedAt: v.pipe(v.number(), v.finite()),
});

/** One stored document. The library on the device is a list of these. */
export type DocumentRecord = v.InferOutput<typeof DocumentRecordSchema>;

export const DocumentSummarySchema = v.object({
  id: v.string(),
  rootTitle: v.string(),
  nodeCount: v.number(),
  sheetCount: v.number(),
  branches: v.array(v.string()),
});

export type DocumentSummary = v.InferOutput<typeof DocumentSummarySchema>;

/** The well-formed records of an untrusted value. */
export function readRecords(value: unknown): DocumentRecord[] {
  if (!Array.isArray(value)) return [];
  return value.flatMap((entry) => {
    const { success, output } = v.safeParse(DocumentRecordSchema, entry);
    return success ? [output] : [];
  });
}

export function recordEquals(a: DocumentRecord, b: DocumentRecord | undefined): boolean {
  return (
    a.id === b?.id &&
    a.updatedAt === b.updatedAt &&
    a.title === b.title &&
    a.snapshot === b.snapshot
  );
}

/** True when writing `next` in place of `kept` would store nothing different. */
export function recordsEqual(kept: readonly DocumentRecord[], next: readonly DocumentRecord[]) {
  return kept.length === next.length && kept.every((record, i) => recordEquals(record, next[i]));
}

/** A delta lists changed and new entries whole. Changed ones keep their place; new ones go last. */
function mergeDelta<T extends { id: string }>(current: readonly T[], delta: readonly T[]): T[] {
  return [...new Map([...current, ...delta].map((entry) => [entry.id, entry])).values()];
}

export const mergeEngineRecords = mergeDelta<DocumentRecord>;
export const mergeEngineSummaries = mergeDelta<DocumentSummary>;
