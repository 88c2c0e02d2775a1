import { expect, jest, test } from "@jest/globals";
import { File } from "expo-file-system";
import { shareAsync } from "expo-sharing";
import { readLocalInboundFile, shareExportFilePayload } from "@/device/files";

jest.mock("expo-sharing", () => ({ shareAsync: jest.fn() }));

test("a shared file is written inside the cache, and cannot be handed back in", async () => {
  const request = { format: "pdf", fileName: "../../a.pdf", mimeType: "application/pdf" };
  const result = await shareExportFilePayload({ ...request, bytesBase64: "AQID" });
  expect(result).toEqual({ ok: true, status: "launched" });

  const [uri = ""] = jest.mocked(shareAsync).mock.calls[0] ?? [];
  expect(uri).toMatch(/\/outgoing\/\d+\/a\.pdf$/);
  expect(await new File(uri).base64()).toBe("AQID");
  expect(await readLocalInboundFile(uri)).toMatchObject({
    message: expect.stringContaining("无法读取该位置"),
  });
});
