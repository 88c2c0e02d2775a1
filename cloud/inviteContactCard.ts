/*
 * Writes an account's identity as JSON to hand over, and reads such text back when it is pasted.
 * Both directions go through the same function, so they trim alike. Reading stops at the first
 * problem and returns its message instead of throwing.
 */
import { isRecord, parseJson } from "@velmora/format";
import type { CloudAccountInfo } from "@velmora/model";
import { trimApiBase } from "@velmora/storage";

const FORMAT = "velmora-invite-contact";

/** An account's public identity, which its user hands to whoever wants to invite them. */
export interface InviteContactCard extends CloudAccountInfo {
  format: typeof FORMAT;
  version: 1;
}

/**
 * Picks the fields by name, so a token or anything else on the object stays out of the card.
 * Values that are not text become empty and fail the later checks.
 */
function cardOf(contact: { [Field in keyof CloudAccountInfo]?: unknown }): InviteContactCard {
  const text = (value: unknown) => (typeof value === "string" ? value.trim() : "");
  return {
    format: FORMAT,
    version: 1,
    accountId: text(contact.accountId),
    email: text(contact.email),
    apiBase: trimApiBase(text(contact.apiBase)),
  };
}

export function serializeInviteContactCard(contact: CloudAccountInfo): string {
  return JSON.stringify(cardOf(contact), null, 2);
}

export function tryParseInviteContactCard(
  pasted: string,
  currentApiBase?: string,
): { ok: true; card: InviteContactCard } | { ok: false; message: string } {
  const refuse = (message: string) => ({ ok: false as const, message });
  if (!pasted.trim()) return refuse("请先粘贴对方的邀请卡片 JSON 内容。");

  const value = parseJson(pasted.trim());
  if (value === undefined) return refuse("邀请卡片格式无效，请确认粘贴了完整的 JSON 文本。");
  if (!isRecord(value)) return refuse("邀请卡片格式无效。");
  if (value.format !== FORMAT || value.version !== 1) {
    return refuse("不支持的邀请卡片格式或版本（需为 velmora-invite-contact v1）。");
  }

  const card = cardOf(value);
  if (!/^[A-Za-z0-9_-]{1,200}$/.test(card.accountId) || !card.email.includes("@")) {
    return refuse("邀请卡片缺少有效的账户 ID 或登录邮箱。");
  }
  // Compared only when both addresses are known. Final slashes do not matter, but upper and lower
  // case do.
  if (currentApiBase && card.apiBase && trimApiBase(currentApiBase) !== card.apiBase) {
    return refuse(`该邀请卡片来自另一云端环境（${card.apiBase}），与当前环境不一致。`);
  }
  return { ok: true, card };
}
