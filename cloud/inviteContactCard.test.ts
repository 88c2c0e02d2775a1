/*
 * Checks the exact text of a contact card, its reading back, and the message for each kind of
 * refusal.
 */
import { expect, test } from "vitest";
import { serializeInviteContactCard, tryParseInviteContactCard } from "./inviteContactCard";

const apiBase = "https://a.test/api";
const card = {
  format: "velmora-invite-contact",
  version: 1,
  accountId: "acct-1",
  email: "林@b.cn",
  apiBase,
};
/**
 * Changes one valid card, so a row fails for the field it names.
 */
const cardWith = (changes: object) => JSON.stringify({ ...card, ...changes });

test("a card holds the public identity alone, and reads back", () => {
  const account = {
    token: "secret",
    accountId: " acct-1",
    email: "林@b.cn ",
    apiBase: `${apiBase}/`,
  };
  const text = serializeInviteContactCard(account);
  // Comparing the whole text proves that the token is left out and that spaces and the final slash
  // are trimmed.
  expect(text).toBe(JSON.stringify(card, null, 2));
  expect(tryParseInviteContactCard(`\n${text}`, `${apiBase}//`)).toEqual({ ok: true, card });
  // An address that is not text counts as absent, which skips the comparison of environments.
  expect(tryParseInviteContactCard(cardWith({ apiBase: 7 }), apiBase).ok).toBe(true);
});

test.each([
  [" \n", "请先粘贴"],
  ['{"format":', "完整的 JSON"],
  ["null", "邀请卡片格式无效。"],
  [cardWith({ version: "1" }), "不支持"],
  [cardWith({ accountId: "a b" }), "缺少有效"],
  [cardWith({ email: "b.cn" }), "缺少有效"],
  [cardWith({ apiBase: "https://A.test/api/" }), "另一云端环境（https://A.test/api）"],
])("%j is refused", (text, message) => {
  expect(tryParseInviteContactCard(text, apiBase)).toEqual({
    ok: false,
    message: expect.stringContaining(message),
  });
});
