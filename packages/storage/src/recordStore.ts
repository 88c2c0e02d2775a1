import {
  createSerialQueue,
  type DocumentRecord,
  DocumentRecordSchema,
  narrowJson,
  parseJson,
  recordEquals,
} from "@velmora/format";
import { keyValueStore } from "@velmora/platform/keyValueStore";
import * as v from "valibot";

const INDEX_KEY = "@velmora/document-records/v1:index";
const RECORD_PREFIX = "@velmora/document-records/v1:record:";

const IndexSchema = v.object({
  version: v.literal(1),
  records: v.array(v.omit(DocumentRecordSchema, ["snapshot"])),
});
type IndexEntry = v.InferOutput<typeof IndexSchema>["records"][number];

/** What the device holds under each id that has a key; undefined where that is not known. */
let stored = new Map<string, DocumentRecord | undefined>();
const inTurn = createSerialQueue();

/** A record that cannot be read stays in the list, without a snapshot, and locks no other. */
async function readRecord(entry: IndexEntry): Promise<DocumentRecord> {
  const text = await keyValueStore.getItem(RECORD_PREFIX + entry.id);
  const { success, output } = v.safeParse(DocumentRecordSchema, parseJson(text));
  return success && output.id === entry.id ? output : { ...entry, snapshot: "" };
}

/** The stored list, or null when none was ever stored. Damage rejects: it never reads as "no list". */
export function loadRecords(): Promise<DocumentRecord[] | null> {
  return inTurn(async () => {
    const [indexText, keys] = await Promise.all([
      keyValueStore.getItem(INDEX_KEY),
      keyValueStore.getAllKeys(),
    ]);
    const ids = keys
      .filter((key) => key.startsWith(RECORD_PREFIX))
      .map((key) => key.slice(RECORD_PREFIX.length));
    stored = new Map();
    if (indexText === null && ids.length === 0) return null;

    const index = v.safeParse(IndexSchema, parseJson(indexText));
    if (!index.success) throw new Error("本机文档目录已损坏，原数据已保留。");
    const records = await Promise.all(index.output.records.map(readRecord));
    for (const id of ids) stored.set(id, undefined);
    for (const record of records) stored.set(record.id, record);
    return records;
  });
}

/**
 * Replaces the stored list. The changed records and the index go in one transaction, so after a
 * crash the device holds the old list or the new one.
 */
export function persistRecords(
  records: readonly DocumentRecord[],
  failThisWrite = false,
): Promise<void> {
  return inTurn(async () => {
    if (failThisWrite) throw new Error("本机存储写入失败，请重试保存。");

    // An empty snapshot stands for a stored value that we could not read, and must not replace it.
    const changed = records.filter(
      (record) => record.snapshot !== "" && !recordEquals(record, stored.get(record.id)),
    );
    const index = {
      version: 1,
      records: records.map(({ id, title, updatedAt }) => ({ id, title, updatedAt })),
    };

    // A write that reports failure may have landed all the same.
    for (const { id } of changed) stored.set(id, undefined);
    await keyValueStore.setItems([
      ...changed.map((record) => [RECORD_PREFIX + record.id, narrowJson(record)] as const),
      [INDEX_KEY, JSON.stringify(index)],
    ]);
    for (const record of changed) stored.set(record.id, record);

    await removeRecordsExcept(new Set(records.map(({ id }) => id)));
  });
}

async function removeRecordsExcept(listed: ReadonlySet<string>): Promise<void> {
  for (const id of [...stored.keys()].filter((id) => !listed.has(id))) {
    stored.set(id, undefined);
    try {
      await keyValueStore.removeItem(RECORD_PREFIX + id);
      stored.delete(id);
    } catch {
      // The index no longer names it, so it does no harm until the next write tries again.
    }
  }
}
