/*
 * Exercises documents, shelf, share links and members together against a test service, since
 * access to a document shows up in several of them. `setUp` leaves a document that exists but has
 * no content, and a test calls `upload` when it needs some. The tests then follow that document
 * through its states and compare what the listings, the projection and a guest's account see after
 * each step. Rules given to `traffic.on` imitate lost, refused or malformed answers.
 */
import { EMPTY_JOR_LIBRARY_SHELF } from "@velmora/model";
import { expect, test } from "vitest";
import { serviceForTest } from "@/tests/support/cloudService";
import { engineWith } from "@/tests/support/engineClient";
import { pushCloudUpdateViaWebSocket } from "../live/oneShotPush";
import {
  ensureCloudDocumentCreated,
  fetchCloudDocumentBackupText,
  fetchCloudProjection,
  fetchCloudShelf,
  listCloudDirectory,
  listCloudTrash,
  purgeCloudDoc,
  restoreCloudDoc,
  syncCloudShelf,
  trashCloudDoc,
} from "./documents";
import {
  addDocumentCollaborator,
  listDocumentCollaborators,
  previewCollaboratorInvite,
  removeDocumentCollaborator,
  updateDocumentCollaboratorRole,
} from "./members";
import {
  createDocumentShareLink,
  fetchSharedPublicDocument,
  listDocumentShareLinks,
  revokeDocumentShareLink,
} from "./shares";

/** A service on which `owner` has created the document `id`, and `upload` gives it content. */
async function setUp() {
  const service = await serviceForTest();
  const owner = service.signIn("lin@example.com");
  // The document id is taken from the bundle, so the document created on the service and the
  // content uploaded later belong together.
  const bundle = await (await engineWith("计划", "设计\n开发")).bundle();
  const id = bundle.documentId;
  await ensureCloudDocumentCreated(owner, id, "计划");
  // The upload is a function because some tests first look at the empty document. Its "0" equals
  // the `durableVersion` that the projection reports before there is content.
  const upload = () => pushCloudUpdateViaWebSocket(owner, bundle, "0");
  return { ...service, owner, id, bundle, upload };
}

test("a document is filled, trashed, restored and purged", async () => {
  const { owner, id, bundle, upload, traffic } = await setUp();
  // Reads both listings afresh on each call, the directory first and the trash second.
  const lists = async () => [
    (await listCloudDirectory(owner)).rows,
    (await listCloudTrash(owner)).rows,
  ];
  // An empty array in `toMatchObject` matches only an empty array, so this also checks that the
  // trash holds nothing.
  expect(await lists()).toMatchObject([[{ id, role: "owner", contentStatus: "empty" }], []]);
  expect(await fetchCloudProjection(owner, id)).toEqual({
    document: null,
    durableVersion: "0",
    role: "owner",
  });

  await upload();
  // With `omitDocument` the document is null although content exists. The version "1" is what sets
  // this apart from the empty document above.
  expect(await fetchCloudProjection(owner, id, { omitDocument: true })).toMatchObject({
    document: null,
    durableVersion: "1",
    versionVectorBase64: bundle.versionVectorBase64,
    loroLineage: bundle.lineage,
  });
  expect(JSON.parse(await fetchCloudDocumentBackupText(owner, id))).toMatchObject({
    documents: [{ document: { id }, checkpoint: { snapshotBase64: expect.any(String) } }],
  });

  await trashCloudDoc(owner, id);
  expect(await lists()).toMatchObject([[], [{ id, deletedAt: expect.any(String) }]]);
  await restoreCloudDoc(owner, id);
  expect(await lists()).toMatchObject([[{ title: "计划", contentStatus: "available" }], []]);

  await trashCloudDoc(owner, id);
  // Only the answer is spoiled. The purge itself took place, as the two empty lists below show, so
  // the error means "not confirmed" and not "nothing was deleted".
  traffic.on(/purge/, { garble: () => "" });
  await expect(purgeCloudDoc(owner, id)).rejects.toThrow("永久删除未获得完整确认");
  expect(await lists()).toEqual([[], []]);
});

test("creating a document survives a lost answer", async () => {
  const { owner, traffic } = await setUp();
  // With "after" the service creates the document but its answer is lost, so the client finds it
  // there and reports "exists". The 503 further down comes before anything is created, hence
  // "created".
  traffic.on("POST /v0/documents", { drop: "after" });
  expect(await ensureCloudDocumentCreated(owner, "a/b?c", "")).toBe("exists");
  traffic.on("POST /v0/documents", { refuse: { status: 503 } });
  expect(await ensureCloudDocumentCreated(owner, "e", "")).toBe("created");
  // The id contains characters with a meaning in URLs. Reading it back by the same id shows that
  // they did not alter the path.
  expect((await fetchCloudProjection(owner, "a/b?c")).role).toBe("owner");
});

test("a listing says when it has skipped a row, and odd fields count as absent", async () => {
  const { owner, id, traffic } = await setUp();
  // The smallest row that the listing accepts. The role "admin" is dropped without losing the row,
  // and a missing `deletedAt` comes back as null.
  const row = { id: "d", title: "", updatedAt: "t", ownerId: "o" };
  const listedAs = (answer: object) => {
    traffic.on("GET /v0/documents", { garble: () => answer });
    return listCloudDirectory(owner);
  };
  const rows = [{ ...row, deletedAt: null }];
  expect(await listedAs({ documents: [{ ...row, role: "admin" }] })).toEqual({
    rows,
    complete: true,
  });
  // The row with a null title is left out, and `complete: false` tells the caller that the list
  // has a gap.
  expect(await listedAs({ documents: [row, { ...row, title: null }] })).toEqual({
    rows,
    complete: false,
  });
  // An answer without any list is an error. Reading it as an empty directory would look as if the
  // account had no documents.
  await expect(listedAs({})).rejects.toThrow("云端文档目录响应无效");

  // Odd members fall back one by one: 1.5 is no whole number and gives version "0", an array is no
  // document and gives null. An answer that is itself an array is refused below.
  traffic.on(/projection/, { garble: () => ({ durableSequence: 1.5, document: [] }) });
  expect(await fetchCloudProjection(owner, id)).toEqual({
    document: null,
    durableVersion: "0",
    role: null,
  });
  traffic.on(/projection/, { garble: () => [] });
  await expect(fetchCloudProjection(owner, id)).rejects.toThrow("云端文档投影响应无效。");
});

test("the shelf is sent again after a hiccup, and is optional", async () => {
  const { owner, traffic } = await setUp();
  traffic.on("PUT /v0/shelf", { refuse: { status: 502 } });
  await syncCloudShelf(owner, EMPTY_JOR_LIBRARY_SHELF);
  expect(await fetchCloudShelf(owner)).toEqual(EMPTY_JOR_LIBRARY_SHELF);

  // A 501 means that the service has no shelf, which is reported as null. A 503 is a failure and
  // must reject.
  traffic.on("GET /v0/shelf", { refuse: { status: 501, code: "NOT_IMPLEMENTED" } });
  expect(await fetchCloudShelf(owner)).toBeNull();
  // Two refusals are set up so that a repeated request meets the same 503 and the failure reaches
  // the caller.
  traffic.on("GET /v0/shelf", { refuse: { status: 503 }, times: 2 });
  await expect(fetchCloudShelf(owner)).rejects.toMatchObject({ kind: "transient" });
});

test("a share link opens without an account until it is revoked", async () => {
  const { owner, id, bundle, upload, traffic } = await setUp();
  const link = await createDocumentShareLink(owner, id);
  // The second argument names a host that plays no part in the test, so the opening succeeds only
  // if the address inside the link is used.
  const open = () => fetchSharedPublicDocument(link.url, "https://elsewhere.test");
  // A link may be created before there is content; until the upload, opening it fails with a
  // message of its own.
  await expect(open()).rejects.toThrow("尚未发布内容");

  await upload();
  expect(await open()).toEqual({ title: "计划", document: bundle.portable });
  expect(JSON.stringify(traffic.sent(/\/v0\/shares\//))).not.toContain(owner.token);

  await revokeDocumentShareLink(owner, id, link.id);
  await expect(open()).rejects.toMatchObject({ status: 404 });
  // Revoking does not remove the link from the owner's list; it stays there with a `revokedAt`.
  expect(await listDocumentShareLinks(owner, id)).toEqual([
    { id: link.id, expiresAt: link.expiresAt, revokedAt: expect.any(String) },
  ]);
});

test("an owner invites, demotes and removes a member, and alone sees address hints", async () => {
  const { owner, id, signIn, traffic } = await setUp();
  const guest = signIn("zhou@example.com");
  const { accountId, email } = guest;
  // The id belongs to the guest but the email to the owner, so the preview must refuse the pair.
  await expect(previewCollaboratorInvite(owner, id, accountId, owner.email)).rejects.toThrow(
    "不匹配",
  );
  expect(await previewCollaboratorInvite(owner, id, ` ${accountId}`, `${email} `)).toEqual({
    accountId,
    email,
  });
  await addDocumentCollaborator(owner, id, { accountId, role: "editor", expectedEmail: email });

  // Index 1 is the guest, because the owner comes first in the list.
  const guestAsSeenBy = async (account: typeof guest) =>
    (await listDocumentCollaborators(account, id)).members[1];
  const member = { accountId, role: "editor", isSelf: false };
  expect(await guestAsSeenBy(guest)).toEqual({ ...member, isSelf: true });
  // A guest's listing must not even ask for identities, so the log is checked before the owner's
  // listing makes such a request.
  expect(traffic.sent(/identities/)).toEqual([]);
  expect(await guestAsSeenBy(owner)).toEqual({ ...member, emailHint: "z***@example.com" });
  traffic.on(/identities/, { refuse: { status: 500 } });
  // Hints are an extra: when their request fails, the member is still listed, merely without
  // `emailHint`.
  expect(await guestAsSeenBy(owner)).toEqual(member);

  // As a viewer the guest can still read the projection but not trash the document. After the
  // removal below, even reading is refused.
  await updateDocumentCollaboratorRole(owner, id, accountId, "viewer");
  expect((await fetchCloudProjection(guest, id)).role).toBe("viewer");
  await expect(trashCloudDoc(guest, id)).rejects.toMatchObject({ kind: "permission" });
  expect((await removeDocumentCollaborator(owner, id, accountId)).members).toHaveLength(1);
  await expect(fetchCloudProjection(guest, id)).rejects.toMatchObject({ kind: "permission" });
});
