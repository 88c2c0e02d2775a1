/*
 * Lets the owner of a document make, list and revoke links to it, and lets whoever holds a link's
 * token read the document without signing in. Links live on the stored document itself, so the
 * projection route looks for the token through all documents. What it answers is a copy from which
 * the private notes have been removed.
 */
import { isRecord, type PortableDocument, STAGE_EXTENSION } from "@velmora/format";
import { found, type Service } from "../http";
import { DAY_MS, hasPassed, newId, newToken, type Share, timeIn } from "../state";
import { documentIn, titleOf } from "./documents";

const withoutToken = ({ id, expiresAt, revokedAt }: Share) => ({ id, expiresAt, revokedAt });
/**
 * A link stops working at the very millisecond of expiresAt, because hasPassed counts an equal
 * time as passed.
 */
const works = ({ revokedAt, expiresAt }: Share) => !revokedAt && !hasPassed(expiresAt);

function withoutPrivateNotes(document: PortableDocument): PortableDocument {
  const copy = structuredClone(document);
  for (const { extensions } of copy.sheets.flatMap(({ nodes }) => nodes)) {
    const privacy = extensions?.[STAGE_EXTENSION];
    if (isRecord(privacy)) delete privacy.privateNote;
  }
  return copy;
}

export function shareRoutes({ app, state }: Service): void {
  app.post("/v0/documents/:id/shares", (c) => {
    const { document } = documentIn(c, state, "owner");
    const token = newToken();
    const share = { id: newId("share"), token, expiresAt: timeIn(7 * DAY_MS), revokedAt: null };
    document.shares.unshift(share);
    return c.json({ token, share: withoutToken(share) }, 201);
  });

  app.get("/v0/documents/:id/shares", (c) =>
    c.json({ shares: documentIn(c, state, "owner").document.shares.map(withoutToken) }),
  );

  app.delete("/v0/documents/:id/shares/:shareId", (c) => {
    const { shares } = documentIn(c, state, "owner").document;
    const share = shares.find(({ id }) => id === c.req.param("shareId"));
    // The first revocation time is kept, so a repeated delete also answers 204 and changes
    // nothing.
    found(share, "找不到这个分享链接。").revokedAt ??= state.stamp();
    return c.body(null, 204);
  });

  app.get("/v0/shares/:token/projection", (c) => {
    const token = c.req.param("token");
    const shared = [...state.documents.values()].find(
      ({ deletedAt, shares }) =>
        !deletedAt && shares.some((share) => share.token === token && works(share)),
    );
    const document = found(shared, "分享链接不存在、已过期或已被撤销。");
    // A document that has no content yet has no history, and its projection is null rather than an
    // error.
    const { history } = document;
    return c.json({
      title: titleOf(document),
      document: history ? withoutPrivateNotes(history.portable()) : null,
    });
  });
}
