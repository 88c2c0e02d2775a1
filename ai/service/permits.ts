/*
 * Asks the service for permission to apply a draft and checks that the answer covers this draft,
 * device, document and plan. An unfit, mismatched or expired permit ends in an error with the code
 * PERMIT_INVALID.
 */
import { NonEmptyText, orAbsent, readAs } from "@velmora/format";
import type { CloudAccount } from "@velmora/model";
import * as v from "valibot";
import { path } from "@/cloud/service/transport";
import { AiApiError } from "./errors";
import { aiRequest } from "./transport";

const DEFAULT_LIFE_MS = 60_000;

const text = orAbsent(v.string());
const PermitSchema = v.object({
  id: NonEmptyText,
  draftId: text,
  deviceId: text,
  targetDocumentId: text,
  planHash: text,
  expiresAt: text,
});

/**
 * Checked in this order, so the first field that differs decides the message.
 */
const MISMATCHES = [
  ["draftId", "采纳许可与当前草稿不匹配。"],
  ["deviceId", "采纳许可与当前设备不匹配。"],
  ["targetDocumentId", "采纳许可与目标文档不匹配。"],
  ["planHash", "采纳计划已变化，采纳许可已失效，请重试。"],
] as const;

const invalid = (message: string, status = 409) =>
  new AiApiError(message, status, "PERMIT_INVALID");

/** The service's leave to apply exactly this plan. The permit's id becomes the application's. */
export async function requestAiApplicationPermit(
  account: CloudAccount,
  draftId: string,
  request: { deviceId: string; targetDocumentId: string; planHash: string },
) {
  const endpoint = path`/drafts/${draftId}/application-permits`;
  const permit = readAs(PermitSchema, await aiRequest(account, "POST", endpoint, request));
  if (!permit) throw invalid("AI 采纳许可申请失败。", 500);

  const asked = { ...request, draftId };
  for (const [field, message] of MISMATCHES) {
    // A field that the permit leaves out takes the asked value and passes, so only a stated
    // difference is refused.
    if ((permit[field] ?? asked[field]) !== asked[field]) throw invalid(message);
  }
  const { id, expiresAt = new Date(Date.now() + DEFAULT_LIFE_MS).toISOString() } = permit;
  // The comparison is negated because an unreadable date gives NaN, and every comparison with NaN
  // is false. "soon" is thus refused like a past date.
  if (!(Date.parse(expiresAt) > Date.now())) throw invalid("采纳许可已过期，请重试。");
  return { ...asked, id, expiresAt };
}
