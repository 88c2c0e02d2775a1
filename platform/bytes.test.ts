/*
 * Checks the Base64 conversions and the digest against Node's own results, around the slice
 * boundary, and then the refusal of malformed text.
 */
import { createHash, randomBytes } from "node:crypto";
import { expect, test } from "vitest";
import { base64ToBytesAsync, bytesToBase64Async, digestOfBase64 } from "./bytes";

// 49,152 bytes fill one slice exactly.
test.each([1, 2, 3, 49_151, 49_152, 49_153, 200_000])(
  "%i bytes go as Node's do",
  async (length) => {
    const bytes = randomBytes(length);
    const base64 = bytes.toString("base64");
    expect(await bytesToBase64Async(bytes)).toBe(base64);
    // Line breaks must not change the result, whether one at the end or one after every 76
    // characters.
    for (const text of [base64, `${base64}\n`, base64.replace(/.{76}/g, "$&\r\n")]) {
      expect(bytes.equals(await base64ToBytesAsync(text))).toBe(true);
    }
    expect(await digestOfBase64(base64)).toBe(createHash("sha256").update(bytes).digest("hex"));
  },
);

// A space does not make up for missing padding, and the URL-safe alphabet is refused.
test.each([
  ["", "无效的 Base64 字节序列。"],
  ["QUI", "无效的 Base64 字节序列。"],
  ["QUI ", "无效的 Base64 字节序列。"],
  ["QU-_", "无效的 Base64 字符。"],
])("%j is no base64", async (text, message) => {
  await expect(base64ToBytesAsync(text)).rejects.toThrow(message);
});
