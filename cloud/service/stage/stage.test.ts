/*
 * Runs the stage client against a test service, covering drafts, publications, votes and the links
 * that lead to them. In the draft and publication tests each step reads what earlier calls left in
 * the service, so their order matters. The vote test looks at the logged request headers instead
 * of results, and the link tests need no service at all.
 */
import { bytesToBase64, sha256Hex, utf8Bytes } from "@velmora/format";
import { DEFAULT_CLOUD_API_BASE } from "@velmora/storage";
import { expect, test } from "vitest";
import { classifyInboundUrl } from "@/device/inbound/links";
import { serviceForTest } from "@/tests/support/cloudService";
import { ensureCloudDocumentCreated } from "../documents";
import {
  castStageVote,
  closeStageVote,
  fetchStagePublication,
  fetchStageSession,
  listStageVotes,
} from "./cast";
import { fetchCloudStageDraft, resolveStageDraftLogicalId, saveCloudStageDraft } from "./drafts";
import { buildStageAudienceUrl, buildStageRemoteUrl, stagePublicationAssetUrl } from "./links";
import {
  listStagePublications,
  publishStagePublication,
  republishStagePublication,
  revokeStagePublication,
  uploadStagePublicationAsset,
} from "./publications";

const authorToken = "a".repeat(48);

test("each sheet has its own draft, and a newer one in the cloud is never overwritten", async () => {
  const service = await serviceForTest();
  const account = service.signIn("lin@example.com");
  await ensureCloudDocumentCreated(account, "d", "计划");
  const first = { sheetId: "s1", isPrimarySheet: true };
  const second = { sheetId: "s2", isPrimarySheet: false };
  const draft = (sourceSheetId: string, year: number) =>
    JSON.stringify({ sourceSheetId, updatedAt: `${year}-01-01T00:00:00.000Z` });
  const save = (text: string, sheet = first) => saveCloudStageDraft(account, "d", text, sheet);
  const fetched = async (sheet: typeof first) =>
    (await fetchCloudStageDraft(account, "d", sheet))?.serialized;

  expect(await fetched(first)).toBeUndefined();
  await save(draft("s1", 2026));
  expect(await save(draft("s2", 2025), second)).toMatchObject({ synced: true });
  expect([await fetched(first), await fetched(second)]).toEqual([
    draft("s1", 2026),
    draft("s2", 2025),
  ]);
  // Its draft stays where it is when the sheets before it are deleted.
  expect(await fetched({ ...second, isPrimarySheet: true })).toBe(draft("s2", 2025));
  // A primary sheet without a draft gets none, although s1 was also saved as primary and its draft
  // is still there.
  expect(await fetched({ sheetId: "s3", isPrimarySheet: true })).toBeUndefined();

  // 2024 is older than the stored 2026, so the save resolves with the cloud's draft instead of
  // replacing it or throwing.
  expect(await save(draft("s1", 2024))).toMatchObject({
    synced: false,
    message: "云端已有更新版本的演说草稿，已保留本机修改。",
    remoteDraft: { serialized: draft("s1", 2026) },
  });
  // A 409 with this code has to surface as a reason of its own.
  service.traffic.on(/drafts/, { refuse: { status: 409, code: "PROTOCOL_INCOMPATIBLE" } });
  expect(await save(draft("s1", 2027))).toMatchObject({ reason: "protocol-incompatible" });
  await expect(save("{}")).rejects.toThrow("缺少更新时间");

  // A sheet id of 198 characters gives 200 in all, with "d" and one character more. With 199 it
  // would be 201, so the document's own id is used, as it is for an empty sheet id.
  const idFor = (length: number) =>
    resolveStageDraftLogicalId("d", { ...second, sheetId: "s".repeat(length) });
  expect([idFor(198).length, idFor(199), idFor(0)]).toEqual([200, "d", "d"]);
});

test("a publication is open to anyone, changed only by its author, and then gone", async () => {
  const service = await serviceForTest();
  const { base } = service;
  const account = service.signIn("lin@example.com");
  const image = utf8Bytes("image");
  // The id is the digest of the bytes, and its colon is percent-encoded in the asset's address.
  const assetId = `sha256:${sha256Hex(image)}`;
  const republish = (token: string) =>
    republishStagePublication(account, "d", "p 1", { id: "p 1", title: "新" }, token);

  await publishStagePublication(account, "d", { id: "p 1", title: "旧" }, authorToken);
  await uploadStagePublicationAsset(
    account,
    "p 1",
    assetId,
    "image/png",
    bytesToBase64(image),
    authorToken,
  );
  // The wrong token is as long as the right one, so the refusal rests on its value and not on its
  // length.
  await expect(republish("b".repeat(48))).rejects.toMatchObject({ kind: "permission" });
  await republish(authorToken);
  // A list of exactly one shows that the update replaced the publication and did not add a second.
  expect(await listStagePublications(account, authorToken, "d")).toMatchObject([{ title: "新" }]);
  expect(await fetchStagePublication(base, "p 1")).toEqual({ id: "p 1", title: "新" });
  // A bare fetch without headers shows that assets, too, are open to anyone.
  expect(await (await fetch(stagePublicationAssetUrl(base, "p 1", assetId))).text()).toBe("image");

  await revokeStagePublication(account, "p 1", authorToken);
  await revokeStagePublication(account, "unknown", authorToken);
  const ended = { kind: "permanent", message: "找不到这次演说，或投屏已被主讲结束。" };
  await expect(fetchStagePublication(base, "p 1")).rejects.toMatchObject({ ...ended, status: 410 });
  await expect(fetchStageSession(base, "p 1")).rejects.toMatchObject(ended);
  // The votes of an ended publication read as an empty list, not as a failure.
  expect(await listStageVotes(base, "p 1")).toEqual([]);
});

test("the presenter's calls carry its tokens, and the audience's none", async () => {
  const { base, traffic } = await serviceForTest();
  // Nothing was published as "p" here, so the outcome is ignored; what counts is the request that
  // was logged.
  await Promise.allSettled([closeStageVote(base, "p", "v", { authorToken, accountToken: "t" })]);
  await Promise.allSettled([castStageVote(base, "p", "v", 1, "voter")]);
  const shown = traffic.log.map(({ line, headers }) => [
    line,
    headers.authorization,
    headers["x-tessun-token"],
  ]);
  expect(shown).toEqual([
    ["POST /v0/stage/publications/p/votes/v/close", `Stage ${authorToken}`, "t"],
    ["POST /v0/stage/publications/p/votes/v", undefined, undefined],
  ]);
});

test("a remote's link keeps its token in the fragment, and falls back to the hosted service", () => {
  // "nonsense" cannot be normalized, so the default base takes its place. The `&` and `#` inside
  // the values must survive as data.
  const url = new URL(buildStageRemoteUrl("p&1", "t#1", "nonsense"));
  expect([url.origin, url.hash]).toEqual([new URL(DEFAULT_CLOUD_API_BASE).origin, "#token=t%231"]);
  expect(Object.fromEntries(url.searchParams)).toEqual({
    stage: "remote",
    publication: "p&1",
    api: DEFAULT_CLOUD_API_BASE,
  });
});

// Only the first base equals its own origin plus "/api", so only that link can leave out `api`.
test.each([
  ["https://notes.test/api", ""],
  ["https://notes.test", "&api=https%3A%2F%2Fnotes.test"],
  ["http://notes.test:81/a/v2", "&api=http%3A%2F%2Fnotes.test%3A81%2Fa%2Fv2"],
])("the audience's link leads to the service %s", (apiBase, named) => {
  const link = buildStageAudienceUrl("talk", apiBase);
  expect(link).toBe(`${new URL(apiBase).origin}/?stage=audience&publication=talk${named}`);
  // Reading the link back must give the same base, whether the link names it or only implies it.
  expect(classifyInboundUrl(link)).toMatchObject({ publicationId: "talk", apiBase });
});
