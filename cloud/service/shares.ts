/*
 * Creates, lists and revokes the share links of a document, and opens a document from a pasted
 * link. The first three act for an account through authedJson. Opening needs only the token, and
 * asks the base that the link names or else the given fallback.
 */
import { JsonObject, orNull, readEach } from "@velmora/format";
import type { CloudAccount, ShareLink } from "@velmora/model";
import * as v from "valibot";
import { expectAnswer, fetchJson, memberOf } from "./answers";
import { buildPublicShareUrl, parseShareInput } from "./shareAddress";
import { authedJson, path } from "./transport";

const ShareLinkSchema = v.object({
  id: v.string(),
  expiresAt: v.string(),
  revokedAt: orNull(v.string()),
});

/**
 * The token and the URL come only with this result. The listing reads through ShareLinkSchema,
 * which drops both, so a caller who needs the address later must keep it.
 */
export async function createDocumentShareLink(account: CloudAccount, documentId: string) {
  const { token, share } = expectAnswer(
    v.object({ token: v.string(), share: ShareLinkSchema }),
    await authedJson(account, "POST", path`/v0/documents/${documentId}/shares`, {}),
    "创建分享链接响应无效。",
  );
  return { ...share, token, url: buildPublicShareUrl(token, account.apiBase) } satisfies ShareLink;
}

export async function listDocumentShareLinks(
  account: CloudAccount,
  documentId: string,
): Promise<ShareLink[]> {
  const answer = await authedJson(account, "GET", path`/v0/documents/${documentId}/shares`);
  return readEach(ShareLinkSchema, memberOf(answer, "shares"));
}

export async function revokeDocumentShareLink(
  account: CloudAccount,
  documentId: string,
  shareId: string,
): Promise<void> {
  await authedJson(account, "DELETE", path`/v0/documents/${documentId}/shares/${shareId}`);
}

/** Sends no credentials: the link may name any host. */
export async function fetchSharedPublicDocument(pasted: string, fallbackBase: string) {
  // Throws when the text holds no usable token, and then no request is sent.
  const { token, apiBase } = parseShareInput(pasted, fallbackBase);
  return expectAnswer(
    v.object({ title: v.string(), document: JsonObject }),
    await fetchJson(apiBase + path`/v0/shares/${token}/projection`),
    "分享链接中的文档尚未发布内容或无法读取。",
  );
}
