import { idsOf, isRecord } from "@velmora/format";
import { type CoreState, isSeedMap, SEED_UPDATED_AT } from "@velmora/model";

/** Whether a talk, a pin, a collection or a setting of the backup is the document's. */
function hasBelongings(backup: Record<string, unknown>, documentId: string): boolean {
  const { libraryShelf, preferences, records, stageDrafts } = backup;
  // In the web edition's form, these are the named texts.
  const texts = isRecord(records) && records;
  return JSON.stringify([libraryShelf, preferences, stageDrafts, texts]).includes(documentId);
}

/**
 * Every device has a seed map under an id of its own, and each restore could bring another. One that
 * nobody has touched is left out where there is any.
 */
export function isSpareSeed(
  { currentRecords }: CoreState,
  { id, updatedAt }: { id: string; updatedAt?: number },
  backup: Record<string, unknown>,
): boolean {
  const localIds = idsOf(currentRecords ?? []);
  return (
    isSeedMap(id) &&
    updatedAt === SEED_UPDATED_AT &&
    !localIds.has(id) &&
    [...localIds].some(isSeedMap) &&
    !hasBelongings(backup, id)
  );
}
