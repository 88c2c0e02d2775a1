import type { CommittedEdit, SyncMark } from "@velmora/model";
import { expect, test } from "vitest";
import { startDevice, succeeds } from "@/tests/support/device";
import {
  isCloudBoundForAccount,
  isExcludedFromAccountCloud,
  isTrashedOrPendingTrash,
} from "./accountBinding";
import { changeAutoSyncMeta } from "./bookkeeping";
import { publishCloudState } from "./cloudState";
import { setPendingCloudTrash } from "./metadata";

const info = { email: "lan@notes.test", accountId: "lan", apiBase: "https://notes.test/api" };
const account = { ...info, token: "secret" };
const FAR_AHEAD = Date.UTC(2200, 0);

/** A signed-in device with one map, whose mark dates from before marks named their account. */
async function deviceWithSyncedMap(mark: Partial<SyncMark> = {}) {
  const device = await startDevice();
  const id = await device.createMap("计划");
  const { saveCloudAccountAsync, saveSyncMarksAsync } = device.modules.storage;
  await saveCloudAccountAsync(account);
  await saveSyncMarksAsync({ [id]: { syncedUpdatedAt: FAR_AHEAD, durableVersion: "1", ...mark } });
  await device.restart();
  await succeeds(device.actions.openDocument(id));
  return { device, id };
}

test("an edit counts as unsynced even when the clock is behind the last sync", async () => {
  const { device, id } = await deviceWithSyncedMap();
  expect(device.model.cloudAccount).toEqual(info);
  expect(device.model).toMatchObject({ cleanSyncedIds: [id] });

  await succeeds(device.actions.renameDocument("新计划"));
  await device.settle();
  await device.restart();
  expect(device.model.cleanSyncedIds).toEqual([]);
  expect(device.model.entries[0]).toMatchObject({ id, syncStatus: "pending" });
});

test("the user's changes are announced and their new maps bound; the cloud's are not", async () => {
  const { device, id } = await deviceWithSyncedMap();
  const { core, actions } = device;
  const edits: CommittedEdit[] = [];
  core.on("editCommitted", (edit) => edits.push(edit));

  await succeeds(
    core.runDocumentOperation("duplicateRecord", { id }, { skipAutoSyncTrigger: true }),
  );
  await succeeds(actions.renameDocument("新计划"));
  await succeeds(actions.createDocument());
  const created = device.document.id;
  expect(edits).toMatchObject([
    { kind: "text", createdIds: [] },
    { kind: "structural", createdIds: [created] },
  ]);
  expect(Object.keys(core.sync.autoSyncMeta.creators)).toEqual([created]);

  const other = { ...account, accountId: "other" };
  const excluded = (documentId: string) =>
    [account, other].map((who) => isExcludedFromAccountCloud(core, documentId, who));
  expect([created, "jor-doc-seed"].map(excluded)).toEqual([
    [false, true],
    [true, true],
  ]);
  expect([account, other, null].map((who) => isCloudBoundForAccount(core, id, who))).toEqual([
    true,
    false,
    false,
  ]);
});

test("a viewer gets the map read-only", async () => {
  const { device } = await deviceWithSyncedMap({ role: "viewer" });
  expect(device.document.readonly).toBe(true);
});

test("publishing derives the flags, badges and local copies, whatever the patch claims", async () => {
  const { device, id } = await deviceWithSyncedMap({ syncedUpdatedAt: 0 });
  const row = { title: "", updatedAt: "", deletedAt: null, ownerId: "lan" };
  publishCloudState(device.core, {
    cloudAuthRequired: true,
    entries: [],
    cloudDocuments: [id, "elsewhere"].map((id) => ({ ...row, id })),
  });

  expect(device.model).toMatchObject({
    cloudAuthExpired: true,
    entries: [{ id, syncStatus: "error" }, { syncStatus: "local-only" }],
    cloudDocuments: [{ hasLocalCopy: true }, { hasLocalCopy: false }],
  });
  const { entries } = device.model;
  device.modules.online.setOnline(false);
  expect(device.model).toMatchObject({ cloudOnline: false, cloudAuthRequired: true });
  expect(device.model.entries).toBe(entries);
});

test("a trash owed to the cloud concerns one account, the device's own trash everyone", async () => {
  const { device, id } = await deviceWithSyncedMap();
  const trashedFor = () =>
    [account, null].map((who) => isTrashedOrPendingTrash(device.core, id, who));
  await changeAutoSyncMeta(device.core, (meta) => setPendingCloudTrash(meta, account, id, true));
  expect(trashedFor()).toEqual([true, false]);
  await succeeds(device.actions.deleteDocument(id));
  expect(trashedFor()).toEqual([true, true]);
});
