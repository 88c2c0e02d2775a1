/*
 * Checks the size estimate of a topic against exact numbers, from bare titles through pictures,
 * notes and a width cap, and then the image count and the note snippet that feed it. The expected
 * sizes follow from the constants in nodeSize.ts, so a change there means working them out again.
 */
import type { DocumentNode } from "@velmora/format";
import { expect, it } from "vitest";
import { countNodeImages, estimateNodeSize, plainNoteSnippet } from "./nodeSize";

const assetDataUris = { one: "data:1", two: "data:2", document: "data:3" };
const beside = { position: "right", size: 80 } as const;

// Widths add 36 to the text and heights add 24 to the lines: ten full-width characters at 17 make
// 170 + 36 = 206, and 25.5 + 24 rounds up to 50. Insets count only when a picture is drawn, so the
// absent asset leaves 112 by 47.
it.each<[Partial<DocumentNode>, number, number, number]>([
  [{ title: "" }, 2, 112, 47],
  [{ title: "abc" }, 0, 176, 57],
  [{ title: "字".repeat(10) }, 1, 206, 50],
  [{ title: "😀".repeat(10) }, 1, 206, 50],
  [{ title: "a".repeat(40) }, 2, 280, 81],
  [{ title: "\na" }, 2, 112, 81],
  [{ assetIds: ["one"] }, 2, 160, 137],
  [{ assetIds: ["one", "two"], imageLayout: beside }, 2, 290, 114],
  [
    { assetIds: ["one", "two"], imageLayout: { ...beside, insets: { left: 5, top: 7 } } },
    2,
    295,
    121,
  ],
  [{ assetIds: ["absent"], imageLayout: { ...beside, insets: { left: 5 } } }, 2, 112, 47],
  [{ note: "```\ncode\n```" }, 0, 176, 57],
  [{ note: "hello world" }, 0, 176, 78],
  [{ note: "注".repeat(10) }, 2, 186, 68],
])("sizes %j at depth %i as %i by %i", (fields, depth, width, height) => {
  const node = { id: "n", title: "a", ...fields };
  expect(estimateNodeSize(node, depth, { assetDataUris })).toEqual({ width, height });
});

it("caps the width, but never below 112 and never upwards", () => {
  const node = { id: "n", title: "字".repeat(10) };
  const widths = [50, 140, 400].map(
    (maxWidthCap) => estimateNodeSize(node, 1, { maxWidthCap }).width,
  );
  expect(widths).toEqual([112, 140, 206]);
});

// The title may shrink to 128 here, so one picture of 160 at its side needs 128 + 164 + 10 = 302.
// A picture of 48 on top needs less than the cap, and 142 stands.
it.each<[DocumentNode["imageLayout"], string[], number]>([
  [{ position: "left", size: 160 }, ["one"], 302],
  [{ position: "right", size: 80, insets: { left: 10 } }, ["one", "two"], 316],
  [{ position: "bottom", size: 160 }, ["one"], 240],
  [{ position: "top", size: 48 }, ["one"], 142],
])("never caps a topic below its pictures and some text: %j", (imageLayout, assetIds, width) => {
  const node = { id: "n", title: "字".repeat(20), assetIds, imageLayout };
  expect(estimateNodeSize(node, 1, { assetDataUris, maxWidthCap: 142 }).width).toBe(width);
});

// The last title holds no formula, because a space precedes its second dollar sign.
it.each([
  ["能量与质量的关系 $E=mc^2$", 142],
  [String.raw`$a_0+\sum_{n=1}^{\infty}a_n\cos nx$`, 240],
  ["$5 已经不够买一杯咖啡了，至少要 $10", 142],
])("leaves a long formula room under the cap: %s", (title, width) => {
  expect(estimateNodeSize({ id: "n", title }, 1, { maxWidthCap: 142 }).width).toBe(width);
});

it("counts images by their known type, and by their data only when the type is unknown", () => {
  const assets = new Map([
    ["pending", { mimeType: "image/webp" }],
    ["document", { mimeType: "application/pdf" }],
  ]);
  const node = { id: "n", title: "", assetIds: ["pending", "document", "one", "absent"] };
  expect(countNodeImages(node, assets, assetDataUris)).toBe(2);
});

// In the last row 47 emoji and a space fill the 48 characters, so the final word is cut and the
// space trimmed.
it.each([
  [" \n ", ""],
  ["## 标题\n> 引用\n\n- **一**\n12) ~~二~~\n-三", "标题 引用 一 二 -三"],
  ["见![图](a.png)[文档](https://example.com)与`code`", "见 文档与code"],
  [`${"😀".repeat(47)} 尾`, "😀".repeat(47)],
])("reads the note %j as one plain line", (note, snippet) => {
  expect(plainNoteSnippet(note)).toBe(snippet);
});
