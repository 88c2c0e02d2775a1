/*
 * Checks how titles and notes are read, edited, stripped, summarized and ticked, through the
 * functions of the package's index. Most cases are tables of input and expected output. Inline
 * results are flattened by `sketch` into a readable string, while blocks are matched against
 * partial objects. A seeded random test covers titles that no table would think of, and a long
 * generated note checks that reading in parts leaves no trace in the result.
 */
import { describe, expect, test } from "vitest";
import { seededRandom } from "@/tests/support/random";
import {
  editableTitle,
  editedTitle,
  hasMarkdownOrMathSyntax,
  literalTitle,
  type MarkdownInline,
  parseMarkdownBlocks,
  parseMarkdownInline,
  stripInlineMarkdownText,
  stripMarkdownText,
  summarizeNoteForBadge,
  toggleMarkdownTaskAtLine,
} from "./index";

/**
 * Text is written bare and marks as `type(...)`, so an expected string shows what was taken for a
 * mark. Neighbouring text nodes run together, so how the text is divided among them does not
 * matter. A link's address is not shown.
 */
function sketch(nodes: MarkdownInline[]): string {
  return nodes
    .map((node) => {
      if (node.type === "text") return node.value;
      if (node.type === "break") return "⏎";
      if (node.type === "image") return `image(${node.src})`;
      if (node.type === "math" && node.display) return `display(${node.value})`;
      return `${node.type}(${"children" in node ? sketch(node.children) : node.value})`;
    })
    .join("");
}

const text = (value: string) => [{ type: "text", value }];

describe("titles", () => {
  test.each([
    ["**重点：**内容", "strong(重点：)内容"],
    ["先~~「旧」~~后*新*", "先del(「旧」)后em(新)"],
    ["_a_ 和 `a*b*`", "em(a) 和 code(a*b*)"],
    ["1. **背景**\n# 二\n\n- 三", "1. strong(背景)⏎# 二⏎⏎- 三"],
    ["面积$a_1*b_2*c$与$$x$$", "面积math(a_1*b_2*c)与display(x)"],
    ["$5 到 $10，或 $x$", "$5 到 $10，或 math(x)"],
    ["[**官网**](https://a.example)![图](b.png)", "link(strong(官网))image(b.png)"],
    ["[[转载]标题](https://a.example)", "link([转载]标题)"],
    ["2*3*4 是*积*，a**b**c", "2*3*4 是em(积)，astrong(b)c"],
    ["**路径** C:\\Users\\*.txt\\\n`\\*`", "strong(路径) C:\\Users\\*.txt\\⏎code(\\*)"],
    ["**价** \\$5\\*", "strong(价) $5*"],
    ["List<T> *x*<br>y", "List<T> em(x)⏎y"],
  ])("%j has marks", (title, expected) => {
    // The yes-or-no check and the reading must agree, so both are tested on the same title.
    expect(hasMarkdownOrMathSyntax(title)).toBe(true);
    expect(sketch(parseMarkdownInline(title))).toBe(expected);
  });

  test.each(["snake_case_name", "3~5 天或 7~9 天", "花了$5，又花了$10", "2 * 3 * 4", "C# [草稿]"])(
    "%j is plain text",
    (title) => {
      expect(hasMarkdownOrMathSyntax(title)).toBe(false);
      expect(sketch(parseMarkdownInline(title))).toBe(title);
    },
  );

  // These titles hold signs that could be marks, such as paired asterisks in products and paths.
  // `literalTitle` must return them unchanged, since escapes are needed only where the reading
  // would differ.
  test.each([
    "2*3*4=24",
    "a*b 与 c*d",
    "1. 路径 C:\\Users\\*.txt",
    "C:\\a\\*.c D:\\b\\*.h",
    "- a &amp; b",
    "C:\\*.txt 和 D:\\*.doc",
    "(a+b)*(c+d)*2*(e+f)",
    "$HOME/$USER",
  ])("%j keeps every character, and needs no escapes", (title) => {
    expect(sketch(parseMarkdownInline(title))).toBe(title);
    expect(literalTitle(title)).toBe(title);
  });

  test("any text can be made a title that shows it as it stands, also before a formula", () => {
    // The fixed seed gives the same titles on each run, so a failure can be repeated.
    const random = seededRandom(5);
    // Besides single characters there are whole openers such as "](" and "C:", which random single
    // characters would seldom form.
    const pieces = [
      ..."*_~`$\\[]()<>&!# \na1中.",
      "C:",
      "**",
      "__",
      "~~",
      "](",
      "<br>",
      "&lt;",
      "<http://a>",
    ];
    for (let round = 0; round < 1000; round += 1) {
      const length = random.int(1, 9);
      const written = Array.from({ length }, () => pieces[random.int(0, pieces.length - 1)]).join(
        "",
      );
      // Nothing may be lost, including leading spaces and blank lines. `sketch` shows a break as
      // "⏎", hence the replacement.
      expect(sketch(parseMarkdownInline(literalTitle(written)))).toBe(
        written.replaceAll("\n", "⏎"),
      );
      const line = written.replaceAll("\n", "").trim();
      // The outer `trim` serves the case where `line` is empty and the formula stands alone,
      // without a space before it.
      expect(sketch(parseMarkdownInline(literalTitle(line, ["x_1"])))).toBe(
        `${line} math(x_1)`.trim(),
      );
    }
  });

  // What was plain in the old title stays plain if it is kept, and newly typed marks count. So
  // backticks stay text in the sixth row, where the old title had them, but make code in the
  // fourth.
  test.each([
    ["__init__", "def __new__(cls)", "def __new__(cls)"],
    ["__init__", "__init__ 很**重要**", "__init__ 很strong(重要)"],
    ["__init__", "**__init__**", "strong(__init__)"],
    ["__init__", "`__init__`", "code(__init__)"],
    ["__init__", "$x$", "math(x)"],
    ["`a` 和 `b`", "`a` 或 `b`", "`a` 或 `b`"],
    ["普通", "*普通*", "em(普通)"],
  ])("the plain %j is edited without escapes, here into %j", (plain, typed, expected) => {
    const title = literalTitle(plain);
    expect(editableTitle(title)).toBe(plain);
    // Saving without a change must give back the stored title, escapes included.
    expect(editedTitle(title, plain)).toBe(title);
    expect(sketch(parseMarkdownInline(editedTitle(title, typed)))).toBe(expected);
  });

  test("stripping keeps the words", () => {
    expect(stripInlineMarkdownText("**重点：**[看](https://a.example) `x` $y$")).toBe(
      "重点：看 x y",
    );
  });
});

describe("notes", () => {
  test.each([
    ["## 题", { type: "heading", level: 2, children: text("题") }],
    ["---", { type: "hr" }],
    ["```js\n```", { type: "code", lang: "js", value: "" }],
    ["$$x^2$$", { type: "math", value: "x^2" }],
    ["$$a\n+b\n$$", { type: "math", value: "a\n+b" }],
    ["> 引", { type: "blockquote", blocks: [{ children: text("引") }] }],
    ["7. a\n\n   b", { start: 7, items: [{ checked: null, subLists: [{ children: text("b") }] }] }],
    ["a|b\n-|-:\n1", { alignments: ["", "right"], rows: [[text("1")]] }],
  ])("%j", (note, block) => {
    expect(hasMarkdownOrMathSyntax(note)).toBe(true);
    // The objects may omit fields, but the array must match in length, so the note has to give
    // exactly one block.
    expect(parseMarkdownBlocks(note)).toMatchObject([block]);
  });

  test("references are resolved, and a bare address ends where the sentence goes on", () => {
    expect(
      parseMarkdownBlocks("[甲][1]见https://b.example/x。\n\n[1]: https://a.example"),
    ).toMatchObject([
      {
        children: [
          { href: "https://a.example" },
          { value: "见" },
          { href: "https://b.example/x" },
          { value: "。" },
        ],
      },
    ]);
  });

  // An address line that nothing refers to is shown as typed. One that is used disappears, even
  // when its address stands on the next line.
  test.each([
    ["[TODO]: 周五前提交", "[TODO]: 周五前提交"],
    ["[张三]: 几点？\n[李四]: 三点", "[张三]: 几点？⏎[李四]: 三点"],
    ["正文[^1]\n\n[^1]: 参见第三章", "正文[^1]\n[^1]: 参见第三章"],
    ["[1]: https://a.example", "[1]: link(https://a.example)"],
    ["见[甲]:\n\n[甲]:\n  https://a.example", "见link(甲):"],
    ["![图][a]\n\n[a]: <data:image/png;base64,AA>", "image(data:image/png;base64,AA)"],
  ])("a line such as %j vanishes only where its address is used", (note, shown) => {
    const paragraphs = parseMarkdownBlocks(note).flatMap((block) =>
      block.type === "paragraph" ? sketch(block.children) : [],
    );
    expect(paragraphs.join("\n")).toBe(shown);
  });

  test("a long note reads as its parts do", () => {
    const part = (index: number) =>
      `第 ${index} 段 **重点**，见[官网][1]。\n\n- 甲\n- 乙\n\n  续\n\n> 引\n\n- 末\n\`\`\`\n码\n\n码\n\`\`\`\n\n$$a\n+b$$\n\n`;
    const definition = "[1]: https://a.example";
    const numbers = Array.from({ length: 100 }, (_, index) => index);
    // Counts the line ends before a part. The parts differ only in their number, so the first one
    // stands for them all.
    const lineOf = (index: number) => (part(0).split("\n").length - 1) * index;
    // Reads each part alone, after as many blank lines as the parts before it take up, so that
    // `lineIndex` agrees. The definition is added to each so that its link resolves.
    const expected = numbers.flatMap((index) =>
      parseMarkdownBlocks("\n".repeat(lineOf(index)) + part(index) + definition),
    );
    expect(parseMarkdownBlocks(numbers.map(part).join("") + definition)).toEqual(expected);

    // At 14 characters a time this makes a line of 14,000, far beyond the 2,000 at which a
    // paragraph may be cut. The pieces must come back as one paragraph with no mark torn apart.
    const sentences = "这是**一句**话。另一句，".repeat(1000);
    const [paragraph, ...others] = parseMarkdownBlocks(`${sentences}\n${sentences}`);
    expect(others).toEqual([]);
    expect(paragraph).toMatchObject({ type: "paragraph" });
    expect(stripMarkdownText(`${sentences}\n${sentences}`)).toBe(
      `${sentences}\n${sentences}`.replaceAll("**", ""),
    );
  });

  test.each([">".repeat(40), ">".repeat(5000), "- ".repeat(300)])(
    "extreme nesting stays shallow and keeps its text %#",
    (marks) => {
      const tree = JSON.stringify(parseMarkdownBlocks(`${marks}深处`));
      expect(tree).toContain("深处");
      // Counts the typed nodes. Forty quote marks give 13 nested quotes up to the depth limit,
      // then a paragraph and its text: 15.
      expect(tree.split('"type"').length).toBeLessThan(20);
    },
  );

  test("a summary is one short line without marks", () => {
    expect(summarizeNoteForBadge("# 计划\n\n- [ ] **设计**\n- 开发")).toBe("计划 设计 开发");
    // The cut counts whole characters: each emoji takes two UTF-16 units, and none may be halved.
    expect(summarizeNoteForBadge("😀".repeat(500))).toBe(`${"😀".repeat(60)}…`);
    expect(summarizeNoteForBadge("__init__\n*.tar.*", "plain")).toBe("__init__ *.tar.*");
    expect(summarizeNoteForBadge("---")).toBe("");
    expect(summarizeNoteForBadge("1\\. snake\\_case &lt; 2")).toBe("1. snake_case < 2");
    expect(summarizeNoteForBadge("\\\\nas\\共享 D:\\_备份")).toBe("\\\\nas\\共享 D:\\_备份");
  });
});

describe("ticking a task", () => {
  // Holds boxes that must be left alone beside real tasks: a second one on a line, one in a code
  // block and one at the end of an item.
  const lines = [
    "- [ ] 甲 [ ]",
    "  1. [X] 乙",
    "",
    "> - [ ] 丙",
    "```",
    "- [ ] 代码",
    "```",
    "- 丁 [ ]",
    "- [ ]",
  ];

  test.each([
    [0, "- [x] 甲 [ ]"],
    [1, "  1. [ ] 乙"],
    [3, "> - [x] 丙"],
    [8, "- [x]"],
  ])("changes line %i alone, whatever the line ends", (index, line) => {
    for (const end of ["\n", "\r\n", "\r"]) {
      // `with` copies the array, so `lines` stays intact for the next line end and the next case.
      expect(toggleMarkdownTaskAtLine(lines.join(end), index)).toBe(
        lines.with(index, line).join(end),
      );
    }
  });

  // A blank line, code, an item whose box comes last, and two indexes outside the note.
  test.each([2, 5, 7, 99, -1])("leaves the note alone when line %i is no task", (index) => {
    expect(toggleMarkdownTaskAtLine(lines.join("\n"), index)).toBe(lines.join("\n"));
  });
});
