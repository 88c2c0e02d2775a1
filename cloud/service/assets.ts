/*
 * Moves images between the device and the service. An upload first asks the service for an offer
 * and then sends the bytes straight to storage; an undefined result from that route makes
 * `uploadDocumentAsset` send them through the service instead. Bases that turn out to have no
 * direct route are kept in `proxyOnlyBases`, which all accounts share, so later uploads go
 * directly to the service. A download reads the bytes, saves them in the local store and returns
 * the asset only after the save succeeds.
 */
import { isRecord, NonEmptyText, readAs, readMembers } from "@velmora/format";
import type { CloudAccount } from "@velmora/model";
import { base64ToBytesAsync, bytesToBase64Async } from "@velmora/platform/bytes";
import { type MobileAsset, saveReceivedAssetAsync } from "@velmora/storage";
import * as v from "valibot";
import { expectAnswer, NOT_OFFERED, onStatus } from "./answers";
import { mediaTypeOf } from "./errors";
import {
  ASSET_TRANSFER_DEADLINE_MS,
  accepted,
  authedJson,
  bearer,
  type HttpAnswer,
  path,
  readJson,
  requestWithDeadline,
  withDefaultContentType,
} from "./transport";

interface UploadedAsset {
  assetId: string;
  mimeType: string;
  sizeBytes: number;
}

/** The bytes are decoded once, and sent by whichever route gets them there. */
interface Upload extends UploadedAsset {
  account: CloudAccount;
  endpoint: string;
  bytes: Uint8Array<ArrayBuffer>;
}

const DirectOfferSchema = v.object({
  mode: v.literal("direct"),
  uploadUrl: v.pipe(v.string(), v.startsWith("http")),
  uploadToken: NonEmptyText,
  headers: v.optional(v.unknown()),
});

/** Service bases that offer no upload addresses, so that we need not ask them again. */
const proxyOnlyBases = new Set<string>();

const assetPath = (documentId: string, assetId: string) =>
  path`/v0/documents/${documentId}/assets/${assetId}`;

/**
 * A missing or non-numeric size is replaced by the count of bytes sent, but `assetId` and
 * `mimeType` must be present. The schema is built on each call because its fallback depends on
 * `byteCount`.
 */
function parseUploadedAssetBody(answer: unknown, byteCount: number): UploadedAsset {
  const sizeBytes = v.fallback(v.number(), byteCount);
  const schema = v.object({ assetId: v.string(), mimeType: v.string(), sizeBytes });
  return expectAnswer(schema, answer, "附件上传响应无效。");
}

async function uploadDocumentAssetProxy({ account, endpoint, mimeType, bytes }: Upload) {
  const answer = await requestWithDeadline(
    account.apiBase + endpoint,
    { method: "PUT", headers: { ...bearer(account), "content-type": mimeType }, body: bytes },
    readJson,
    ASSET_TRANSFER_DEADLINE_MS,
  );
  return parseUploadedAssetBody(answer, bytes.length);
}

/** The storage may be another host: it gets the offered headers and never the account's token. */
function putInStorage({ mimeType, bytes }: Upload, offer: v.InferOutput<typeof DirectOfferSchema>) {
  const offered = Object.fromEntries(readMembers(v.string(), offer.headers));
  // A refused status gives false through `ok`, and a broken transfer gives false through the
  // `catch`. The caller thus has one signal for trying the other route.
  return requestWithDeadline(
    offer.uploadUrl,
    { method: "PUT", headers: withDefaultContentType(offered, mimeType), body: bytes },
    async ({ ok }) => ok,
    ASSET_TRANSFER_DEADLINE_MS,
  ).catch(() => false);
}

/** Undefined when the bytes still have to go through the service itself. */
async function uploadAsOffered(upload: Upload): Promise<UploadedAsset | undefined> {
  const { account, endpoint, assetId, mimeType, sizeBytes } = upload;
  // Only 404 and 501 become undefined. Other failures, such as a missing permission, reject the
  // upload and do not lead to the proxy.
  const offer = await authedJson(account, "POST", `${endpoint}/upload-url`, {
    mimeType,
    sizeBytes,
  }).catch(onStatus(NOT_OFFERED, undefined));

  // The base stays in the set for as long as the module is loaded, since nothing removes it.
  if (!isRecord(offer) || offer.mode === "proxy") {
    proxyOnlyBases.add(account.apiBase);
    return undefined;
  }
  // The service already holds these bytes, so nothing is sent. Each field that is missing or of
  // the wrong type falls back on its own to the caller's value.
  if (offer.mode === "already_present") {
    return {
      assetId: readAs(v.string(), offer.assetId) ?? assetId,
      mimeType: readAs(v.string(), offer.mimeType) ?? mimeType,
      sizeBytes: readAs(v.number(), offer.sizeBytes) ?? sizeBytes,
    };
  }

  const direct = readAs(DirectOfferSchema, offer);
  // Unlike a proxy answer, an unusable offer or a failed transfer is not remembered, so the next
  // upload asks for an offer again.
  if (!direct || !(await putInStorage(upload, direct))) return undefined;
  const { uploadToken } = direct;
  const answer = await authedJson(account, "POST", `${endpoint}/complete`, { uploadToken });
  return parseUploadedAssetBody(answer, sizeBytes);
}

export async function uploadDocumentAsset(
  account: CloudAccount,
  documentId: string,
  assetId: string,
  mimeType: string,
  bytesBase64: string,
): Promise<UploadedAsset> {
  // The size is that of the decoded bytes, not of the base64 text: "b25l" has 4 characters but
  // decodes to 3 bytes.
  const bytes = await base64ToBytesAsync(bytesBase64);
  const endpoint = assetPath(documentId, assetId);
  const upload = { account, endpoint, assetId, mimeType, bytes, sizeBytes: bytes.length };
  const uploaded = proxyOnlyBases.has(account.apiBase) ? undefined : await uploadAsOffered(upload);
  return uploaded ?? uploadDocumentAssetProxy(upload);
}

/**
 * The status is checked before the body is read, so an error page is not taken for an image. An
 * answer without a media type counts as PNG.
 */
async function readImage(answer: HttpAnswer) {
  const bytes = new Uint8Array(await (await accepted(answer)).arrayBuffer());
  const mimeType = mediaTypeOf(answer) || "image/png";
  return { mimeType, bytes };
}

/** Downloads an image into the device's store. Bytes that do not match the id are refused. */
export async function downloadDocumentAsset(
  account: CloudAccount,
  documentId: string,
  assetId: string,
): Promise<MobileAsset> {
  const { mimeType, bytes } = await requestWithDeadline(
    account.apiBase + assetPath(documentId, assetId),
    { headers: bearer(account) },
    readImage,
    ASSET_TRANSFER_DEADLINE_MS,
  );
  const bytesBase64 = await bytesToBase64Async(bytes);
  const asset = { id: assetId, mimeType, bytesBase64, byteLength: bytes.length };
  // This function does not compare content and id itself, so the save must be awaited: its failure
  // keeps the asset from being returned.
  await saveReceivedAssetAsync(asset);
  return asset;
}
