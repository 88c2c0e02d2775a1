import type { FileBridge } from "@velmora/platform/fileBridgeContract";
import { beforeEach, expect, test, vi } from "vitest";
import { deviceFiles, resetFileBridge } from "@/tests/support/platform/fileBridge";
import { sharedTexts } from "@/tests/support/platform/textShare";
import { readNativeAppVersionInfo } from "../appVersion";
import { triggerSelectionFeedback } from "../haptics";
import {
  captureLocalPhoto,
  consumePendingNativeInboundUrl,
  decodeUtf8FromBase64,
  decodeUtf8FromBase64Async,
  hasNativeFilePicker,
  hasNativeFileShare,
  hasNativeImagePicker,
  hasNativePhotoCapture,
  pickLocalImages,
  pickLocalImportFile,
  readLocalInboundFile,
  shareExportFilePayload,
} from "./index";

beforeEach(() => resetFileBridge());

const bytesBase64 = "AQID";
const markdown = { format: "markdown", fileName: "a.md", mimeType: "text/markdown", text: "# a" };

test.each<[FileBridge["pickDocument"], object]>([
  [async () => ({ status: "picked", fileName: " ", bytesBase64 }), { fileName: "imported.tessun" }],
  [async () => ({ status: "picked", bytesBase64: "" }), { message: "未能读取所选文件，请重试。" }],
  [async () => ({ status: "canceled" }), { status: "canceled" }],
  [async () => ({ status: "error", message: "太大" }), { status: "error", message: "太大" }],
  [() => Promise.reject(new Error("忙")), { status: "error", message: "忙" }],
  [() => Promise.reject(7), { status: "error", message: "打开系统文件选择器失败。" }],
])("every outcome of a picker is a result %#", async (pickDocument, result) => {
  resetFileBridge({ pickDocument });
  expect(await pickLocalImportFile()).toMatchObject(result);
});

test("the gallery keeps within its limits and describes each usable photo", async () => {
  const items = [
    { bytesBase64, name: "a.PNG", mimeType: "image/heic", width: 0, height: 9.6 },
    { bytesBase64: "" },
    { bytesBase64, mimeType: "Image/WEBP; q=1", byteLength: 8 },
    { bytesBase64 },
  ];
  const pickImages = vi.fn(async () => ({ status: "picked" as const, items }));
  resetFileBridge({ pickImages });
  expect(await pickLocalImages(2.9, 100)).toEqual({
    status: "picked",
    photos: [
      { name: "a.PNG", mimeType: "image/png", base64: bytesBase64, height: 10, byteLength: 3 },
      { name: "photo-3.jpg", mimeType: "image/webp", base64: bytesBase64, byteLength: 8 },
    ],
  });
  await pickLocalImages(0, 10_000);
  expect(pickImages.mock.calls).toEqual([
    [2, 320],
    [5, 4096],
  ]);
});

test("a photo with broken bytes is an error, not a crash", async () => {
  deviceFiles.picks.push({ bytesBase64: "AQI" });
  expect(await captureLocalPhoto()).toEqual({
    status: "error",
    message: "无效的 Base64 字节序列。",
  });
});

test("the document picker stands in for a missing gallery", async () => {
  resetFileBridge({ pickDocument: async () => ({ status: "picked", bytesBase64 }) });
  expect(hasNativeImagePicker()).toBe(true);
  expect(await pickLocalImages()).toMatchObject({ photos: [{ name: "image.jpg" }] });
});

test("a platform without the bridge says so, and shares nothing but text", async () => {
  resetFileBridge({});
  expect([hasNativeFilePicker(), hasNativePhotoCapture(), hasNativeFileShare()]).not.toContain(
    true,
  );
  for (const pick of [
    pickLocalImages(),
    captureLocalPhoto(),
    readLocalInboundFile("content://a/b"),
  ]) {
    expect(await pick).toMatchObject({ status: "unsupported" });
  }
  expect([await consumePendingNativeInboundUrl(), await readNativeAppVersionInfo()]).toEqual([
    null,
    null,
  ]);

  const refusal = (label: string) => ({ ok: false, message: expect.stringContaining(label) });
  expect(await shareExportFilePayload({ ...markdown, fileName: "a.HTM" })).toEqual(refusal("HTML"));
  expect(
    await shareExportFilePayload({ ...markdown, fileName: "a.pptx", text: undefined }),
  ).toEqual(refusal("PPTX"));
  expect(await shareExportFilePayload(markdown)).toEqual({ ok: true, status: "shared" });
  expect(sharedTexts).toEqual([{ title: "a.md", message: "# a" }]);
});

test("a share that did not complete is no success", async () => {
  resetFileBridge({ shareFile: async () => ({ status: "error" }) });
  expect(await shareExportFilePayload(markdown)).toEqual({
    ok: false,
    message: "系统文件分享未完成，请重试。",
  });
});

test("haptics follow the switch, and are silent when motion is off", () => {
  triggerSelectionFeedback(false);
  triggerSelectionFeedback(true, "off");
  expect(deviceFiles.haptics).toBe(0);
  triggerSelectionFeedback(true, "reduce");
  expect(deviceFiles.haptics).toBe(1);
});

test("text is decoded leniently, however long it is", async () => {
  const text = `\uFEFF${"aé中😀!".repeat(30_000)}${"a".repeat(150_000)}é`;
  expect(decodeUtf8FromBase64(Buffer.from(text).toString("base64"))).toBe(text);
  expect(await decodeUtf8FromBase64Async(`${Buffer.from(text).toString("base64")}?`)).toBe(text);
  expect(decodeUtf8FromBase64("5Lit 5paH")).toBe("中文");
  expect(decodeUtf8FromBase64("5Lg=")).toBe("\u4E00");
  expect(decodeUtf8FromBase64("?!")).toBe("");
  expect(() => decodeUtf8FromBase64("5Li")).toThrow("无效的 Base64 字节序列。");
});
