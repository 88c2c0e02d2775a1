/*
 * Tests exporting by what a second engine makes of the file. A map is built or imported in one
 * engine, exported in some format and scope, and usually imported into a fresh engine, whose
 * content is then compared with the first. Formats that cannot hold everything are checked for the
 * omissions they report and for private notes that must stay out.
 */
import type { ExportContentPayload, ExportPayload } from "@velmora/format";
import { expect, test } from "vitest";
import { EngineClient, engineWith } from "@/tests/support/engineClient";
import { XMIND_JSON } from "@/tests/support/foreignFiles";

type Request = Omit<ExportContentPayload, "scope"> & Partial<ExportContentPayload>;

/**
 * The whole document is the default scope; a scope in the request is spread later and so overrides
 * it.
 */
async function exported(engine: EngineClient, request: Request) {
  return (await engine.ask("exportContent", { scope: "document", ...request })).exportPayload;
}

/**
 * A new engine for each file, so whatever it holds can only have come from that file.
 */
async function reimported({ text, bytesBase64, fileName }: ExportPayload) {
  const engine = new EngineClient();
  return { engine, ...(await engine.ask("importContent", { text, bytesBase64, fileName })) };
}

/** Two sheets with an image, a relation, groups, and a private note on "设计". */
async function richMap() {
  const engine = new EngineClient();
  const bytesBase64 = Buffer.from(XMIND_JSON).toString("base64");
  const { importedAssets } = await engine.ask("importContent", { bytesBase64 });
  await engine.run("setNodeStagePrivacy", {
    nodeId: engine.idOf("设计"),
    visibility: "public",
    privateNote: "别提预算",
  });
  // Exports get their image bytes from this map, keyed by asset id. It is built anew for each map,
  // so a test may alter it.
  const assetsMap = Object.fromEntries(
    importedAssets.map(({ id, bytesBase64 }) => [id, { bytesBase64, mimeType: "image/png" }]),
  );
  return { engine, importedAssets, assetsMap };
}

/**
 * The id is blanked because an import gives a new one; the rest of the portable content has to
 * match exactly.
 */
const contentOf = async (engine: EngineClient) => ({
  ...(await engine.bundle()).portable,
  documentId: "",
});

test("the package and JSON come back as the same document under a new id", async () => {
  const { engine, importedAssets, assetsMap } = await richMap();
  const lossless = await exported(engine, { format: "tessun", assetsMap });
  expect(lossless).toMatchObject({ fileName: "发布.tessun" });
  // No omissions at all, as the images were handed over. The next test leaves them out and expects
  // one.
  expect(lossless.omissions).toBeUndefined();

  const unpacked = await reimported(lossless);
  expect(unpacked.importedAssets).toEqual(importedAssets);
  const parsed = await reimported(await exported(engine, { format: "json" }));
  for (const copy of [unpacked.engine, parsed.engine]) {
    expect(await contentOf(copy)).toEqual(await contentOf(engine));
    expect(copy.document.id).not.toBe(engine.document.id);
  }
});

test("a package says so when an image is missing, or is not the one it claims to be", async () => {
  const { engine, assetsMap } = await richMap();
  expect((await exported(engine, { format: "tessun" })).omissions).toHaveLength(1);

  // Still valid base64, but no longer the image that the document describes, so the import must
  // drop it and warn.
  for (const asset of Object.values(assetsMap)) asset.bytesBase64 = "AAAA";
  const copy = await reimported(await exported(engine, { format: "tessun", assetsMap }));
  expect(copy.importedAssets).toEqual([]);
  expect(copy.importReport.warnings).toHaveLength(1);
});

test.each<Request>([
  { format: "markdown", markdownMode: "headings" },
  { format: "markdown", markdownMode: "list" },
  { format: "opml" },
])("%j comes back with its sheets, structure, notes and links", async (request) => {
  // Nine levels, 第0层 to 第8层, go deeper than the six that Markdown headings have, so the headings
  // mode has to carry the rest in another way.
  const chain = Array.from({ length: 9 }, (_, depth) => `${"  ".repeat(depth)}第${depth}层`);
  const engine = await engineWith("a/b: <计划> & 🌊", [...chain, "甲", "乙", "丙"].join("\n"));
  // Each line would mean something in Markdown if it were not escaped: a heading, a list item, an
  // indented line, a quote and a code fence that is never closed.
  const note = '# 不是主题\n\n- 也不是\n    缩进\n> "引文"\n```';
  const links = [{ href: "https://example.com/a_(b)" }, { href: "mailto:a@example.com" }];
  // One topic within the six heading levels and one beyond them, as notes and links may be written
  // differently there.
  for (const nodeId of [engine.idOf("第0层"), engine.idOf("第7层")]) {
    await engine.run("setNote", { nodeId, note, format: "markdown" });
    await engine.run("setLinks", { nodeId, links });
  }
  // Titles that are hard to write as an outline: two lines that look like a list item and a closed
  // heading, an empty one, and one that reads as a rule. Topics are looked up by their old titles,
  // so this has to follow the building of the map.
  for (const [from, title] of Object.entries({ 甲: "- 两行\n# C #", 乙: "", 丙: "---" })) {
    await engine.run("setTitle", { nodeId: engine.idOf(from), title });
  }
  const outline = engine.outline();
  await engine.run("createSheet", { title: "附录" });

  const file = await exported(engine, request);
  const { engine: copy } = await reimported(file);
  // Characters that file names may not hold, such as the slash, colon and angle brackets, are
  // gone, while the ampersand and the emoji stay.
  expect(file.fileName).toMatch(/^a b 计划 & 🌊\.(md|opml)$/);
  expect(copy.outline()).toBe(outline);
  expect(copy.document.sheets.map(({ title }) => title)).toEqual(["图页 1", "附录"]);
  expect([copy.topic("第0层"), copy.topic("第7层")]).toMatchObject([
    { note, links },
    { note, links },
  ]);
});

test.each(["markdown", "opml", "svg"] as const)(
  "%s names what it leaves out, and holds no private note",
  async (format) => {
    const { text, omissions } = await exported((await richMap()).engine, { format });
    expect(text).toContain("设计");
    expect(text).not.toContain("别提预算");
    // No images were handed over, so even these omissions name the picture. The pattern also fixes
    // the order: images before private notes.
    expect(omissions?.join()).toMatch(/1 张主题图片.*1 条演讲者私密备注/);
  },
);

test("a picture says that it shortens a long label, and shows a short one whole", async () => {
  const json = await exported((await richMap()).engine, { format: "json" });
  const drawnWith = async (label: string) => {
    // Only the first 启发 in the JSON is replaced, which gives the map a label of the wanted length
    // without a series of edits.
    const text = json.text?.replace("启发", label);
    return exported((await reimported({ ...json, text })).engine, { format: "svg" });
  };
  const long = await drawnWith("评审通过以后才能开始，否则需要返工");
  expect(long.omissions?.join()).toContain("1 处较长的关系线名称或概要只显示开头");
  // Short in characters but made of the widest Latin letters. The brackets in the check below show
  // that the label stands whole in one text element.
  const short = await drawnWith("WWW MOM");
  expect(short.text).toContain(">WWW MOM<");
  expect(short.omissions?.join()).not.toContain("关系线");
});

test("a sheet or a branch leaves the rest behind, and is still a valid document", async () => {
  const { engine } = await richMap();
  const sheet = await reimported(await exported(engine, { format: "json", scope: "sheet" }));
  // The map has two sheets, so a count of one shows that the other stayed behind.
  expect(sheet.importReport).toMatchObject({ sheetCount: 1, nodeCount: 7 });

  const branch = { scope: "subtree", nodeId: engine.idOf("开发") } as const;
  const file = await exported(engine, { format: "json", ...branch });
  expect(file.fileName).toBe("开发.json");
  expect((await reimported(file)).engine.outline()).toBe("开发(注意)");
  // Neither labels from outside the branch nor the hash of an image may remain in the file.
  expect(file.text).not.toMatch(/启发|第一期|sha256/);
  expect((await exported(engine, { format: "svg", ...branch })).text).not.toMatch(
    /启发|第一期|想法/,
  );

  // A subtree without a nodeId must be refused; request is used here to look at the refusal
  // itself.
  expect(await engine.request("exportContent", { format: "svg", scope: "subtree" })).toMatchObject({
    message: "请先选择要导出的分支。",
  });
});
