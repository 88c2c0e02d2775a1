/*
 * Checks that links from buildPublicShareUrl survive parseShareInput amid the kinds of text people
 * paste, and that unusable input is refused with the right message.
 */
import { expect, test } from "vitest";
import { buildPublicShareUrl, parseShareInput } from "./shareAddress";

/**
 * Exactly 16 characters, the least that SHARE_TOKEN accepts, so cutting one off makes it invalid.
 */
const token = "abcdefgh_ABCD-01";
const [own, far] = ["https://own.test/api", "https://far.test/x/api"];

test("a public link leads to the base's origin, and names the base in its fragment", () => {
  expect(buildPublicShareUrl(token, `${far}/`)).toBe(
    `https://far.test/#share=${token}&server=https%3A%2F%2Ffar.test%2Fx%2Fapi`,
  );
});

// In the third row the fragment wins over the query twice: its token replaces the z's, and its
// empty server hides the other base, which leaves the fallback.
test.each([
  [` ${token}\n`, own],
  [buildPublicShareUrl(token, far), far],
  [`https://x.test/p?share=${"z".repeat(16)}&server=${far}#share=${token}&server=`, own],
  [`TESSUN://open?%zz=1&token=${token}&server=${far}`, far],
  [`秋游计划\n${buildPublicShareUrl(token, far)}`, far],
  // A field of one line drops the break.
  [`Trip${buildPublicShareUrl(token, far)}。打开看看`, far],
  [`资料：https://wiki.test/a，脑图（${buildPublicShareUrl(token, far)}）`, far],
  [`[Trip](${buildPublicShareUrl(token, far)}). See you!`, far],
  [`https://脑图.test/#share=${token}看`, own],
])("%j is a share", (pasted, apiBase) => {
  expect(parseShareInput(pasted, own)).toEqual({ token, apiBase });
});

// The name "token" counts only in the application's own scheme, and an empty share in the fragment
// hides a good one in the query.
test.each([
  [token.slice(1), "请输入完整的分享链接"],
  [`https://x.test/?token=${token}`, "未在链接中识别"],
  [`https://x.test/?share=${token}#share=`, "未在链接中识别"],
  [`https://x.test/#share=${token}&server=${far}%3Fa`, "不能包含查询参数"],
  [`计划 https://x.test@evil.test/#share=${token}`, "请输入完整的分享链接"],
  [`计划 ftp://x.test/#share=${token}`, "请输入完整的分享链接"],
])("%s is refused", (pasted, message) => {
  expect(() => parseShareInput(pasted, own)).toThrow(message);
});
