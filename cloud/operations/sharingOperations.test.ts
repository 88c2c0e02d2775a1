import type { Outcome } from "@velmora/model";
import { expect, test } from "vitest";
import {
  addTopic,
  holdNext,
  runPass,
  syncedMap,
  topicsInCloud,
} from "@/tests/support/cloudDevices";
import { type Device, succeeds } from "@/tests/support/device";
import { createGate } from "@/tests/support/gate";

const LISTING = /^GET .*\/shares$/;

test("a link shows the latest edits, and failed listings hide no link that still works", async () => {
  const { service, phone, id } = await syncedMap();
  const { actions } = phone;
  await addTopic(phone, "开发");
  const first = await succeeds(actions.createShareLink());
  expect(topicsInCloud(service, id)).toContain("开发");
  expect(phone.model).toMatchObject({ shareLinksDocumentId: id, shareLinks: [{ url: first.url }] });

  service.traffic.on(LISTING, { times: Infinity, refuse: { status: 500, error: "稍后再试。" } });
  const remark = { ok: true, message: "分享链接列表未能刷新：稍后再试。" };
  expect(await actions.refreshShareLinks()).toEqual({ ok: false, message: "稍后再试。" });
  expect(await actions.createShareLink()).toMatchObject(remark);
  const linkId = phone.model.shareLinks[1]?.id ?? "";
  service.traffic.on(/^DELETE/, { refuse: { status: 500 } });
  expect(await actions.revokeShareLink(linkId)).toMatchObject({ ok: false });
  expect(phone.model.shareLinks).toMatchObject([{ revokedAt: null }, { revokedAt: null }]);
  expect(await actions.revokeShareLink(linkId)).toEqual(remark);
  expect(phone.model.shareLinks).toMatchObject([
    { revokedAt: null },
    { revokedAt: expect.any(String) },
  ]);
});

test("a late answer about one map's links is not shown under another", async () => {
  const { service, phone, id } = await syncedMap();
  const otherId = await phone.createMap("别的");
  await runPass(phone);
  const listing = holdNext(service, LISTING);
  const creation = phone.actions.createShareLink(id);
  await listing.reached();
  await succeeds(phone.actions.refreshShareLinks());
  listing.release();
  await succeeds(creation);
  expect(phone.model).toMatchObject({ shareLinksDocumentId: otherId, shareLinks: [] });
});

test.each<[string, (phone: Device, id: string) => Outcome]>([
  ["links", ({ actions }) => actions.refreshShareLinks()],
  ["members", ({ actions }) => actions.listDocumentMembers()],
  ["devices", ({ actions }) => actions.listCloudSessions()],
  ["closure", ({ actions }) => actions.inspectAccountClosure()],
  ["trash", ({ actions }, id) => actions.restoreTrashDocument(id)],
  ["password", ({ actions }) => actions.changeCloudPassword("wrong password", "new password")],
])(
  "whoever hears from the %s that the sign-in has expired is offered a new one",
  async (_, use) => {
    const { service, phone, id } = await syncedMap();
    const trashed = await phone.createMap("别的");
    await runPass(phone);
    await succeeds(phone.actions.deleteDocument(trashed));
    await succeeds(phone.actions.openDocument(id));
    service.expireSignIn(phone.model.cloudAccount?.accountId ?? "");
    expect(await use(phone, trashed)).toMatchObject({ ok: false });
    expect(phone.model.cloudAuthExpired).toBe(true);
  },
);

test("a wrong password does not end the sign-in, even if the service words it like that", async () => {
  const { service, phone } = await syncedMap();
  const refuse = { status: 401, error: "密码不正确，请重新登录。" };
  service.traffic.on("POST /v0/me/password", { refuse });
  expect(await phone.actions.changeCloudPassword("wrong password", "new password")).toEqual({
    ok: false,
    message: refuse.error,
  });
  expect(phone.model.cloudAuthExpired).toBe(false);
});

test("a lost request says nothing of the connection to whoever has signed out since", async () => {
  const { service, phone } = await syncedMap();
  const lost = createGate();
  service.traffic.on(/members|acl/, { times: Infinity, delay: lost.opened, drop: "before" });
  const listing = phone.actions.listDocumentMembers();
  await succeeds(phone.actions.logoutCloud());
  lost.open();
  expect(await listing).toMatchObject({ ok: false });
  expect(phone.model.cloudOnline).toBe(true);
});
