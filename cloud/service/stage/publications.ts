/*
 * Manages an author's published stages over HTTP: lists, creates, replaces and withdraws them, and
 * uploads their assets. Each call builds its address from the account's `apiBase` and gets its
 * headers from `authorHeaders`, which takes both the account and the author token. Calls that
 * return data check the answer against a schema; revoking and uploading resolve to nothing once
 * the service accepts. Assets travel separately from the publication's JSON, to an address below
 * its id.
 */
import { JsonObject, NonEmptyText, orAbsent, type PublishedStage, readEach } from "@velmora/format";
import type { CloudAccount } from "@velmora/model";
import { base64ToBytesAsync } from "@velmora/platform/bytes";
import * as v from "valibot";
import { expectAnswer, fetchJson, memberOf, onStatus } from "../answers";
import {
  ASSET_TRANSFER_DEADLINE_MS,
  accepted,
  jsonRequest,
  path,
  requestWithDeadline,
} from "../transport";
import { authorHeaders } from "./credentials";

/**
 * `rest` is appended as it stands, so callers build it with `path`, which encodes the ids: "p 1"
 * becomes "/p%201".
 */
const publicationsUrl = (account: CloudAccount, rest = "") =>
  `${account.apiBase}/v0/stage/publications${rest}`;

export async function listStagePublications(
  account: CloudAccount,
  authorToken: string,
  sourceDocumentId?: string,
) {
  const headers = authorHeaders(account, authorToken, sourceDocumentId);
  return readEach(
    v.object({ id: v.string(), title: v.string(), publishedAt: v.string() }),
    memberOf(await fetchJson(publicationsUrl(account), { headers }), "publications"),
  );
}

/** An author token in the result replaces the document's for the rest of the cast. */
export async function publishStagePublication(
  account: CloudAccount,
  sourceDocumentId: string,
  publication: PublishedStage,
  authorToken: string,
) {
  const headers = authorHeaders(account, authorToken, sourceDocumentId);
  return expectAnswer(
    v.object({ publication: JsonObject, authorToken: orAbsent(NonEmptyText) }),
    await fetchJson(publicationsUrl(account), jsonRequest("POST", headers, publication)),
    "演说发布返回格式无效。",
  );
}

/**
 * Sends a PUT to the address of one id, where publishing sends a POST to the collection. Its
 * answer is not read for a new author token.
 */
export async function republishStagePublication(
  account: CloudAccount,
  sourceDocumentId: string,
  publicationId: string,
  publication: PublishedStage,
  authorToken: string,
) {
  const request = jsonRequest(
    "PUT",
    authorHeaders(account, authorToken, sourceDocumentId),
    publication,
  );
  return expectAnswer(
    v.object({ publication: JsonObject }),
    await fetchJson(publicationsUrl(account, path`/${publicationId}`), request),
    "更新演说内容返回格式无效。",
  );
}

export async function revokeStagePublication(
  account: CloudAccount,
  publicationId: string,
  authorToken: string,
): Promise<void> {
  // A 404 counts as done, so revoking an unknown publication resolves; other failures still reach
  // the caller.
  await requestWithDeadline(
    publicationsUrl(account, path`/${publicationId}`),
    { method: "DELETE", headers: authorHeaders(account, authorToken) },
    accepted,
  ).catch(onStatus([404], undefined));
}

export async function uploadStagePublicationAsset(
  account: CloudAccount,
  publicationId: string,
  assetId: string,
  mimeType: string,
  bytesBase64: string,
  authorToken: string,
): Promise<void> {
  const headers = { ...authorHeaders(account, authorToken), "content-type": mimeType };
  // The bytes are decoded before the request starts, so decoding takes nothing from the 60 s
  // allowed for the transfer.
  await requestWithDeadline(
    publicationsUrl(account, path`/${publicationId}/assets/${assetId}`),
    { method: "PUT", headers, body: await base64ToBytesAsync(bytesBase64) },
    accepted,
    ASSET_TRANSFER_DEADLINE_MS,
  );
}
