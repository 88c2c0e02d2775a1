/*
 * Pins down how typed addresses become links, and how clearing one style key leaves the others
 * alone.
 */
import { expect, test } from "vitest";
import { linkFrom, restyled } from "./topicEdits";

test.each([
  [" example.com/a ", " 主页 ", { href: "https://example.com/a", label: "主页" }],
  ["HTTP://example.com", "  ", { href: "HTTP://example.com" }],
  ["mailto:a@example.com", "", { href: "mailto:a@example.com" }],
  ["   ", "标题", undefined],
])("the link typed as %j", (address, title, link) => {
  // Strict equality tells a missing label from one that is present but undefined, so a blank title
  // must leave the key out.
  expect(linkFrom(address, title)).toStrictEqual(link);
});

test("the default colour removes the topic's own, and keeps the rest of its style", () => {
  const style = restyled({ shape: "pill", color: "#536D32" }, { color: undefined });
  expect(style).toStrictEqual({ shape: "pill" });
});
