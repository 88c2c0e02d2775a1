import { expect, test } from "@jest/globals";
import { File } from "expo-file-system";
import { readLocalInboundFile, shareExportFilePayload } from "@/device/files";
import { phone } from "./support/phone";

test("a shared file is written inside the cache, and cannot be handed back in", async () => {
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
