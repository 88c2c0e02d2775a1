/*
 * Holds `narrowJson` to two promises: short texts come out as printable ASCII, and the output
 * means the same as that of `JSON.stringify`.
 */
import { expect, test } from "vitest";
import { narrowJson } from "./narrowJson";

test("a record comes out as ASCII, and reads back as it was", () => {
  // The title mixes a full emoji with half a surrogate pair, a quote and a line separator; the
  // 20,000-character snapshot exceeds the limit for escaping.
  const record = { id: "甲", title: '标题 😀 \ud83d "\\\n\u2028é', snapshot: "AAAA".repeat(5000) };
  expect(narrowJson({ records: [record] })).toMatch(/^[ -~]+$/);
  expect(JSON.parse(narrowJson(record))).toEqual(record);
});

test.each([
  ["gaps", { a: undefined, b: [undefined, null, Number.NaN], c: {}, d: [], e: Array(2) }],
  ["names", JSON.parse('{ "__proto__": 1, "名\\"": true }')],
  ["long texts and lists", { text: '长"'.repeat(2000), list: Array(1000).fill({ 甲: "乙" }) }],
  [
    "base64 with blanks",
    ["AAA\n", "AA\t\r\n\f==", "AAA=\n\n\n\n"].map((end) => "A".repeat(2000) + end),
  ],
  ["deep data", [[[[[[[[[{ title: "深", gone: undefined }]]]]]]]]]],
])("it says what JSON.stringify says: %s", (_, value) => {
  // Escapes make the raw texts differ, so the output is parsed and written again before comparing.
  expect(JSON.stringify(JSON.parse(narrowJson(value)))).toBe(JSON.stringify(value));
});
