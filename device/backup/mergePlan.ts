import { type DocumentRecord, idsOf } from "@velmora/format";

export interface DeviceBackupMergePlan {
  /** Newest first. */
  mergedRecords: DocumentRecord[];
  addedIds: string[];
  updatedIds: string[];
  skippedOlderIds: string[];
  skippedCapacityIds: string[];
}

const newestFirst = (a: DocumentRecord, b: DocumentRecord) => b.updatedAt - a.updatedAt;
const idOf = ({ id }: DocumentRecord) => id;

function newestOfEachId(records: readonly DocumentRecord[]): DocumentRecord[] {
  const newest = new Map<string, DocumentRecord>();
  for (const record of records) {
    const seen = newest.get(record.id);
    if (!seen || record.updatedAt > seen.updatedAt) newest.set(record.id, record);
  }
  return [...newest.values()];
}

/**
 * The limit keeps a device from filling up by itself, and binds a backup that merely adds to its maps. One that
 * holds more than the limit or the device arrives whole, as on a new phone; and so does one whose
 * maps are mostly here, since the device gets back what it had.
 */
export function capacityFor(
  existing: readonly DocumentRecord[],
  incoming: readonly DocumentRecord[],
  limit: number,
): number {
  const [own, brought] = [idsOf(existing), idsOf(incoming)];
  const known = [...brought].filter((id) => own.has(id));
  const arrivesWhole =
    brought.size > Math.min(own.size, limit) || known.length > brought.size - known.length;
  return arrivesWhole ? Number.POSITIVE_INFINITY : limit;
}

/** Only a strictly newer copy replaces a local record, and none is ever dropped to make room. */
export function planDeviceBackupMerge(
  existing: readonly DocumentRecord[],
  incoming: readonly DocumentRecord[],
  capacity: number,
): DeviceBackupMergePlan {
  const local = new Map(existing.map((record) => [record.id, record]));
  const candidates: DocumentRecord[] = [];
  const updatedIds: string[] = [];
  const skippedOlderIds: string[] = [];

  for (const record of newestOfEachId(incoming)) {
    const own = local.get(record.id);
    if (!own) candidates.push(record);
    else if (record.updatedAt <= own.updatedAt) skippedOlderIds.push(record.id);
    else {
      local.set(record.id, record);
      updatedIds.push(record.id);
    }
  }

  const added = candidates.sort(newestFirst).slice(0, Math.max(0, capacity - local.size));
  return {
    mergedRecords: [...local.values(), ...added].sort(newestFirst),
    addedIds: added.map(idOf),
    updatedIds,
    skippedOlderIds,
    skippedCapacityIds: candidates.slice(added.length).map(idOf),
  };
}
