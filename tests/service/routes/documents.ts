/*
 * Serves the documents themselves: listing, creating, trashing, restoring, purging, and reading
 * the content as a projection or a backup. Routes that name a document reach it through
 * documentIn, which finds the caller by bearer token and asks state.access for the role needed;
 * the asset and member routes use it too. Trashing only sets deletedAt, so a document can be
 * restored until it is purged.
 */
import { bytesToBase64, NonEmptyText } from "@velmora/format";
import type { CloudRole } from "@velmora/model";
import type { Context } from "hono";
import * as v from "valibot";
import { bodyOf, found, Refusal, type Service, signedIn } from "../http";
import type { CloudState, StoredDocument } from "../state";

/**
 * The stored title serves until there is a history that gives one.
 */
export const titleOf = ({ history, title }: StoredDocument) => history?.title() ?? title;

/** The document in the path, on which the signed-in account has at least this role. */
export function documentIn(c: Context, state: CloudState, least: CloudRole, inTrash = false) {
  return state.access(signedIn(c, state).account, c.req.param("id") ?? "", least, { inTrash });
}

export function documentRoutes({ app, state }: Service): void {
  function listing(c: Context, wanted: (document: StoredDocument, role: CloudRole) => boolean) {
    const { account } = signedIn(c, state);
    const documents = [...state.documents.values()].flatMap((document) => {
      const { id, updatedAt, deletedAt, ownerId, history, members } = document;
      const role = members.get(account.id);
      // An empty array drops the document from the flatMap. This covers documents of which the
      // caller is not a member, before wanted is asked.
      if (!role || !wanted(document, role)) return [];
      const contentStatus = history ? "available" : "empty";
      return { id, title: titleOf(document), updatedAt, deletedAt, ownerId, role, contentStatus };
    });
    // Latest change first. The stamps are compared as text, so their format has to sort by time.
    return c.json({ documents: documents.sort((a, b) => b.updatedAt.localeCompare(a.updatedAt)) });
  }

  function setTrashed(c: Context, trashed: boolean) {
    // Passes inTrash because both routes must reach a trashed document, one to restore it and the
    // other to accept a repeated delete.
    const { document } = documentIn(c, state, "owner", true);
    // A repeated call changes nothing, so a second delete keeps the first deletedAt.
    if (trashed !== Boolean(document.deletedAt)) {
      state.changeAccess(document, () => {
        document.deletedAt = trashed ? state.stamp() : null;
      });
    }
    return c.json({ ok: true });
  }

  app.get("/v0/documents", (c) => listing(c, ({ deletedAt }) => !deletedAt));
  // Restoring and purging need the owner role, so the trash lists only what the caller owns.
  app.get("/v0/trash", (c) => listing(c, ({ deletedAt }, role) => !!deletedAt && role === "owner"));
  app.delete("/v0/documents/:id", (c) => setTrashed(c, true));
  app.post("/v0/documents/:id/restore", (c) => setTrashed(c, false));

  app.post("/v0/documents", async (c) => {
    const { account } = signedIn(c, state);
    const { documentId: id, title } = await bodyOf(c, {
      documentId: NonEmptyText,
      title: v.string(),
    });
    // The client picks the id, so it may be taken. A trashed document still holds its own until it
    // is purged.
    if (state.documents.has(id)) throw new Refusal(409, "DUPLICATE_ID", "云端已有这份文档。");
    const document: StoredDocument = {
      id,
      title,
      ownerId: account.id,
      updatedAt: state.stamp(),
      deletedAt: null,
      members: new Map([[account.id, "owner"]]),
      aclVersion: 1,
      batches: new Map(),
      images: new Map(),
      shares: [],
      drafts: new Map(),
    };
    state.changeAccess(document, () => state.documents.set(id, document));
    return c.json({ documentId: id }, 201);
  });

  app.post("/v0/documents/:id/purge", async (c) => {
    const { document } = documentIn(c, state, "owner", true);
    // Called for its refusal: the body has to repeat the document's id and acknowledge the loss,
    // or the answer is 400.
    await bodyOf(c, { confirmation: v.literal(document.id), acknowledge: v.literal(true) });
    if (!document.deletedAt) throw new Refusal(409, "NOT_TRASHED", "请先将文档移入回收站。");
    state.purge(document);
    return c.json({ ok: true });
  });

  app.get("/v0/documents/:id/projection", (c) => {
    const { document, role } = documentIn(c, state, "viewer");
    const { history } = document;
    // Without a history the sequence is 0 and the content fields are undefined, which JSON leaves
    // out. With omitDocument=1 the document is left out in the same way, while the snapshot and
    // the vector are still sent.
    return c.json({
      role,
      durableSequence: history?.version ?? 0,
      document: c.req.query("omitDocument") === "1" ? undefined : history?.portable(),
      loroSnapshotBase64: history?.snapshotBase64(),
      versionVectorBase64: history?.vectorBase64(),
      loroLineage: history?.lineage,
    });
  });

  app.get("/v0/documents/:id/backup", (c) => {
    const { document } = documentIn(c, state, "viewer");
    const history = found(document.history, "这份云端文档尚未上传内容快照。");
    // The images travel inside the JSON as base64, so the backup needs no further requests.
    const assets = [...document.images].map(([id, { mimeType, bytes }]) => ({
      id,
      mimeType,
      bytesBase64: bytesToBase64(bytes),
    }));
    const entry = {
      document: { id: document.id, title: titleOf(document), updatedAt: document.updatedAt },
      checkpoint: { snapshotBase64: history.snapshotBase64() },
      assets,
    };
    return c.json({ format: "tessun-cloud-backup", formatVersion: 2, documents: [entry] });
  });
}
