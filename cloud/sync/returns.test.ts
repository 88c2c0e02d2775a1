import { describe, expect, test } from "vitest";
import type { CloudService } from "@/tests/service/service";
import {
  addTopic,
  BEN,
  entryOf,
  eventually,
  giveRole,
  holdNext,
  type MapWithMember,
  mapWithMember,
  restartStepped,
  rowOn,
  runPass,
  sharedMap,
  signIn,
  topicsInCloud,
  topicsOn,
  trashOn,
} from "@/tests/support/cloudDevices";
import { type Device, succeeds } from "@/tests/support/device";
import { createGate } from "@/tests/support/gate";

/** Leaves the metadata as builds wrote it that knew neither of the two members. */
function storeOlderMetadata({ store, modules }: Device): void {
  const key = modules.storage.AUTO_SYNC_META_STORAGE_KEY;
  const older = JSON.stringify(JSON.parse(store.entries.get(key) ?? ""), (name, value) =>
    ["trashedInCloud", "awaitingAccessByAccount"].includes(name) ? undefined : value,
  );
  store.entries.set(key, older);
}

const statusOn = (device: Device, id: string) => rowOn(device, id)?.syncStatus;
const purgesSent = (service: CloudService) => service.traffic.sent(/purge$/);

async function trashAndRestore(
  { phone, tablet, id }: MapWithMember,
  meanwhile?: () => Promise<unknown>,
) {
  await succeeds(phone.actions.deleteDocument(id));
  await meanwhile?.();
  await succeeds(tablet.actions.refreshCloudCatalog());
  await succeeds(tablet.actions.restoreTrashDocument(id));
}

describe("a map in the trash that is live in the cloud", () => {
  test.each([false, true])(
    "comes back when restored elsewhere (older entry: %s)",
    async (older) => {
      const team = await mapWithMember();
      const { service, phone, tablet, id } = team;
      await addTopic(phone, "开发");
      await trashAndRestore(team);
      await succeeds(tablet.actions.openDocument(id));
      await addTopic(tablet, "测试");
      await runPass(tablet);
      if (older) storeOlderMetadata(phone);
      await restartStepped(phone);

      await runPass(phone);
      const all = ["开发", "测试", "设计"];
      expect([trashOn(phone), statusOn(phone, id)]).toEqual([[], "synced"]);
      expect([await topicsOn(phone, id), topicsInCloud(service, id)]).toEqual([all, all]);
    },
  );

  test("is not brought back by a directory from before its deletion", async () => {
    const { service, phone, id } = await sharedMap();
    const shelf = holdNext(service, "GET /v0/shelf");
    const documents = phone.model.cloudDocuments;
    service.traffic.on("GET /v0/documents", { garble: () => ({ documents }) });
    service.traffic.on("GET /v0/trash", { times: Infinity, refuse: { status: 500 } });
    const pass = runPass(phone);
    await shelf.reached();
    const deleted = phone.actions.deleteDocument(id);
    await eventually(() =>
      expect(phone.core.sync.autoSyncMeta.localTrash[id]?.trashedInCloud).toBe(true),
    );
    shelf.release();
    await Promise.all([pass, deleted]);
    expect(trashOn(phone)).toMatchObject([{ id }]);
  });

  test("is not purged on the word of an old list", async () => {
    const team = await mapWithMember();
    const { service, phone, id } = team;
    await trashAndRestore(team);
    expect(await phone.actions.purgeTrashDocument(id)).toEqual({
      ok: false,
      message: "这份脑图已在其他设备上恢复，因此没有清除。",
    });
    expect([purgesSent(service), statusOn(phone, id)]).toEqual([[], "synced"]);
  });

  test.each<[string, (team: MapWithMember) => Promise<Device>]>([
    [
      "while signed out",
      async ({ service, phone, id }) => {
        await succeeds(phone.actions.logoutCloud());
        await succeeds(phone.actions.deleteDocument(id));
        return signIn(phone, service);
      },
    ],
    ["by an editor", ({ ben, id }) => succeeds(ben.actions.deleteDocument(id)).then(() => ben)],
  ])("deleted %s, it stays there, and is purged from the device alone", async (_, remove) => {
    const team = await mapWithMember();
    const { service, id } = team;
    const device = await remove(team);
    await succeeds(device.actions.toggleDocumentPin(id));
    await runPass(device);
    expect(trashOn(device)).toMatchObject([{ id, inCloudTrash: false }]);

    await succeeds(device.actions.purgeTrashDocument(id));
    await runPass(device);
    expect(service.state.documents.get(id)?.deletedAt).toBeNull();
    expect(statusOn(device, id)).toBe("cloud-only");
    expect(device.modules.storage.isDocumentPinned(device.model.libraryShelf, id)).toBe(true);
  });

  test("is purged from the cloud too while its trashing is owed, and the row says so", async () => {
    const { service, phone, id } = await sharedMap();
    service.traffic.on(/^DELETE/, { refuse: { status: 503 } });
    await succeeds(phone.actions.deleteDocument(id));
    expect(trashOn(phone)).toMatchObject([{ id, owedToCloudTrash: true }]);
    await succeeds(phone.actions.purgeTrashDocument(id));
    expect(service.state.documents.size).toBe(0);
  });
});

describe("a refused edit", () => {
  /** Lets `refuse` happen while the device's edit is in flight, and lets the device learn why. */
  async function editDuring({ service }: MapWithMember, device: Device, refuse: () => unknown) {
    await addTopic(device, "开发");
    const update = holdNext(service, "IN UPDATE");
    const pass = runPass(device);
    await update.reached();
    await refuse();
    update.release();
    await pass;
    expect(device.model).toMatchObject({
      cloudSyncState: "error",
      cloudSyncMessage: expect.stringMatching(/^「计划」未能同步：/),
    });
    await runPass(device);
  }

  const TRASHING = {
    refuse: ({ phone, id }: MapWithMember) => succeeds(phone.actions.deleteDocument(id)),
    undo: ({ phone, id }: MapWithMember) => succeeds(phone.actions.restoreTrashDocument(id)),
  };
  const LOWERING = {
    refuse: ({ service, id }: MapWithMember) => giveRole(service, id, BEN, "viewer"),
    undo: ({ service, id }: MapWithMember) => giveRole(service, id, BEN, "editor"),
  };

  test.each([
    { cause: "the owner's trash", who: "tablet", restarts: true, ...TRASHING },
    { cause: "the owner's trash", who: "ben", restarts: true, ...TRASHING },
    { cause: "a lowered role", who: "ben", restarts: true, ...LOWERING },
    { cause: "a lowered role", who: "ben", restarts: false, ...LOWERING },
  ] as const)("goes up from $who once $cause is undone (restart: $restarts)", async (row) => {
    const team = await mapWithMember();
    const device = team[row.who];
    await editDuring(team, device, () => row.refuse(team));
    await row.undo(team);
    if (row.restarts) await restartStepped(device);

    await runPass(device);
    expect(topicsInCloud(team.service, team.id)).toEqual(["开发", "设计"]);
    expect([statusOn(device, team.id), device.model.cloudSyncState]).toEqual(["synced", "synced"]);
  });

  test("stays on the device when the user has made the map local since", async () => {
    const team = await mapWithMember();
    const { service, ben, id } = team;
    await editDuring(team, ben, () => TRASHING.refuse(team));
    await succeeds(ben.actions.setDocumentLocalOnly(id, true));
    await TRASHING.undo(team);
    await runPass(ben);
    expect([topicsInCloud(service, id), statusOn(ben, id)]).toEqual([["设计"], "local-only"]);
  });

  test("of a new map leaves it local when the user has chosen that meanwhile", async () => {
    const { service, phone } = await sharedMap();
    const id = await phone.createMap("日记", ["私事"]);
    const answer = createGate();
    service.traffic.reset();
    service.traffic.on("IN UPDATE", { delay: answer.opened, refuse: { code: "FORBIDDEN" } });
    const pass = runPass(phone);
    await eventually(() => expect(service.traffic.sent("IN UPDATE")).toHaveLength(1));
    await succeeds(phone.actions.setDocumentLocalOnly(id, true));
    answer.open();
    await pass;
    await runPass(phone);
    expect([topicsInCloud(service, id), statusOn(phone, id)]).toEqual([undefined, "local-only"]);
  });

  test("is sent again by the banner's retry", async () => {
    const { service, phone, id } = await sharedMap();
    await addTopic(phone, "开发");
    service.traffic.on("IN UPDATE", { refuse: { code: "QUOTA_EXCEEDED" } });
    await runPass(phone);
    await succeeds(phone.actions.refreshCloudCatalog());
    await runPass(phone);
    expect(topicsInCloud(service, id)).toEqual(["开发", "设计"]);
  });
});

describe("a presentation that the cloud never got outlives its map's time in the trash", () => {
  async function expectDraftAfterReturn(device: Device, id: string) {
    expect(entryOf(device, id)).toBeUndefined();
    await runPass(device);
    expect(statusOn(device, id)).toBe("synced");
    expect(await device.modules.storage.readSavedStageAsync(id)).not.toBeNull();
  }

  test("on an editor's device, which is shown no trash", async () => {
    const team = await mapWithMember();
    const { ben, id } = team;
    await ben.modules.storage.saveStageAsync(id, "{}");
    await trashAndRestore(team, () => runPass(ben));
    await expectDraftAfterReturn(ben, id);
  });

  test.each(["trashed", "restored"])("when it is %s between the two listings", async (change) => {
    const { service, phone, tablet, id } = await sharedMap();
    await tablet.modules.storage.saveStageAsync(id, "{}");
    await succeeds(phone.actions.deleteDocument(id));
    const restore = () => succeeds(phone.actions.restoreTrashDocument(id));
    if (change === "restored") await restore();
    for (const list of ["GET /v0/documents", "GET /v0/trash"])
      service.traffic.on(list, { garble: () => ({ documents: [] }) });
    await runPass(tablet);
    if (change === "trashed") await restore();
    await expectDraftAfterReturn(tablet, id);
  });
});
