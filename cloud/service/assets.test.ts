/*
 * Uploads small images to one service and reads from the recorded requests which route each upload
 * took. The steps build on one another: "one" must be stored before it can be reported as present
 * or downloaded, and the switch to "unsupported" comes after the direct uploads because the client
 * remembers it for that base.
 */
import { bytesToBase64, sha256Hex, utf8Bytes } from "@velmora/format";
import { loadMobileAssetsRawMapAsync } from "@velmora/storage";
import { expect, test } from "vitest";
import { serviceForTest } from "@/tests/support/cloudService";
import { downloadDocumentAsset, uploadDocumentAsset } from "./assets";
import { ensureCloudDocumentCreated } from "./documents";

/**
 * The id is derived from the content, so uploading the same text again names the same asset.
 */
const idOf = (image: string) => `sha256:${sha256Hex(utf8Bytes(image))}`;
const base64Of = (image: string) => bytesToBase64(utf8Bytes(image));

// The client remembers bases, and a port may come round again: one service serves the whole story.
test("images take the route that the service offers, and come back checked", async () => {
  const service = await serviceForTest();
  const { traffic } = service;
  const account = service.signIn("lin@example.com");
  await ensureCloudDocumentCreated(account, "d", "计划");

  /** Uploads an image, and names the requests that it took. */
  async function upload(image: string) {
    // Remembers where the log stood, so that only this upload's requests are examined below.
    const from = traffic.log.length;
    const uploaded = await uploadDocumentAsset(
      account,
      "d",
      idOf(image),
      "image/webp",
      base64Of(image),
    );
    // The images are ASCII words, so their text length equals their byte length: "one" gives 3.
    expect(uploaded).toEqual({
      assetId: idOf(image),
      mimeType: "image/webp",
      sizeBytes: image.length,
    });
    // A request that matches none of the three words is the plain upload to the asset's own path,
    // reported as "proxy".
    return traffic.log
      .slice(from)
      .map(({ line }) => /upload-url|storage|complete/.exec(line)?.[0] ?? "proxy");
  }

  expect(await upload("one")).toEqual(["upload-url", "storage", "complete"]);
  expect(JSON.stringify(traffic.sent(/storage/))).not.toContain(account.token);
  expect(await upload("one")).toEqual(["upload-url"]);

  traffic.on(/storage/, { drop: "before" });
  expect(await upload("two")).toEqual(["upload-url", "storage", "proxy"]);
  traffic.on(/upload-url/, { garble: (offer) => ({ ...offer, uploadUrl: "file:///etc" }) });
  expect(await upload("three")).toEqual(["upload-url", "proxy"]);
  // By now the storage has the bytes. A refusal at this last step reaches the caller and is not
  // followed by a second route.
  traffic.on(/complete/, { refuse: { status: 409 } });
  await expect(upload("four")).rejects.toMatchObject({ kind: "conflict" });

  service.state.uploadMode = "unsupported";
  expect(await upload("five")).toEqual(["upload-url", "proxy"]);
  // The answer to "five" marked the base as proxy-only, so "six" does not ask for an upload
  // address.
  expect(await upload("six")).toEqual(["proxy"]);

  const good = { id: idOf("one"), mimeType: "image/webp", bytesBase64: base64Of("one") };
  expect(await downloadDocumentAsset(account, "d", good.id)).toMatchObject(good);
  traffic.on(/^GET .*assets/, { garble: () => "forged" });
  await expect(downloadDocumentAsset(account, "d", good.id)).rejects.toThrow("图片内容与标识不符");
  // The forged download must leave the good copy, saved by the download before it, untouched in
  // the store.
  expect((await loadMobileAssetsRawMapAsync([good.id]))[good.id]).toMatchObject(good);
});
