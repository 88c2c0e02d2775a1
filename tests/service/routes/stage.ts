/*
 * Serves presentations: drafts, which are kept on their source document, and publications, which
 * anyone can read by id until they are revoked. An author's request carries two credentials, an
 * account token and an author token, and both are checked for drafts as well as for publications.
 * After that the two part ways: a draft is governed by the account's role on the source document,
 * while a publication can be changed only with the same account and author token that created it.
 */
import { JsonObject, NonEmptyText } from "@velmora/format";
import type { CloudRole } from "@velmora/model";
import type { Context } from "hono";
import * as v from "valibot";
import type { StageAuthTokens } from "@/cloud/service/stage/credentials";
import { bodyOf, checked, credentialOf, found, Refusal, type Service } from "../http";
import type { CloudState, Publication } from "../state";
import { answerWithImage, imageIn } from "./assets";

const PUBLICATION = "/v0/stage/publications/:id";

export function credentialsIn(c: Context): StageAuthTokens {
  return {
    accountToken: c.req.header("x-tessun-token"),
    authorToken: credentialOf(c.req.header("authorization"), "Stage"),
  };
}

/**
 * The account is authenticated first, so a bad account token gives 401 before the author token is
 * looked at. An absent author token becomes empty text, fails the pattern and gives 403.
 */
function authorOf({ accountToken, authorToken = "" }: StageAuthTokens, state: CloudState) {
  const { account } = state.authenticate(accountToken);
  if (!/^[\w-]{32,128}$/.test(authorToken)) throw new Refusal(403, "FORBIDDEN", "演说凭据无效。");
  return { account, authorToken };
}

const sourceDocumentOf = (c: Context) => c.req.header("x-tessun-source-document");

/** The publication in the path, for anyone, while it is being cast. */
export function publicationIn(c: Context, state: CloudState): Publication {
  const publication = found(state.publications.get(c.req.param("id") ?? ""), "找不到这次演说。");
  if (publication.revoked) throw new Refusal(410, "GONE", "这次演说已经结束。");
  return publication;
}

/**
 * False means valid credentials that belong to someone else. Invalid credentials do not give
 * false: authorOf throws. The same account with another device's author token is not the author.
 */
function isAuthorOf(publication: Publication, tokens: StageAuthTokens, state: CloudState) {
  const { account, authorToken } = authorOf(tokens, state);
  return publication.accountId === account.id && publication.authorToken === authorToken;
}

export function requireAuthor(
  publication: Publication,
  tokens: StageAuthTokens,
  state: CloudState,
) {
  if (isAuthorOf(publication, tokens, state)) return publication;
  throw new Refusal(403, "FORBIDDEN", "只有主讲可以更改这次演说。");
}

export function stageRoutes({ app, state }: Service): void {
  // Each device has author tokens of its own, so a draft goes by the role on its document.
  function draftsIn(c: Context, least: CloudRole) {
    const { account } = authorOf(credentialsIn(c), state);
    const { id, drafts } = state.access(account, sourceDocumentOf(c) ?? "", least).document;
    const logicalId = c.req.param("logicalId") ?? "";
    // A draft must belong to the document whose role was just checked. For the document "doc-1",
    // the ids "doc-1" and "doc-1:a" pass, but "doc-12" does not, because of the colon.
    checked(v.literal(true), logicalId === id || logicalId.startsWith(`${id}:`));
    return { drafts, logicalId };
  }

  // Without a second argument the publication comes from publicationIn, which refuses an ended one
  // with 410. The delete route passes its own to avoid that.
  function ownPublication(c: Context, publication = publicationIn(c, state)): Publication {
    return requireAuthor(publication, credentialsIn(c), state);
  }

  const contentOf = (c: Context) => bodyOf(c, { id: NonEmptyText, title: v.string() });

  app.get("/v0/stage/drafts/:logicalId", (c) => {
    const { drafts, logicalId } = draftsIn(c, "viewer");
    return c.json({ draft: found(drafts.get(logicalId), "云端没有这份演说草稿。") });
  });

  app.put("/v0/stage/drafts/:logicalId", async (c) => {
    const { drafts, logicalId } = draftsIn(c, "editor");
    const { document, updatedAt } = await bodyOf(c, {
      document: JsonObject,
      updatedAt: v.string(),
    });
    const held = drafts.get(logicalId);
    // Only a strictly newer held draft wins, and it is sent back so that the client can compare. A
    // draft with the same time overwrites the held one.
    if (held && Date.parse(held.updatedAt) > Date.parse(updatedAt)) {
      return c.json({ code: "VERSION_CONFLICT", draft: held }, 409);
    }
    drafts.set(logicalId, { document, updatedAt });
    return c.json({ draft: drafts.get(logicalId) });
  });

  app.get("/v0/stage/publications", (c) => {
    // The result of authorOf is always truthy, so this yields the header's value. The call is
    // there for its checks: with no live publication the filter below would never run them, and
    // bad credentials would get an empty list.
    const source = authorOf(credentialsIn(c), state) && sourceDocumentOf(c);
    const publications = [...state.publications.values()]
      .filter(
        (publication) => !publication.revoked && isAuthorOf(publication, credentialsIn(c), state),
      )
      .filter(({ sourceDocumentId }) => !source || source === sourceDocumentId)
      .map(({ id, content, publishedAt }) => ({ id, title: content.title, publishedAt }));
    return c.json({ publications });
  });

  app.post("/v0/stage/publications", async (c) => {
    const { account, authorToken } = authorOf(credentialsIn(c), state);
    const content = await contentOf(c);
    // Revoking sets a flag and leaves the entry in the map, so the id of an ended publication is
    // still taken.
    if (state.publications.has(content.id)) {
      throw new Refusal(409, "DUPLICATE_ID", "这次演说已经发布过。");
    }
    state.publications.set(content.id, {
      id: content.id,
      accountId: account.id,
      authorToken,
      sourceDocumentId: checked(NonEmptyText, sourceDocumentOf(c)),
      publishedAt: state.stamp(),
      content,
      images: new Map(),
      revoked: false,
    });
    return c.json({ publication: content }, 201);
  });

  app.get(PUBLICATION, (c) => c.json({ publication: publicationIn(c, state).content }));

  app.put(PUBLICATION, async (c) => {
    const publication = ownPublication(c);
    // The id comes last so that it overrides the one in the body. Otherwise the content could name
    // another id than the key under which it is stored.
    publication.content = { ...(await contentOf(c)), id: publication.id };
    state.emit("publicationChanged", publication);
    return c.json({ publication: publication.content });
  });

  app.delete(PUBLICATION, (c) => {
    // Looked up directly, so that a publication which has already ended is still found and a
    // repeated delete by its author answers 204 instead of 410.
    const publication = found(state.publications.get(c.req.param("id")), "找不到这次演说。");
    state.revokePublication(ownPublication(c, publication));
    return c.body(null, 204);
  });

  app.get(`${PUBLICATION}/assets/:assetId`, (c) =>
    answerWithImage(c, publicationIn(c, state).images.get(c.req.param("assetId"))),
  );

  app.put(`${PUBLICATION}/assets/:assetId`, async (c) => {
    const assetId = c.req.param("assetId");
    // The author is checked before the image is read, since the call's target is evaluated before
    // its arguments.
    ownPublication(c).images.set(assetId, await imageIn(c, assetId));
    return c.body(null, 204);
  });
}
