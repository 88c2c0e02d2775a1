/*
 * Runs simulated devices against a test service and checks how edits, acknowledgements, presence
 * and sign-out reach them. Except for the reconnection test, each starts from two devices that
 * already see each other in the same map. Where the live path alone must do the work, passes are
 * paused first. Gates and held exchanges fix the order of events, and they must be in place before
 * the edit they are meant to catch.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { Exchange } from "@/tests/service/traffic";
import {
  addTopic,
  entryOf,
  eventually,
  holdNext,
  isSynced,
  liveDevice,
  sharedMap,
  topicsInCloud,
  topicsOn,
} from "@/tests/support/cloudDevices";
import { serviceForTest } from "@/tests/support/cloudService";
import { type Device, succeeds } from "@/tests/support/device";
import { createGate } from "@/tests/support/gate";

/** Two devices that follow the same open map, and have seen each other there. */
async function editingTogether() {
  const service = await serviceForTest();
  const [phone, tablet] = [await liveDevice(service), await liveDevice(service)];
  const id = await phone.createMap("计划", ["设计"]);
  await isSynced(phone, id);
  // The tablet can only open the map once it has arrived there.
  await eventually(async () => expect(await topicsOn(tablet, id)).toEqual(["设计"]));
  await succeeds(tablet.actions.openDocument(id));
  await eventually(() => {
    // Reported anew on each try, because a report sent before the other device has joined may
    // reach nobody.
    for (const device of [phone, tablet]) device.actions.reportActiveNode(null);
    for (const device of [phone, tablet]) expect(device.model.collaborators).toHaveLength(1);
  });
  return { service, phone, tablet, id };
}

/** Keeps passes from doing what the test expects of the live path. */
function withoutPasses(...devices: Device[]): void {
  for (const { core } of devices) core.sync.syncController?.pauseForAuth();
}

test("an edit reaches the other device with no pass, which stays synced and knows where we are", async () => {
  const { phone, tablet, id } = await editingTogether();
  withoutPasses(phone, tablet);
  await addTopic(phone, "开发");
  const { id: nodeId } = await eventually(() => tablet.topic("开发"));
  await Promise.all([isSynced(phone, id), isSynced(tablet, id)]);

  // Three reports in quick succession run into the presence throttle. Whatever is skipped, the
  // last one must win, since a delayed message carries the position that holds when it is sent.
  for (const reported of [tablet.document.rootId, null, nodeId])
    tablet.actions.reportActiveNode(reported);
  await eventually(() => expect(phone.model.collaborators).toMatchObject([{ nodeId }]));
  await succeeds(phone.actions.closeDocument());
  // Checked without waiting: leaving the document empties the list at once, not when the entries
  // expire.
  expect(phone.model.collaborators).toEqual([]);
});

test("an edit queued ahead of a remote merge is not taken for synced", async () => {
  const { service, phone, tablet, id } = await editingTogether();
  withoutPasses(phone, tablet);
  const edit = createGate();
  // Holds the phone's edit halfway, so that the tablet's edit can be made and synced before it
  // finishes.
  phone.page.intercept = ({ action }) => (action === "pasteOutlineText" ? edit.opened : undefined);
  const added = addTopic(phone, "开发");
  await addTopic(tablet, "测试");
  await isSynced(tablet, id);
  // Placed after the tablet has synced, so that it catches the phone's update and not the
  // tablet's.
  const update = holdNext(service, "IN UPDATE");
  edit.open();
  await added;
  await eventually(() => phone.topic("测试"));
  // The phone now has the tablet's topic, but its own update is still held. The merge must not
  // mark the map as synced.
  expect(phone.model.cleanSyncedIds).not.toContain(id);

  update.release();
  await isSynced(phone, id);
  expect(topicsInCloud(service, id)).toEqual(["开发", "测试", "设计"]);
});

test("an acknowledgement vouches for what was sent, and not for the edit made since", async () => {
  const { service, phone, tablet, id } = await editingTogether();
  withoutPasses(phone, tablet);
  const mark = () => phone.core.sync.syncMarks[id];
  const before = mark()?.durableVersion;
  const first = holdNext(service, "IN UPDATE");
  await addTopic(phone, "开发");
  await first.reached();
  // Read after the first update is under way and before the second edit changes the time.
  const sentAt = entryOf(phone, id)?.modifiedAt;
  // Without this hold the second acknowledgement could arrive before the checks below and move the
  // mark on.
  const second = holdNext(service, "IN UPDATE");
  await addTopic(phone, "测试");
  first.release();
  await eventually(() => expect(mark()?.durableVersion).not.toBe(before));
  // The mark takes the time of the export that was acknowledged, although the local copy is newer
  // by now.
  expect(mark()?.syncedUpdatedAt).toBe(sentAt);
  expect(phone.model.cleanSyncedIds).not.toContain(id);

  second.release();
  await isSynced(phone, id);
  expect(topicsInCloud(service, id)).toEqual(["开发", "测试", "设计"]);
});

test("a merged update that never reached the store is fetched again after a restart", async () => {
  const { phone, tablet, id } = await editingTogether();
  // Nobody opens these gates, so writes of document records hang. The merged topic is shown by the
  // phone but does not get into its store.
  phone.store.holdWhen = ({ keys }) =>
    keys.some((key) => key.includes("document-records")) ? createGate().opened : undefined;
  await addTopic(tablet, "测试");
  await eventually(() => phone.topic("测试"));
  await phone.settle();

  // The restart loses what was only in memory. The topic can return only if the stored mark did
  // not claim it already.
  await phone.restart();
  await eventually(async () => expect(await topicsOn(phone, id)).toContain("测试"));
});

test("renaming another map in the library syncs that map, not only the open one", async () => {
  const { phone, tablet, id } = await editingTogether();
  const otherId = await phone.createMap("别的");
  await isSynced(tablet, otherId);
  await succeeds(tablet.actions.renameLibraryDocument(otherId, "改了名"));
  // The phone has the renamed map open, while the tablet renamed it from the library with the
  // first map still open.
  await eventually(() => expect(phone.document.title).toBe("改了名"));
  expect(tablet.document.id).toBe(id);
});

test("news that came while the socket was down is asked for on reconnecting", async () => {
  const { service, tablet, id } = await sharedMap();
  const isCatalogGreeting = ({ body }: Exchange) => Object(body).payload?.catalogChanged === false;
  const laptop = await liveDevice(service);
  await isSynced(laptop, id);
  // The sockets are dropped only after this exchange has been seen, so the laptop was already
  // listening for catalog news.
  await eventually(() => expect(service.traffic.sent(isCatalogGreeting)).not.toEqual([]));
  const reconnection = holdNext(service, "OPEN /v0/sync");
  service.dropSockets();
  // From here until the release the laptop has no open socket, so the tablet's change falls into
  // the gap and is not announced to it.
  await reconnection.reached();
  await addTopic(tablet, "测试");
  await succeeds(tablet.actions.syncDocumentToCloud());
  reconnection.release();
  await eventually(async () => expect(await topicsOn(laptop, id)).toContain("测试"));
});

test("devices that nobody touches say that they were signed out elsewhere", async () => {
  const { service, phone, tablet } = await editingTogether();
  // Leaves one device without an open document and one with, so both situations are covered.
  await succeeds(phone.actions.closeDocument());
  service.expireSignIn(phone.model.cloudAccount?.accountId ?? "");
  for (const device of [phone, tablet]) {
    await eventually(() => expect(device.model.cloudAuthExpired).toBe(true));
  }
});

test("after two failed merges in a row the map still comes back to live editing", async () => {
  const { phone, tablet, id } = await editingTogether();
  withoutPasses(phone, tablet);
  // Fails each request on the phone that carries remote updates. The topics can then arrive only
  // by a fallback pull, as passes are paused.
  phone.page.intercept = ({ payload }) => ("updatesBase64" in payload ? { ok: false } : undefined);
  for (const title of ["开发", "测试", "发布"]) {
    await addTopic(tablet, title);
    // Waiting for each topic keeps the failures separate. One that follows within 2 seconds of the
    // last fallback run has to come through the postponement timer.
    await eventually(() => phone.topic(title));
  }
  await isSynced(phone, id);
});

test("a stream of edits is pushed 180 ms after its first, and a single one after its own debounce", async () => {
  const { phone } = await editingTogether();
  withoutPasses(phone);
  // Counts only exports with the light reply, the kind that LivePusher asks for.
  const exports = () =>
    phone.page.sent("exportCloudBundle").filter((payload) => Object(payload).lightweightReply)
      .length;
  // Date is faked along with the timers because the burst limit is worked out from the current
  // time.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const before = exports();
  async function after(ms: number) {
    vi.advanceTimersByTime(ms);
    await phone.settle();
    return exports() - before;
  }

  // The renames fall at 0, 50, 100 and 150 ms, each within 60 ms of the one before. The last step
  // ends at 179 ms, when nothing may have been exported yet.
  for (const ms of [50, 50, 50, 29]) {
    await succeeds(phone.actions.renameDocument(`计划 ${Date.now()}`));
    expect(await after(ms)).toBe(0);
  }
  // The 180th millisecond ends the burst, although the debounce of the last rename would have run
  // until 210.
  expect(await after(1)).toBe(1);
  await addTopic(phone, "开发");
  // A new topic is a structural edit with a debounce of 16 ms: the count is still 1 after 15 ms
  // and becomes 2 one millisecond later.
  expect([await after(15), await after(1)]).toEqual([1, 2]);
});
