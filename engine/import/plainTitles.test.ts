/*
 * Imports small documents through a real engine and checks that signs which Markdown would take
 * for marks survive as plain title text. The helpers build one and the same tree as XMind,
 * FreeMind, OPML or indented text, so a single expectation covers them all. Titles are compared
 * either as stored, with their escapes and marks, or as shown, after stripping; the round trips
 * compare the stored form.
 */
import type { EnginePayload } from "@velmora/format";
import { parseMarkdownInline, stripInlineMarkdownText } from "@velmora/markdown";
import { expect, test } from "vitest";
import { EngineClient, engineWith } from "@/tests/support/engineClient";
import { zipOf } from "@/tests/support/foreignFiles";
import { escapeXml } from "../files/xml";

const ROOT = "__init__";
/**
 * Each one holds signs that Markdown could read as emphasis, a formula, code, a strike, an entity
 * or a line break.
 */
const BRANCHES = ["*.tar.*", "**kwargs**", "$HOME/$USER", "`C:\\a\\*`", "~~a~~ &lt;", "换行 <br>"];
const TITLES = [ROOT, ...BRANCHES];

const tree = (tag: string, attribute: string) => {
  // Leaves the tag open, so that the root can end it with ">" and a branch with "/>".
  const open = (title: string) => `<${tag} ${attribute}="${escapeXml(title)}"`;
  return `${open(ROOT)}>${BRANCHES.map((title) => `${open(title)}/>`).join("")}</${tag}>`;
};

function xmind(rootTopic: object) {
  const bytes = zipOf({ "content.json": JSON.stringify([{ rootTopic }]) });
  return { bytesBase64: Buffer.from(bytes).toString("base64") };
}

const XMIND = xmind({ title: ROOT, children: { attached: BRANCHES.map((title) => ({ title })) } });

async function imported(source: EnginePayload<"importContent">) {
  const engine = new EngineClient();
  await engine.run("importContent", source);
  return engine;
}

const titlesOf = ({ document }: EngineClient) => document.nodes.map(({ title }) => title);
/**
 * Stripping undoes the escapes of a stored title as well as its marks, which is why literal titles
 * must come out exactly as written.
 */
const shownIn = (engine: EngineClient) => titlesOf(engine).map(stripInlineMarkdownText);

test.each([
  ["XMind", XMIND],
  ["FreeMind", { text: `<map>${tree("node", "TEXT")}</map>` }],
  ["OPML", { text: `<opml><body>${tree("outline", "text")}</body></opml>` }],
  ["a text file", { text: TITLES.join("\n\t"), fileName: "大纲.txt" }],
  ["a text file with dashes", { text: TITLES.join("\n\t- "), fileName: "大纲.txt" }],
])("titles from %s read as written: on the map, in the library, in a search", async (_, source) => {
  const engine = await imported(source);
  expect(shownIn(engine)).toEqual(TITLES);
  expect(engine.document.title).toBe(ROOT);
  const { summaries } = await engine.run("snapshot", {});
  expect(summaries).toMatchObject([{ rootTitle: ROOT, branches: BRANCHES }]);
  const { searchHits } = await engine.ask("searchContent", { query: "*.tar.*" });
  expect(searchHits).toMatchObject([{ nodeTitle: "*.tar.*", snippet: "*.tar.*" }]);
});

test.each(["markdown", "opml", "json"] as const)(
  "plain and marked titles both come back from %s",
  async (format) => {
    const engine = await imported(XMIND);
    const outlineText = "**加粗** [链接](https://a.example) $x^2$\n2*3*4\n路径 C:\\Users\\*.txt";
    await engine.run("pasteOutlineText", { parentId: engine.document.rootId, outlineText });
    const { exportPayload } = await engine.ask("exportContent", { format, scope: "document" });

    // Compares stored titles, so a mark that was lost or an escape that was doubled in the export
    // fails here even where the shown text would agree.
    expect(titlesOf(await imported({ text: exportPayload.text }))).toEqual(titlesOf(engine));
    expect(exportPayload.fileName).toContain(`${ROOT}.`);
    // Other outliners read only the text attribute, so it must hold the title without marks or
    // escapes.
    if (format === "opml")
      expect(exportPayload.text).toMatch(/text="__init__".*text="加粗 链接 x/s);
  },
);

// The kept marks strip to "旧的", which differs from the text "新的", so readOutline drops them and
// takes the text as plain.
test("a title that another outliner changed wins over the marks that we kept beside it", async () => {
  const text = '<opml><body><outline text="新的" _markdown="**旧的**"/></body></opml>';
  expect(titlesOf(await imported({ text }))).toEqual(["新的"]);
});

// Here "__init__" and "x**2+y**2" keep their signs while "**重点**" loses its own, both when the
// text is imported and when it lands below another topic.
test("pasted lines keep the marks that were meant, and code keeps its signs", async () => {
  const text = "根\n\t__init__\n\t*.tar.*\n\tx**2+y**2\n\t**重点**";
  const shown = ["根", "__init__", "*.tar.*", "x**2+y**2", "重点"];
  expect(shownIn(await imported({ text }))).toEqual(shown);
  expect(shownIn(await engineWith("上", text))).toEqual(["上", ...shown]);
});

test("a Markdown title names its document without its marks", async () => {
  const engine = await imported({ text: "# **加粗** [链接](https://a.example)" });
  expect(engine.document.title).toBe("加粗 链接");
});

// The dollar sign of "$5" must not pair with the one that opens the formula, and the blanks around
// the XMind formula must go.
test.each([
  ["XMind", xmind({ title: "$5 *a*", extensions: [{ content: { content: " x^2\n" } }] })],
  [
    "Freeplane",
    {
      text: '<map><node TEXT="$5 *a*"><hook EQUATION="x^2" NAME="plugins/latex/LatexNodeHook.properties"/></node></map>',
    },
  ],
])("a formula from %s follows its title", async (_, source) => {
  expect(titlesOf(await imported(source)).flatMap(parseMarkdownInline)).toMatchObject([
    { type: "text", value: "$5 *a* " },
    { type: "math", value: "x^2" },
  ]);
});

test("Freeplane's LaTeX text keeps its formulas", async () => {
  const text =
    '<map><node TEXT="\\latex 面积 $x^2$"><node TEXT="$y$" FORMAT="latexPatternFormat"/></node></map>';
  expect(titlesOf(await imported({ text }))).toEqual(["面积 $x^2$", "$y$"]);
});
