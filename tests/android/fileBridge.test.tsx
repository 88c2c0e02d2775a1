/*
 * Checks files on their way out to other applications and photos on their way in, using the
 * simulated phone's lists of shared files and pending photos.
 */
import { createHash } from "node:crypto";
import { expect, test } from "@jest/globals";
import { digestOfBase64 } from "@velmora/platform/bytes";
import { File } from "expo-file-system";
import {
  readLocalInboundFile,
  shareExportFilePayload,
  shareTextPieces,
  takeInterruptedPhotos,
} from "@/device/files";
import { phone } from "./support/phone";

test("a long text is shared whole, and the system digests it as Node does", async () => {
  // In UTF-8 each repeat takes 3 + 4 bytes, so with the leading "a" the text is 700,001 bytes
  // long. A piece lost or a character cut in two would change the digest.
  const text = `a${"图🌊".repeat(100_000)}`;
  await shareTextPieces({ format: "json", fileName: "a.json", mimeType: "text/plain" }, [
    "a",
    text.slice(1),
  ]);
  // splice empties the list, so the later test finds its own file first.
  const base64 = await new File(phone.sharedOut.splice(0)[0] ?? "").base64();
  expect(await digestOfBase64(base64)).toBe(createHash("sha256").update(text).digest("hex"));
});

test("a photo whose process was ended behind the camera is read once", async () => {
  const file = new File("file:///cache/ImagePicker/7f3a.jpg");
  file.create({ intermediates: true });
  await file.write("AQID", { encoding: "base64" });
  phone.pendingPhotos.push({ uri: file.uri, fileName: "7f3a.jpg" });
  expect(await takeInterruptedPhotos()).toMatchObject([{ name: "photo-1.jpg", base64: "AQID" }]);
  // The second call must find nothing, or the same photo would be imported twice.
  expect(await takeInterruptedPhotos()).toEqual([]);
});

test("a shared file is written inside the cache, and cannot be handed back in", async () => {
  // The name tries to climb out of its folder and holds characters that are special in a URI. The
  // folders are dropped, and "[a] 1.pdf" ends up as %5Ba%5D%201.pdf.
  const request = { format: "pdf", fileName: "../../[a] 1.pdf", mimeType: "application/pdf" };
  const result = await shareExportFilePayload({ ...request, bytesBase64: "AQID" });
  expect(result).toEqual({ ok: true, status: "launched" });

  const [uri = ""] = phone.sharedOut;
  expect(uri).toMatch(/\/outgoing\/\d+\/%5Ba%5D%201\.pdf$/);
  expect(await new File(uri).base64()).toBe("AQID");
  expect(await readLocalInboundFile(uri)).toMatchObject({
    message: expect.stringContaining("无法读取该位置"),
  });
});
