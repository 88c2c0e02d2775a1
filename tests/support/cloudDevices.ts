import type { PortableDocument } from "@velmora/format";
import type { CloudRole, SyncReason } from "@velmora/model";
import { expect, vi } from "vitest";
import { buildUnifiedLibraryEntries, buildUnifiedTrashEntries } from "@/cloud/sync/libraryLists";
import { setMember } from "../service/routes/members";
import { type CloudService, TEST_PASSWORD } from "../service/service";
import { serviceForTest } from "./cloudService";
import { type Device, startDevice, succeeds } from "./device";

export const ANNA = "anna@example.com";
export const BEN = "ben@example.com";

/** Waits for as long as it takes an expectation to hold. The limit only ends a test that hangs. */
export function eventually<Result>(
  expectation: () => Result | Promise<Result>,
  timeout = 50_000,
): Promise<Result> {
  return vi.waitFor(expectation, { timeout, interval: 5 });
}

export async function signIn(device: Device, service: CloudService, email = ANNA): Promise<Device> {
  if (!service.state.accountByEmail(email)) service.state.createAccount(email, TEST_PASSWORD);
  await succeeds(device.actions.setCloudApiBase(service.base));
  await succeeds(device.actions.loginCloud(email, TEST_PASSWORD));
  return device;
}

/** A device in the foreground, which syncs by itself. */
export async function liveDevice(service: CloudService, email = ANNA): Promise<Device> {
  return signIn(await startDevice(), service, email);
}

/** A device in the background: it has no socket, and passes run only when the test runs one. */
export async function steppedDevice(service: CloudService, email = ANNA): Promise<Device> {
  const device = await startDevice();
  device.modules.foreground.setForeground(false);
  return signIn(device, service, email);
}

/** Deadlines run only in the foreground. Offline there, a stepped device still does not sync. */
export function letDeadlinesRun({ modules: { online, foreground } }: Device): () => void {
  online.setOnline(false);
  foreground.setForeground(true);
  return () => {
    foreground.setForeground(false);
    online.setOnline(true);
  };
}

export function runPass(device: Device, reason: SyncReason = "online") {
  return device.modules.pass.runAutomaticSyncPass(device.core, {
    forceCatalogRefresh: true,
    reason,
  });
}

/** A stepped device whose open map 计划, with the topic 设计, is in the cloud. */
export async function syncedMap() {
  const service = await serviceForTest();
  const phone = await steppedDevice(service);
  const id = await phone.createMap("计划", ["设计"]);
  expect(await runPass(phone)).toEqual({ status: "synced" });
  return { service, phone, id };
}

/** The same, with the map also open on a second stepped device of the account. */
export async function sharedMap() {
  const synced = await syncedMap();
  const tablet = await steppedDevice(synced.service);
  await succeeds(tablet.actions.pullCloudDocument(synced.id));
  return { ...synced, tablet };
}

export const entryOf = (device: Device, id: string) =>
  device.model.entries.find((entry) => entry.id === id);

const listSourcesOf = ({ model }: Device) => ({
  ...model,
  signedIn: model.cloudAccount !== null,
  accountId: model.cloudAccount?.accountId,
});

/** The rows that the library shows, and those of its trash. */
export const libraryOn = (device: Device) => buildUnifiedLibraryEntries(listSourcesOf(device));
export const rowOn = (device: Device, id: string) => libraryOn(device).find((row) => row.id === id);
export const trashOn = (device: Device) => buildUnifiedTrashEntries(listSourcesOf(device));

export function giveRole({ state }: CloudService, id: string, email: string, role: CloudRole) {
  const [document, account] = [state.documents.get(id), state.accountByEmail(email)];
  if (!document || !account) throw new Error("No such document or account");
  setMember(state, document, account.id, role);
}

/** Adds a topic under the open map's root, in one edit. */
export function addTopic(device: Device, title: string) {
  return succeeds(device.actions.pasteOutlineText(device.document.rootId, title));
}

/** The owner's phone and tablet, and the stepped device of a member, all with the map open. */
export async function mapWithMember() {
  const map = await sharedMap();
  const ben = await steppedDevice(map.service, BEN);
  giveRole(map.service, map.id, BEN, "editor");
  await succeeds(ben.actions.pullCloudDocument(map.id));
  return { ...map, ben };
}

export type MapWithMember = Awaited<ReturnType<typeof mapWithMember>>;

/** Ends a stepped device once it is at rest, and starts it again. */
export async function restartStepped(device: Device): Promise<void> {
  await device.settle();
  await device.restart();
  device.modules.foreground.setForeground(false);
}

export function topicsIn({ sheets }: PortableDocument): string[] {
  return sheets
    .flatMap(({ nodes, rootId }) =>
      nodes.filter(({ id }) => id !== rootId).map(({ title }) => title),
    )
    .sort();
}

export async function portableOn(device: Device, id: string): Promise<PortableDocument> {
  const { extras, message } = await device.core.requestEngine("exportCloudBundle", { id });
  if (!extras?.cloudBundle.portable) throw new Error(message);
  return extras.cloudBundle.portable;
}

export const topicsOn = async (device: Device, id: string) =>
  topicsIn(await portableOn(device, id));

export function topicsInCloud(service: CloudService, id: string): string[] | undefined {
  const history = service.state.documents.get(id)?.history;
  return history && topicsIn(history.portable());
}

/** Holds up the next exchange that matches, from when it is `reached` until its `release`. */
export function holdNext(
  service: CloudService,
  matcher: Parameters<CloudService["traffic"]["hold"]>[0],
) {
  const { traffic } = service;
  const before = traffic.sent(matcher).length;
  const release = traffic.hold(matcher);
  const reached = () =>
    eventually(() => expect(traffic.sent(matcher).length).toBeGreaterThan(before));
  return { reached, release };
}

export function isSynced(device: Device, id: string) {
  return eventually(() => expect(entryOf(device, id)?.syncStatus).toBe("synced"));
}
