/*
 * Checks the codecs against Node's own base64 and SHA-256, then checks which error each malformed
 * text raises.
 */
import { createHash } from "node:crypto";
import { expect, test } from "vitest";
import { base64ToBytes, bytesToBase64, estimateBase64ByteLength, sha256Hex } from "./codecs";

test.each([1, 2, 3, 4, 256, 200_000])("%i bytes encode and digest as Node's do", (length) => {
  // Values wrap modulo 256, and as 7 is odd, 256 bytes cover every byte value.
  const bytes = Uint8Array.from({ length }, (_, i) => 255 - i * 7);
  const base64 = Buffer.from(bytes).toString("base64");
  const wrapped = base64.replace(/.{76}/g, "$&\r\n");

  expect(bytesToBase64(bytes)).toBe(base64);
  expect(Buffer.from(base64ToBytes(wrapped)).equals(bytes)).toBe(true);
  expect(estimateBase64ByteLength(wrapped)).toBe(length);
  expect(sha256Hex(bytes)).toBe(createHash("sha256").update(bytes).digest("hex"));
});

// The first two fail on length; the rest have four characters, so they reach the character check.
test.each([
  ["", "无效的 Base64 字节序列。"],
  ["QUJDR", "无效的 Base64 字节序列。"],
  ["=UJD", "无效的 Base64 字符。"],
  ["QU-_", "无效的 Base64 字符。"],
  ["QU字D", "无效的 Base64 字符。"],
])("%j is no base64", (text, message) => {
  expect(() => base64ToBytes(text)).toThrow(message);
});
