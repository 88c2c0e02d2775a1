/*
 * Covers the document side of the cloud service: directory and trash listings, creation, deletion
 * and recovery, projections, backup text and the shelf. Most calls go through authedJson with the
 * caller's account. Creation and backup work on requestWithDeadline directly, one to repeat the
 * request through withOneRetry, the other to read plain text. Listings and projections are read
 * through schemas, while the shelf and the backup are handed on without one. No state is kept
 * between calls.
 */
import {
  type DocumentLineage,
  JsonObject,
  NonEmptyText,
  orAbsent,
  orNull,
  readEach,
} from "@velmora/format";
import { CLOUD_ROLES, type CloudAccount, type CloudListing, type CloudRole } from "@velmora/model";
import * as v from "valibot";
import { expectAnswer, memberOf, NOT_OFFERED, onStatus } from "./answers";
import {
  accepted,
  authedJson,
  bearer,
  jsonRequest,
  path,
  requestWithDeadline,
  withOneRetry,
} from "./transport";

const RowSchema = v.object({
  id: NonEmptyText,
  title: v.string(),
  updatedAt: v.string(),
  deletedAt: orNull(v.string()),
  ownerId: v.string(),
  role: orAbsent(v.picklist(CLOUD_ROLES)),
  contentStatus: orAbsent(v.picklist(["empty", "available"])),
});

/**
 * An entry that does not fit RowSchema shortens the list instead of failing it: of 10 entries, one
 * with a number for a title leaves 9 rows and sets complete to false. A document missing from an
 * incomplete listing is therefore not proven gone. An empty array counts as complete, and an
 * answer without an array throws.
 */
function parseCloudRows(answer: unknown): CloudListing {
  const documents = memberOf(answer, "documents");
  if (!Array.isArray(documents)) throw new Error("云端文档目录响应无效，请稍后重试。");
  const rows = readEach(RowSchema, documents);
  return { rows, complete: rows.length === documents.length };
}

export async function listCloudDirectory(account: CloudAccount): Promise<CloudListing> {
  return parseCloudRows(await authedJson(account, "GET", "/v0/documents"));
}

export async function listCloudTrash(account: CloudAccount): Promise<CloudListing> {
  return parseCloudRows(await authedJson(account, "GET", "/v0/trash"));
}

/**
 * A 409 is a result here, not a failure. Because it may answer the repeat of this very call,
 * "exists" does not prove that the document was there beforehand.
 */
export function ensureCloudDocumentCreated(
  account: CloudAccount,
  documentId: string,
  title: string,
): Promise<"created" | "exists"> {
  // Built once, outside the closure, so that both attempts send the same id and title.
  const request = jsonRequest("POST", bearer(account), { documentId, title });
  // Safe to repeat: if the first attempt arrived after all, the second is told "exists".
  return withOneRetry(() =>
    requestWithDeadline(`${account.apiBase}/v0/documents`, request, accepted),
  ).then(() => "created", onStatus([409], "exists"));
}

export async function trashCloudDoc(account: CloudAccount, documentId: string): Promise<void> {
  await authedJson(account, "DELETE", path`/v0/documents/${documentId}`);
}

export async function restoreCloudDoc(account: CloudAccount, documentId: string): Promise<void> {
  await authedJson(account, "POST", path`/v0/documents/${documentId}/restore`);
}

export async function purgeCloudDoc(account: CloudAccount, documentId: string): Promise<void> {
  const body = { confirmation: documentId, acknowledge: true };
  const answer = await authedJson(account, "POST", path`/v0/documents/${documentId}/purge`, body);
  // A success status alone is not enough. Unless the answer itself says ok: true, this throws and
  // asks the user to check the trash, since the deletion may or may not have happened.
  if (memberOf(answer, "ok") !== true) {
    throw new Error("永久删除未获得完整确认，请刷新回收站核对后重试。");
  }
}

/** The service's view of one document. */
export interface CloudProjection {
  /** The portable document, unchecked: the engine reads it. */
  document: Record<string, unknown> | null;
  /**
   * The service's sequence number as decimal text. It is "0" also when the number received was
   * unusable.
   */
  durableVersion: string;
  role: CloudRole | null;
  loroSnapshotBase64?: string;
  versionVectorBase64?: string;
  loroLineage?: DocumentLineage;
}

/**
 * A sequence that is not a non-negative safe integer, such as -1 or 1.5, reads as 0 instead of
 * costing the whole projection.
 */
const ProjectionSchema = v.pipe(
  JsonObject,
  v.object({
    document: orNull(JsonObject),
    durableSequence: v.fallback(v.pipe(v.number(), v.safeInteger(), v.minValue(0)), 0),
    role: orNull(v.picklist(CLOUD_ROLES)),
    loroSnapshotBase64: orAbsent(v.string()),
    versionVectorBase64: orAbsent(v.string()),
    loroLineage: orAbsent(v.object({ documentId: v.string(), bootstrapId: v.string() })),
  }),
);

export async function fetchCloudProjection(
  account: CloudAccount,
  documentId: string,
  { omitDocument = false } = {},
): Promise<CloudProjection> {
  // The endpoint already has a query, so the extra option must be joined with "&".
  const endpoint = path`/v0/documents/${documentId}/projection?encoding=loro-v1`;
  // Taking durableSequence out of the rest keeps the raw number from callers: 12 leaves here only
  // as durableVersion "12".
  const { durableSequence, ...projection } = expectAnswer(
    ProjectionSchema,
    await authedJson(account, "GET", omitDocument ? `${endpoint}&omitDocument=1` : endpoint),
    "云端文档投影响应无效。",
  );
  return { ...projection, durableVersion: String(durableSequence) };
}

export async function fetchCloudDocumentBackupText(account: CloudAccount, documentId: string) {
  return requestWithDeadline(
    account.apiBase + path`/v0/documents/${documentId}/backup?formatVersion=2`,
    { headers: bearer(account) },
    async (answer) => (await accepted(answer)).text(),
  );
}

/** An account that has no shelf yet answers null, which stands for an empty one. */
async function shelfOf(request: Promise<unknown>): Promise<unknown> {
  // Two kinds of nothing stay apart here. A null shelf becomes {}, while a status in NOT_OFFERED
  // or an answer without a shelf ends as null.
  const answer = await request.catch(onStatus(NOT_OFFERED, undefined));
  const shelf = memberOf(answer, "shelf");
  return shelf === null ? {} : (shelf ?? null);
}

/** The library shelf as the service keeps it, unchecked; null when it keeps none. */
export function fetchCloudShelf(account: CloudAccount): Promise<unknown> {
  return shelfOf(authedJson(account, "GET", "/v0/shelf", undefined, { noCache: true }));
}

/** Uploads the shelf, and gives the one that the service holds afterwards. */
export function syncCloudShelf(account: CloudAccount, shelf: unknown): Promise<unknown> {
  // The PUT carries the whole shelf rather than a change to it, which is why it is marked as a
  // write that may be repeated.
  const options = { retryIdempotentWrite: true };
  return shelfOf(authedJson(account, "PUT", "/v0/shelf", { shelf }, options));
}
