import {
  createSerialQueue,
  isRecord,
  NonEmptyText,
  orAbsent,
  parseJson,
  readEach,
  readMembers,
} from "@velmora/format";
import { type AutoSyncMetadata, EMPTY_AUTO_SYNC_METADATA, type IdsByAccount } from "@velmora/model";
import { keyValueStore } from "@velmora/platform/keyValueStore";
import * as v from "valibot";
import { canonicalizeHostedApiBase } from "./apiBase";

export const AUTO_SYNC_META_STORAGE_KEY = "@velmora/cloud-auto-sync-meta/v1";

const CreatorSchema = v.object({ accountId: NonEmptyText, apiBase: NonEmptyText });
const TrashEntrySchema = v.object({ deletedAt: v.string(), title: orAbsent(NonEmptyText) });

/** A scope key's base and its "::account" ending. The base itself may hold "::" (IPv6). */
const SCOPE_KEY = /^(.+)(::[^:]+)$/;

type Rebase = (apiBase: string) => string;

const distinctIds = (list: unknown) => [...new Set(readEach(NonEmptyText, list))];

function readIdsByAccount(stored: unknown, rebase: Rebase): IdsByAccount {
  const lists = new Map<string, string[]>();
  for (const [storedKey, list] of readMembers(v.array(v.unknown()), stored)) {
    const ids = distinctIds(list);
    if (ids.length === 0) continue;
    const key = storedKey.replace(SCOPE_KEY, (_, base, ending) => rebase(base) + ending);
    lists.set(key, [...new Set([...(lists.get(key) ?? []), ...ids])]);
  }
  return Object.fromEntries(lists);
}

async function readStored(): Promise<{ meta: AutoSyncMetadata; rebased: boolean }> {
  const stored = parseJson(await keyValueStore.getItem(AUTO_SYNC_META_STORAGE_KEY));
  if (!isRecord(stored)) return { meta: EMPTY_AUTO_SYNC_METADATA, rebased: false };

  let rebased = false;
  const rebase: Rebase = (apiBase) => {
    const canonical = canonicalizeHostedApiBase(apiBase);
    rebased ||= canonical !== apiBase;
    return canonical;
  };
  const meta: AutoSyncMetadata = {
    creators: Object.fromEntries(
      readMembers(CreatorSchema, stored.creators).map(([id, { accountId, apiBase }]) => [
        id,
        { accountId, apiBase: rebase(apiBase) },
      ]),
    ),
    pausedByAccount: readIdsByAccount(stored.pausedByAccount, rebase),
    removedLocalByAccount: readIdsByAccount(stored.removedLocalByAccount, rebase),
    localTrash: Object.fromEntries(readMembers(TrashEntrySchema, stored.localTrash)),
    pendingCloudTrashByAccount: readIdsByAccount(stored.pendingCloudTrashByAccount, rebase),
    localOnlyDocumentIds: distinctIds(stored.localOnlyDocumentIds),
  };
  return { meta, rebased };
}

const union = (a: readonly string[] = [], b: readonly string[] = []) => [...new Set([...a, ...b])];

function unionByAccount(a: IdsByAccount, b: IdsByAccount): IdsByAccount {
  return Object.fromEntries(Object.keys({ ...a, ...b }).map((key) => [key, union(a[key], b[key])]));
}

function laidOver(base: AutoSyncMetadata, meta: AutoSyncMetadata): AutoSyncMetadata {
  return {
    creators: { ...meta.creators, ...base.creators },
    pausedByAccount: unionByAccount(base.pausedByAccount, meta.pausedByAccount),
    removedLocalByAccount: unionByAccount(base.removedLocalByAccount, meta.removedLocalByAccount),
    localTrash: { ...base.localTrash, ...meta.localTrash },
    pendingCloudTrashByAccount: unionByAccount(
      base.pendingCloudTrashByAccount,
      meta.pendingCloudTrashByAccount,
    ),
    localOnlyDocumentIds: union(base.localOnlyDocumentIds, meta.localOnlyDocumentIds),
  };
}

const inTurn = createSerialQueue();
/** After a failed load: what the caller's copy lacks, once a later read has found out. */
let missed: { meta?: AutoSyncMetadata } | undefined;

/** The valid entries. Those of a former hosted base move to the current one. Never fails. */
export async function loadAutoSyncMetadataAsync(): Promise<AutoSyncMetadata> {
  const stored = await readStored().catch(() => undefined);
  missed = stored ? undefined : {};
  if (stored?.rebased) saveAutoSyncMetadataAsync(stored.meta).catch(() => undefined);
  return stored?.meta ?? EMPTY_AUTO_SYNC_METADATA;
}

/** Never writes over a record that was not read: that would empty the trash and lift "local only". */
export function saveAutoSyncMetadataAsync(meta: AutoSyncMetadata): Promise<void> {
  const gap = missed;
  return inTurn(async () => {
    if (gap) gap.meta ??= (await readStored()).meta;
    const whole = gap?.meta ? laidOver(gap.meta, meta) : meta;
    await keyValueStore.setItem(AUTO_SYNC_META_STORAGE_KEY, JSON.stringify(whole));
  });
}

/** The last load failed, so the caller's copy does not know what is trashed or local only. */
export function isAutoSyncMetadataUnread(): boolean {
  return missed !== undefined;
}

/** Adds what a failed load missed to the holder's copy. Rejects while the store still fails. */
export function completeAutoSyncMetadataAsync(holder: { autoSyncMeta: AutoSyncMetadata }) {
  return inTurn(async () => {
    if (!missed) return;
    missed.meta ??= (await readStored()).meta;
    holder.autoSyncMeta = laidOver(missed.meta, holder.autoSyncMeta);
    missed = undefined;
  });
}
