/*
 * Checks that titles and notes written for other Markdown programs come back, and that plain
 * titles show the same text there. A table pins exact spellings, random titles try combinations of
 * signs, and two larger samples cover length and a whole note. The other program is `fromMarkdown`
 * without extensions.
 */
import type { Nodes } from "mdast";
import { fromMarkdown } from "mdast-util-from-markdown";
import { expect, test } from "vitest";
import { seededRandom } from "@/tests/support/random";
import {
  literalTitle,
  readPortableNote,
  readPortableTitle,
  stripInlineMarkdownText,
  writePortableNote,
  writePortableTitle,
} from "./index";

/** What a program without our dialect shows. It hides tags. */
function shownElsewhere(text: string): string {
  const textOf = (node: Nodes): string => {
    // An unescaped "<init>" vanishes here, so a missing escape makes the comparison fail.
    if (node.type === "html") return node.value === "<br>" ? "\n" : "";
    if ("children" in node) return node.children.map(textOf).join("");
    return "value" in node ? node.value : "";
  };
  return textOf(fromMarkdown(text));
}

test.each([
  ["执行<init>()方法", "执行\\<init>()方法"],
  ["List<Object>", "List\\<Object>"],
  ["**重点** List<T> 2*3*4", "**重点** List\\<T> 2\\*3\\*4"],
  ["1. 背景", "1\\. 背景"],
  ["[x] 买菜", "\\[x] 买菜"],
  ["[张三]: 好", "\\[张三]: 好"],
  ["甲\n- 乙", "甲<br>- 乙"],
  ["`a<b>` 与 $x<y$", "`a<b>` 与 $x<y$"],
  ["<init> 与 `<br>`", "\\<init> 与 `<br>`"],
])("the item %j is written %j, and comes back", (title, written) => {
  expect(writePortableTitle(title, "- ")).toBe(written);
  // Beside real marks the stars stay escaped on the way back: "2\*3\*4" is not unescaped by
  // reading, so the test does it.
  expect(readPortableTitle(written).replaceAll("\\*", "*")).toBe(title);
});

test("any plain title reads the same elsewhere, and comes back", () => {
  // The fixed seed repeats the same titles in each run, so a failure can be reproduced.
  const random = seededRandom(7);
  const pieces = [
    ..."*_~`$\\[]()<>&!#-+=|.1a中 ",
    "C:",
    "**",
    "](",
    "<br>",
    "&lt;",
    "<init>",
    "1. ",
    "[x] ",
    "\n",
  ];
  for (let round = 0; round < 2000; round += 1) {
    const length = random.int(1, 9);
    const parts = Array.from({ length }, () => pieces[random.int(0, pieces.length - 1)]);
    // Writing trims lines and drops empty ones, so "a \n\n b" must be "a\nb" beforehand to come
    // back equal.
    const text = parts
      .join("")
      .trim()
      .replace(/\s*\n\s*/g, "\n");
    for (const lead of ["# ", "- "] as const) {
      const written = writePortableTitle(literalTitle(text), lead);
      expect(stripInlineMarkdownText(readPortableTitle(written))).toBe(text);
      // The first elements always match; they are there to show the title when the second differs.
      expect([text, shownElsewhere(lead + written)]).toEqual([text, text]);
    }
  }
});

test("an absurdly long title is written at once, and comes back", () => {
  // That makes 20,000 + 3 + 20,000 characters.
  const title = `${"**a ".repeat(5000)}<b>${" c**".repeat(5000)}`;
  expect(readPortableTitle(writePortableTitle(title, "- "))).toBe(title);
});

test("a note keeps its tags and speakers elsewhere, and comes back", () => {
  const note =
    "<aside>\n[张三]: 好\n</aside>\n\n<small>[1]: 注</small>\n\n[张三]: 好\n[李四]: 见[官网][a]\n\n调用 <init> 与 `<b>`\n换行<br>见 <https://a.example>\n\n```\n<p>\n```\n\n> 引\n> [TODO]: 交\n\n[a]: https://a.example";
  const written = writePortableNote(note);
  // Only these get a backslash. Code, "<br>", the link in angle brackets, "[1]:" inside a line and
  // the real link address "[a]:" stay untouched.
  expect(written).toBe(note.replace(/<(?:init|\/?aside|\/?small)|\[(?:张三|李四|TODO)/g, "\\$&"));
  expect(readPortableNote(written)).toBe(note);
});
