/*
 * Stores and serves a document's images under ids made from the SHA-256 of their bytes. An image
 * comes in by a single PUT or, in the direct mode, in three steps: ask for an upload URL, PUT the
 * bytes there, then call complete with the token. The slots carry the image between these steps,
 * and the document gets it only at the last one.
 */
import { sha256Hex } from "@velmora/format";
import type { Context } from "hono";
import * as v from "valibot";
import { bodyOf, found, Refusal, type Service } from "../http";
import { type Image, newToken } from "../state";
import { documentIn } from "./documents";

const ASSET = "/v0/documents/:id/assets/:assetId";

/** The image in the request's body, which must be the one that its id names. */
export async function imageIn(c: Context, assetId: string): Promise<Image> {
  const bytes = new Uint8Array(await c.req.arrayBuffer());
  // The digest is taken from the bytes received, so a body that was cut short is refused before a
  // caller stores it.
  if (assetId !== `sha256:${sha256Hex(bytes)}`) {
    throw new Refusal(400, "DIGEST_MISMATCH", "图片内容与标识不符。");
  }
  return { mimeType: c.req.header("content-type") ?? "application/octet-stream", bytes };
}

export function answerWithImage(c: Context, image: Image | undefined) {
  const { mimeType, bytes } = found(image, "云端没有这张图片。");
  return c.body(bytes, 200, { "content-type": mimeType });
}

export function assetRoutes({ app, state }: Service): void {
  /** Stands for the object storage: slots that take one image each, without authorisation. */
  const slots = new Map<string, { documentId: string; assetId: string; image?: Image }>();
  const describe = (assetId: string, { mimeType, bytes }: Image) => ({
    assetId,
    mimeType,
    sizeBytes: bytes.length,
  });

  app.get(ASSET, (c) => {
    const { document } = documentIn(c, state, "viewer");
    return answerWithImage(c, document.images.get(c.req.param("assetId")));
  });

  app.put(ASSET, async (c) => {
    const { document } = documentIn(c, state, "editor");
    const assetId = c.req.param("assetId");
    const image = await imageIn(c, assetId);
    document.images.set(assetId, image);
    return c.json(describe(assetId, image));
  });

  app.post(`${ASSET}/upload-url`, async (c) => {
    if (state.uploadMode === "unsupported") return c.notFound();
    const { document } = documentIn(c, state, "editor");
    const { mimeType } = await bodyOf(c, { mimeType: v.string(), sizeBytes: v.number() });
    if (state.uploadMode === "proxy") return c.json({ mode: "proxy" });

    const assetId = c.req.param("assetId");
    const held = document.images.get(assetId);
    // An id names its content, so an image already held under it needs no second upload and no
    // slot.
    if (held) return c.json({ mode: "already_present", ...describe(assetId, held) });
    const uploadToken = newToken();
    slots.set(uploadToken, { documentId: document.id, assetId });
    // Cuts the URL at "/v0/" and keeps what stands before it, so the upload address lies under the
    // same service base.
    const uploadUrl = c.req.url.replace(/\/v0\/.*/, `/storage/${uploadToken}`);
    return c.json({
      mode: "direct",
      uploadUrl,
      uploadToken,
      headers: { "Content-Type": mimeType },
    });
  });

  app.put("/storage/:token", async (c) => {
    const slot = found(slots.get(c.req.param("token")), "上传地址已失效。");
    // The image waits in the slot, and a repeated PUT replaces it until complete is called.
    slot.image = await imageIn(c, slot.assetId);
    return c.body(null, 204);
  });

  app.post(`${ASSET}/complete`, async (c) => {
    const { document } = documentIn(c, state, "editor");
    const { uploadToken } = await bodyOf(c, { uploadToken: v.string() });
    // An unknown token gives an empty object, so it is refused like a slot that has no image yet.
    const { documentId, assetId, image } = slots.get(uploadToken) ?? {};
    if (!image || documentId !== document.id || assetId !== c.req.param("assetId")) {
      throw new Refusal(409, "UPLOAD_INCOMPLETE", "图片尚未上传完成。");
    }
    // Spends the token: a second complete with it is answered with 409.
    slots.delete(uploadToken);
    document.images.set(assetId, image);
    return c.json(describe(assetId, image));
  });
}
