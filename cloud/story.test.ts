/*
 * Plays whole user stories on simulated devices against a test cloud service. The first takes two
 * users from registering through sharing, editing together, the trash and a new password to
 * closing the account; the second lets a sign-in expire and renews it. Each step relies on the
 * state left by those before it, so steps cannot be moved freely. Changes reach other devices in
 * the background, which is why checks wait with `eventually` or `isSynced` instead of reading at
 * once.
 */
import { expect, test } from "vitest";
import type { CloudService } from "@/tests/service/service";
import {
  ANNA,
  addTopic,
  BEN,
  entryOf,
  eventually,
  isSynced,
  liveDevice,
  signIn,
  topicsInCloud,
} from "@/tests/support/cloudDevices";
import { serviceForTest } from "@/tests/support/cloudService";
import { type Device, startDevice, succeeds } from "@/tests/support/device";

const PASSWORD = "第一个密码 1";

/**
 * The service address is set first, because the code has to come from the service that later
 * checks it. `registrationId` ties the two requests together, and the code is read from the
 * service in place of a mailbox.
 */
async function register(service: CloudService, email: string): Promise<Device> {
  const device = await startDevice();
  const { actions } = device;
  await succeeds(actions.setCloudApiBase(service.base));
  const { registrationId } = await succeeds(actions.requestRegistrationCode(email));
  const verificationCode = service.codeSentTo(email);
  await succeeds(
    actions.registerCloud({ email, password: PASSWORD, registrationId, verificationCode }),
  );
  return device;
}

const shows = (device: Device, title: string) => eventually(() => device.topic(title));

/**
 * The pick is arranged before the action that asks for a file. The file name is the same for every
 * image, so only the content tells them apart.
 */
async function attachImage(device: Device, topic: string, content: string) {
  device.modules.files.deviceFiles.willPick("草图.png", content);
  await succeeds(device.actions.attachNodeImage(device.topic(topic).id));
}

/**
 * "sketch" must appear as "data:image/png;base64,c2tldGNo". `btoa` throws for characters beyond
 * U+00FF, so the content has to stay within them.
 */
function showsImage(device: Device, content: string) {
  return eventually(() =>
    expect(Object.values(device.model.assetDataUris ?? {})).toContain(
      `data:image/png;base64,${btoa(content)}`,
    ),
  );
}

test("two new users, from registering to closing the account", async () => {
  const service = await serviceForTest();
  const anna = await register(service, ANNA);
  const ben = await register(service, BEN);
  expect(anna.model.cloudSyncMessage).toBe(`账户 ${ANNA} 已创建并登录`);

  // A map with an image goes up by itself. The seed map stays where it is.
  const id = await anna.createMap("计划", ["设计"]);
  await attachImage(anna, "设计", "sketch");
  await isSynced(anna, id);
  expect([...service.state.documents.keys()]).toEqual([id]);

  // Ben is invited, and the map comes to him.
  const benId = ben.model.cloudAccount?.accountId ?? "";
  await succeeds(anna.actions.previewMemberInvite(benId, BEN));
  await succeeds(
    anna.actions.addDocumentMember({ accountId: benId, role: "editor", expectedEmail: BEN }),
  );
  await isSynced(ben, id);
  await succeeds(ben.actions.openDocument(id));
  await showsImage(ben, "sketch");

  // They edit together, and see each other.
  ben.actions.reportActiveNode(ben.topic("设计").id);
  // The list must have exactly one entry, so Anna may not appear among her own collaborators.
  await eventually(() =>
    expect(anna.model.collaborators).toMatchObject([
      { displayName: "ben", nodeId: anna.topic("设计").id },
    ]),
  );
  // Both add a topic before waiting for the other's, so the edits can overlap and neither may be
  // lost.
  await Promise.all([addTopic(anna, "开发"), addTopic(ben, "测试")]);
  await Promise.all([shows(anna, "测试"), shows(ben, "开发")]);
  await attachImage(ben, "测试", "chart");
  await showsImage(anna, "chart");
  // Both are settled before the role changes, so Ben has no unsent edit when he loses the right.
  await Promise.all([isSynced(anna, id), isSynced(ben, id)]);

  // Ben loses the right to edit and still follows the map, and then gets the right back.
  await succeeds(anna.actions.setDocumentMemberRole(benId, "viewer"));
  await eventually(() => expect(ben.document.readonly).toBe(true));
  await addTopic(anna, "发布");
  await shows(ben, "发布");
  expect(await ben.actions.syncDocumentToCloud()).toEqual({
    ok: false,
    message: "当前账户对该云端文档仅有只读权限。",
  });
  await succeeds(anna.actions.setDocumentMemberRole(benId, "editor"));
  await eventually(() => expect(ben.document.readonly).toBeFalsy());
  await addTopic(ben, "回顾");
  await shows(anna, "回顾");
  await isSynced(ben, id);
  await succeeds(anna.actions.removeDocumentMember(benId));
  await eventually(() => expect(entryOf(ben, id)).toBeUndefined());

  // A link works for anyone, until it is revoked.
  const { url } = await succeeds(anna.actions.createShareLink());
  const guest = await startDevice();
  expect(await guest.actions.openSharedLink(url)).toMatchObject({
    message: "已将分享文档「计划」导入本机",
  });
  // This was Ben's last topic, so the link gives the map's latest content, and removing him did
  // not remove his work.
  expect(guest.topic("回顾")).toBeDefined();
  await succeeds(anna.actions.revokeShareLink(anna.model.shareLinks[0]?.id ?? ""));
  expect(await guest.actions.openSharedLink(url)).toMatchObject({ ok: false });

  // Into the trash and out again.
  await succeeds(anna.actions.deleteDocument(id));
  expect(anna.model.cloudTrash).toMatchObject([{ id }]);
  await succeeds(anna.actions.restoreTrashDocument(id));
  await isSynced(anna, id);

  // With a new password, sync goes on under the new token.
  await succeeds(anna.actions.changeCloudPassword(PASSWORD, "第二个密码 2"));
  await succeeds(anna.actions.openDocument(id));
  await addTopic(anna, "归档");
  // Read from the service's own state, since a topic on Anna's device would not prove that it went
  // up.
  await eventually(() => expect(topicsInCloud(service, id)).toContain("归档"));
  await isSynced(anna, id);
  expect(anna.model.cloudAuthExpired).toBe(false);

  // Signing out takes the copy away, and signing in brings it back.
  await succeeds(anna.actions.logoutCloud({ clearSyncedLocalCopies: true }));
  // The entries must match in number, so the synced map is gone from the device and just the
  // sample is left.
  expect(anna.model).toMatchObject({
    cloudAccount: null,
    document: null,
    entries: [{ id: anna.sampleId }],
  });
  expect(await anna.actions.loginCloud(ANNA, PASSWORD)).toMatchObject({ ok: false });
  await succeeds(anna.actions.loginCloud(ANNA, "第二个密码 2"));
  await isSynced(anna, id);

  const { status } = await succeeds(anna.actions.inspectAccountClosure());
  expect(status).toMatchObject({ state: "ready", ownedDocuments: [{ id }] });
  const closure = { email: ANNA, currentPassword: "第二个密码 2", acknowledge: true };
  const error = "仍有未完成的 AI 任务，暂时无法注销。";
  // The service answers 200 but still says "ready" with an error, so success has to be judged by
  // the body. The same call right after goes through.
  service.traffic.on("POST /v0/account-closure", {
    refuse: { status: 200 },
    garble: () => ({ state: "ready", error }),
  });
  expect(await anna.actions.closeCloudAccount(closure)).toEqual({ ok: false, message: error });
  await succeeds(anna.actions.closeCloudAccount(closure));
  // Restarting first shows that the end of the account was stored, and that the map survives on
  // the device without it.
  await anna.restart();
  expect(anna.model.cloudAccount).toBeNull();
  expect(entryOf(anna, id)?.syncStatus).toBe("local-only");
  expect(service.state.documents.size).toBe(0);
});

test("an expired sign-in stops sync, loses nothing, and a new one takes it up again", async () => {
  const service = await serviceForTest();
  const phone = await liveDevice(service);
  const id = await phone.createMap("计划");
  await isSynced(phone, id);
  const expiries: unknown[] = [];
  phone.core.on("signInExpired", (message) => expiries.push(message));

  service.expireSignIn(phone.model.cloudAccount?.accountId ?? "");
  // Made after the expiry, this edit has to stay on the device and reach the cloud once the user
  // signs in again.
  await addTopic(phone, "设计");
  await eventually(() =>
    expect(phone.model).toMatchObject({ cloudAuthExpired: true, cloudSyncState: "error" }),
  );
  expect(expiries).not.toEqual([]);
  expect(entryOf(phone, id)?.syncStatus).toBe("error");

  await signIn(phone, service);
  await eventually(() => expect(topicsInCloud(service, id)).toEqual(["设计"]));
  expect(phone.model.cloudAuthExpired).toBe(false);
});
