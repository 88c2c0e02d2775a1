/*
 * Pins down how typed service addresses become the one form that is stored and compared, which
 * texts are refused with which message, and where public links lead.
 */
import { expect, test } from "vitest";
import {
  DEFAULT_CLOUD_API_BASE,
  LEGACY_HOSTED_API_BASES,
  normalizeApiBase,
  webAppOriginFromApiBase,
} from "./apiBase";

test.each([
  ["  ", DEFAULT_CLOUD_API_BASE],
  [" HTTPS://Notes.Test:8443/api// ", "https://Notes.Test:8443/api"],
  ["http://notes.test/", "http://notes.test"],
  ...LEGACY_HOSTED_API_BASES.map((base) => [`${base.toUpperCase()}/`, DEFAULT_CLOUD_API_BASE]),
])("%j is the base %s", (text, base) => {
  // The scheme is lower-cased, while the host keeps its capitals.
  expect(normalizeApiBase(text)).toBe(base);
});

test.each([
  ["notes.test/api", "有效服务地址"],
  ["ftp://notes.test", "有效服务地址"],
  ["https://notes.test@evil.test/api", "有效服务地址"],
  ["https://notes.test/a b", "有效服务地址"],
  ["https://notes.test/api?", "不能包含查询参数"],
  ["https://notes.test#top", "不能包含查询参数"],
])("%s is refused", (text, message) => {
  // toThrow looks for a part of the message, which tells the two refusals apart. A bare "?"
  // already counts as a query.
  expect(() => normalizeApiBase(text)).toThrow(message);
});

test("public links go to the base's origin, or to the hosted service's", () => {
  expect(webAppOriginFromApiBase("http://notes.test:81/a/api")).toBe("http://notes.test:81");
  expect(webAppOriginFromApiBase("nonsense")).toBe(DEFAULT_CLOUD_API_BASE.replace("/api", ""));
});
