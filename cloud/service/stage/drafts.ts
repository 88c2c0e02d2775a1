/*
 * Keeps the presentation draft of a sheet in the cloud. Each request gets the author token for the
 * document and goes to a place worked out from the document id and the sheet. Finding a draft
 * tries up to two places and checks whose draft it met, while saving writes to exactly the place
 * it is given. A caller should therefore find first and save with the place returned. A 409 on
 * saving becomes a result; other refusals throw.
 */
import { isRecord, JsonObject, NonEmptyText, parseJson, readAs } from "@velmora/format";
import type { CloudAccount } from "@velmora/model";
import { getOrCreateStageAuthorTokenAsync } from "@velmora/storage";
import * as v from "valibot";
import { expectAnswer, memberOf } from "../answers";
import { nonBlank } from "../errors";
import { accepted, fetchWithTimeout, jsonRequest, path } from "../transport";
import { authorHeaders } from "./credentials";

export interface DraftSheet {
  sheetId?: string;
  /** The document's first sheet, whose draft is kept under the document's own id. */
  isPrimarySheet: boolean;
}

/**
 * serialized is made again from the parsed document, so its spacing may differ from the text that
 * the service sent.
 */
const DraftSchema = v.pipe(
  v.object({ document: JsonObject, updatedAt: v.string() }),
  v.transform((draft) => ({ ...draft, serialized: JSON.stringify(draft.document) })),
);

export type CloudStageDraft = v.InferOutput<typeof DraftSchema>;

export type CloudStageDraftSaveResult =
  | { synced: true; updatedAt: string }
  | {
      synced: false;
      reason: "protocol-incompatible" | "conflict";
      message: string;
      remoteDraft?: CloudStageDraft;
    };

/**
 * Document "d1" with a further sheet "s2" gives "d1:s2". The first sheet, a blank sheet id, or a
 * combined id of more than 200 characters gives plain "d1".
 */
export function resolveStageDraftLogicalId(documentId: string, sheet: DraftSheet): string {
  const sheetId = nonBlank(sheet.sheetId);
  const combined = `${documentId}:${sheetId}`;
  return sheetId && !sheet.isPrimarySheet && combined.length <= 200 ? combined : documentId;
}

async function requestDraft(
  account: CloudAccount,
  documentId: string,
  sheet: DraftSheet,
  { upload, deadlineMs }: { upload?: object; deadlineMs?: number } = {},
) {
  const authorToken = await getOrCreateStageAuthorTokenAsync(documentId);
  // The answer is returned without a check of its status, because 404 and 409 have meanings that
  // the callers handle themselves.
  return fetchWithTimeout(
    account.apiBase + path`/v0/stage/drafts/${resolveStageDraftLogicalId(documentId, sheet)}`,
    jsonRequest(upload ? "PUT" : "GET", authorHeaders(account, authorToken, documentId), upload),
    deadlineMs,
  );
}

/**
 * The sheet's draft, or null, and the place at which it is or would be kept. The first sheet may have
 * been another one when a draft was saved, so both places count.
 */
export async function findCloudStageDraft(
  account: CloudAccount,
  documentId: string,
  sheet: DraftSheet,
  deadlineMs?: number,
): Promise<{ draft: CloudStageDraft | null; place: DraftSheet }> {
  const wanted = nonBlank(sheet.sheetId);
  // The second place is the same sheet with isPrimarySheet reversed. Without a sheet id both would
  // lead to the document's own id, so one request is enough.
  const places = [sheet, ...(wanted ? [{ ...sheet, isPrimarySheet: !sheet.isPrimarySheet }] : [])];
  let free: DraftSheet | undefined;
  for (const place of places) {
    const answer = await requestDraft(account, documentId, place, { deadlineMs });
    if (answer.status === 404) {
      // The first empty place is remembered, so that a new draft need not overwrite one that
      // belongs to another sheet.
      free ??= place;
      continue;
    }
    const body = parseJson(await (await accepted(answer)).text());
    const draft = expectAnswer(DraftSchema, memberOf(body, "draft"), "云端演说草稿响应格式无效。");
    const owner = nonBlank(draft.document.sourceSheetId);
    // If the draft names its sheet and the wanted id is known, the two are compared. Otherwise the
    // place decides: the first one tried is accepted, the other only if it is not the document's
    // own. For "s2", nothing at "d1:s2" and a draft of "s1" at "d1" give a null draft with the
    // place "d1:s2".
    const isTheSheets =
      owner && wanted ? owner === wanted : place === sheet || !place.isPrimarySheet;
    if (isTheSheets) return { draft, place };
  }
  return { draft: null, place: free ?? sheet };
}

/** Null when the cloud has no draft of this sheet. */
export async function fetchCloudStageDraft(
  ...request: Parameters<typeof findCloudStageDraft>
): Promise<CloudStageDraft | null> {
  return (await findCloudStageDraft(...request)).draft;
}

function describeConflict(body: unknown): CloudStageDraftSaveResult {
  if (memberOf(body, "code") === "PROTOCOL_INCOMPATIBLE") {
    const message = "云端演说草稿已使用新版协作格式，本次修改已安全保存在本机。";
    return { synced: false, reason: "protocol-incompatible", message };
  }
  const said = readAs(NonEmptyText, memberOf(body, "error"));
  // A remote draft that cannot be read is left out, and the conflict is still reported.
  return {
    synced: false,
    reason: "conflict",
    remoteDraft: readAs(DraftSchema, memberOf(body, "draft")),
    message: said ? `${said}（已保留本机修改）` : "云端已有更新版本的演说草稿，已保留本机修改。",
  };
}

/** The service decides what is a conflict. We neither retry nor merge. */
export async function saveCloudStageDraft(
  account: CloudAccount,
  documentId: string,
  serialized: string,
  sheet: DraftSheet,
): Promise<CloudStageDraftSaveResult> {
  const document = parseJson(serialized);
  if (document === undefined) throw new Error("演说草稿数据格式无效，无法同步到云端。");
  // This local time goes up beside the document and is also what a successful save returns; the
  // service's answer is not read for it.
  const updatedAt = isRecord(document) ? document.updatedAt : undefined;
  if (typeof updatedAt !== "string") throw new Error("演说草稿缺少更新时间，无法同步到云端。");

  const answer = await requestDraft(account, documentId, sheet, {
    upload: { document, updatedAt },
  });
  // Has to come before accepted, which treats a 409 as a failure. If the body cannot be read, an
  // empty text takes its place and the result is still a conflict.
  if (answer.status === 409)
    return describeConflict(parseJson(await answer.text().catch(() => "")));
  await accepted(answer);
  return { synced: true, updatedAt };
}
