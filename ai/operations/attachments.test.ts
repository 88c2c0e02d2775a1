/*
 * Takes picked reference files from their bytes, through the upload, to a quote and a draft.
 * `prepare` answers with a file or a refusal, while `picked` insists on a file. Asking for a quote
 * uploads its source if that has not been done, which needs consent and, for a partly readable
 * file, an acknowledgement.
 */
import { expect, it } from "vitest";
import { aiDevice, TOPIC } from "@/tests/support/aiDevice";
import { succeeds } from "@/tests/support/device";
import { zipOf } from "@/tests/support/foreignFiles";
import { preparePickedAiSourceFile } from "../sources/input";

const UPLOAD = "POST /v1/ai/source-operations";
const NOTES = "\uFEFF# 背景\n用户增长放缓，需要新的卖点。\n# 做法\n- 先做内测";

const prepare = (name: string, content: string | Uint8Array) =>
  preparePickedAiSourceFile(name, Buffer.from(content).toString("base64"));

async function picked(name: string, content: string | Uint8Array) {
  const prepared = await prepare(name, content);
  if (!prepared.ok) throw new Error(prepared.message);
  return prepared.file;
}

// The names cover a missing extension and extensions in capitals, which are accepted. A byte order
// mark with white space counts as empty text, while a PDF without bytes is refused for its bytes.
it.each([
  ["notes", "文字", "仅支持 .txt、.md、.markdown、.docx 或 .pdf 格式的参考资料。"],
  ["空.TXT", "\uFEFF \n", "文本资料内容为空，无法解析。"],
  ["报告.PDF", "", "资料文件字节无效，无法解析。"],
])("refuses the picked file %s", async (name, content, message) => {
  expect(await prepare(name, content)).toEqual({ ok: false, message });
});

it("uploads a file once, with consent, and drafts from it", async () => {
  const { service, phone, session, draft, outline } = await aiDevice();
  const { updateMobileAiSession } = phone.modules.aiSession;
  const file = await picked("笔记.md", NOTES);
  const quote = () => phone.actions.runAiCreateMindmap({ ...TOPIC, sources: [file] });
  updateMobileAiSession({ uploadAuthorized: false });
  expect(await quote()).toMatchObject({ message: "请先勾选授权将整份资料上传到云端解析服务。" });

  updateMobileAiSession({ uploadAuthorized: true });
  // Uploads ahead of the quote. The draft then reuses that upload, so a single request is counted
  // below.
  await succeeds(session().handlers.authorizeAndUploadSource?.(file));
  const { previewNodes } = await draft(quote());
  expect(service.traffic.sent(UPLOAD)).toHaveLength(1);
  expect(previewNodes?.[1]?.evidence).toEqual([{ blockId: "p_1", quote: "背景" }]);

  await succeeds(phone.actions.applyActiveAiDraft());
  expect(outline()).toBe("产品发布(背景(用户增长放缓) 做法(先做内测))");
  await succeeds(phone.actions.pasteOutlineText(phone.document.rootId, "手写"));
  await succeeds(phone.actions.revertLastAiApply());
  expect(outline()).toBe("产品发布(手写)");
});

it("quotes a partly readable file only once that is acknowledged", async () => {
  const { phone, session } = await aiDevice();
  const quote = async (name: string, content: string | Uint8Array) =>
    phone.actions.runAiCreateMindmap({ ...TOPIC, sources: [await picked(name, content)] });
  // Two page marks but one text stream, so page 2 is the unreadable one.
  const pdf = "%PDF /Type /Page /Type /Page stream\n(Intro) Tj\nendstream";
  expect(await quote("扫描.pdf", pdf)).toMatchObject({
    message: expect.stringContaining("仅部分可读"),
  });
  expect(session().uploadedSource?.source.report).toMatchObject({ unreadablePages: [2] });
  phone.modules.aiSession.updateMobileAiSession((state) => ({
    ...state,
    uploadedSource: state.uploadedSource && { ...state.uploadedSource, acknowledgePartial: true },
  }));
  // The file is picked anew from the same bytes, and the acknowledgement still counts.
  await succeeds(quote("扫描.pdf", pdf));

  await succeeds(quote("稿.docx", zipOf({ "word/document.xml": "<w:p><w:t>正文</w:t></w:p>" })));
  expect(await quote("坏.docx", "no zip")).toMatchObject({
    message: "资料没有可读正文，请更换资料。",
  });
  expect(session().uploadingSource).toBe(false);
});

// A request lost before it arrived has to be sent again, which makes two posts. When only the
// answer was lost, the service already has the source and one post is enough.
it.each([
  ["before", 2],
  ["after", 1],
] as const)(
  "resumes an upload that was cut %s it arrived, across a restart",
  async (drop, posts) => {
    const { service, phone, account } = await aiDevice();
    const quote = async () =>
      phone.actions.runAiCreateMindmap({ ...TOPIC, sources: [await picked("a.md", NOTES)] });
    service.traffic.on(UPLOAD, { drop });
    expect(await quote()).toMatchObject({ ok: false });
    await phone.restart();
    await succeeds(quote());

    const sent = service.traffic.sent(UPLOAD).map(({ body }) => JSON.stringify(body));
    // One distinct body means that a repeated post equals the first, and one source that nothing
    // was stored twice.
    expect([sent.length, new Set(sent).size, account.sources.size]).toEqual([posts, 1, 1]);
    expect([...phone.store.entries.keys()].join()).not.toContain("source-operations");
  },
);
