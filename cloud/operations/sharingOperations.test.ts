import { expect, test } from "vitest";
import {
  addTopic,
  holdNext,
  runPass,
  syncedMap,
  topicsInCloud,
} from "@/tests/support/cloudDevices";
import { succeeds } from "@/tests/support/device";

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

test("member operations notice an expired sign-in; link and account operations only report it", async () => {
  const { service, phone } = await syncedMap();
  await runPass(phone);
  service.expireSignIn(phone.model.cloudAccount?.accountId ?? "");
  for (const operation of [phone.actions.refreshShareLinks(), phone.actions.listCloudSessions()]) {
    expect(await operation).toMatchObject({ ok: false });
  }
  expect(phone.model.cloudAuthExpired).toBe(false);
  expect(await phone.actions.listDocumentMembers()).toMatchObject({ ok: false });
  expect(phone.model.cloudAuthExpired).toBe(true);
});
