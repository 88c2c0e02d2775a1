/*
 * Builds library entries, shelf snapshots and whole app models around one fixed time, so that
 * tests can compare dates and order exactly. `readyModel` lays a loaded, idle library over the
 * initial model, and `signedInModel` adds an account, entries, a cloud document and a shelf to it.
 * The caller's fields are spread last, so they replace whole fields: passing `entries` drops all
 * six prepared ones.
 */
import {
  type AppModel,
  createInitialModel,
  type LibraryEntry,
  type LibraryShelfSnapshot,
} from "@velmora/model";

const DAY = 86_400_000;
const NOW = Date.UTC(2025, 2, 7, 12);

export const ACCOUNT = { email: "lin@example.com", accountId: "lin", apiBase: "" };

const TITLES = [
  "季度计划",
  "读书笔记：思考，快与慢（第二部分 启发法与偏见）",
  "Trip to 京都",
  "周会",
];
const BRANCHES = ["目标与范围", "关键风险", "资源安排", "时间线", "复盘"];

/** Newest first, with titles, branches and counts of every length. */
export function sampleEntries(count: number): LibraryEntry[] {
  // The lists repeat at different periods, so neighbours differ in several ways at once. Index 5
  // gives the second title with " 6" after it, no branches (5 - 5), 53 nodes (18 + 35) and 3
  // sheets.
  return Array.from({ length: count }, (_, i) => ({
    id: `doc-${i}`,
    title: `${TITLES[i % TITLES.length]} ${i + 1}`,
    branches: BRANCHES.slice(0, 5 - (i % 6)),
    modifiedAt: NOW - i * DAY,
    nodeCount: 18 + i * 7,
    sheetCount: 1 + (i % 3),
    syncStatus: "local-only",
  }));
}

export function readyModel(fields: Partial<AppModel> = {}): AppModel {
  const initial = createInitialModel({ cloudApiBase: "", cloudOnline: true });
  return { ...initial, libraryPhase: "ready", busy: false, ...fields };
}

interface Shelving {
  collectionId?: string;
  pinnedAt?: number;
  openedAt?: number;
}

/** Each collection is named by its id. */
export function shelfOf(documents: Record<string, Shelving>): LibraryShelfSnapshot {
  const iso = (time = NOW) => new Date(time).toISOString();
  // A missing id becomes an empty array, which `flatMap` drops, and the set keeps the order of
  // first use, which later becomes each collection's `order`.
  const ids = new Set(Object.values(documents).flatMap(({ collectionId }) => collectionId ?? []));
  const metas = Object.entries(documents).map(([documentId, shelving]) => ({
    documentId,
    collectionId: shelving.collectionId ?? null,
    collectionUpdatedAt: iso(),
    pinnedAt: shelving.pinnedAt ? iso(shelving.pinnedAt) : null,
    pinUpdatedAt: iso(),
    lastOpenedAt: shelving.openedAt ? iso(shelving.openedAt) : undefined,
  }));
  const times = { createdAt: iso(), updatedAt: iso(), deletedAt: null };
  return {
    version: 1,
    collections: [...ids].map((id, order) => ({ id, name: id, order, ...times })),
    documents: Object.fromEntries(metas.map((meta) => [meta.documentId, meta])),
  };
}

/**
 * Row i is laid over entry i of `sampleEntries(6)`, so the order here decides which document has
 * which state.
 */
const CLOUD_STATES: Partial<LibraryEntry>[] = [
  { syncStatus: "synced", cloudRole: "owner" },
  { syncStatus: "pending" },
  { syncStatus: "error", cloudRole: "owner" },
  { syncStatus: "local-only" },
  { syncStatus: "pending", cloudRole: "editor" },
  { syncStatus: "synced", cloudRole: "viewer" },
];

/** Six maps on the device, one in each state, and one that is only in the cloud. */
export function signedInModel(fields: Partial<AppModel> = {}): AppModel {
  // Two and a half days back falls between "doc-2" and "doc-3", so the cloud document's place by
  // date is never a tie.
  const updatedAt = new Date(NOW - 2.5 * DAY).toISOString();
  return readyModel({
    cloudAccount: ACCOUNT,
    entries: sampleEntries(6).map((entry, i) => ({ ...entry, ...CLOUD_STATES[i] })),
    cloudDocuments: [
      { id: "remote", title: "云端的方案", updatedAt, deletedAt: null, ownerId: ACCOUNT.accountId },
    ],
    libraryShelf: shelfOf({
      "doc-0": { collectionId: "产品研发" },
      "doc-1": { collectionId: "读书" },
    }),
    ...fields,
  });
}
