/*
 * Builds and reads the frames of the sync socket and opens the connection that carries them.
 * Outgoing messages get the protocol version and become JSON; incoming text reaches a handler only
 * as a record with a payload record. Field values are not checked on arrival, so readers use the
 * small functions at the end, which return undefined for a value of the wrong type.
 */
import {
  bytesToBase64,
  type DocumentLineage,
  isRecord,
  parseJson,
  SUPPORTED_FORMAT_VERSIONS,
  utf8Bytes,
} from "@velmora/format";
import type { CloudAccount } from "@velmora/model";
import { openSocket, type SocketHandlers } from "../service/socket";
import { bearer } from "../service/transport";

// The sync socket's frames, as docs/cloud-api.md describes them.

const SYNC_PROTOCOL_VERSION = 2;
/**
 * Takes the place of a document id in frames about the catalogue.
 */
export const CATALOG_DOCUMENT_ID = "#catalog";
/**
 * Used both as a capability in the HELLO and as the encoding named in each UPDATE.
 */
export const LORO_ENCODING = "loro-v1";

export type Payload = Record<string, unknown>;

export interface LiveSyncMessage {
  kind: "HELLO" | "SYNC_STATE" | "UPDATE" | "PRESENCE";
  documentId: string;
  sessionId: string;
  requestId: string;
  payload: Payload;
}

/** A frame from the service. Each reader checks the fields that it uses. */
export interface IncomingFrame {
  kind?: unknown;
  documentId?: unknown;
  sessionId?: unknown;
  requestId?: unknown;
  payload: Payload;
}

export interface SyncSocket {
  send(message: LiveSyncMessage): boolean;
  close(): void;
}

function encodeTokenBase64Url(token: string): string {
  // Goes through UTF-8 bytes so that any text can be encoded. The replacements are needed because
  // "/" and "=" are not allowed in a WebSocket subprotocol name: the bytes FB FF give "+/8=",
  // which becomes "-_8".
  const base64 = bytesToBase64(utf8Bytes(token));
  return base64.replaceAll("+", "-").replaceAll("/", "_").replaceAll("=", "");
}

export function openSyncSocket(
  account: CloudAccount,
  handlers: Omit<SocketHandlers, "onText"> & { onFrame(frame: IncomingFrame): void },
): SyncSocket {
  const onText = (text: string) => {
    const frame = parseJson(text);
    if (!isRecord(frame)) return;
    // A missing or malformed payload becomes an empty record, so readers can destructure it
    // without a check.
    handlers.onFrame({ ...frame, payload: isRecord(frame.payload) ? frame.payload : {} });
  };
  const socket = openSocket(
    `${account.apiBase}/v0/sync`,
    { ...handlers, onText },
    ["tessun.sync.v1", `tessun.token-b64.${encodeTokenBase64Url(account.token)}`],
    { ...bearer(account), "x-tessun-token": account.token },
  );
  return {
    send: (message) =>
      socket.send(JSON.stringify({ protocolVersion: SYNC_PROTOCOL_VERSION, ...message })),
    close: socket.close,
  };
}

/** Tells sessions apart. It is no secret, so ordinary random numbers do. */
export function randomSuffix(length: number): string {
  // The padding covers short fractions: 0.5 is "0.i" in base 36, so five characters give "i0000".
  return Math.random()
    .toString(36)
    .slice(2, 2 + length)
    .padEnd(length, "0");
}

export function helloPayload(capabilities: readonly string[]): Payload {
  return {
    clientVersion: "0.1.0",
    supportedFormatVersions: SUPPORTED_FORMAT_VERSIONS,
    capabilities,
  };
}

export function updatePayload(
  batchId: string,
  baseVersion: string,
  update: { lineage: DocumentLineage; updateBase64: string; assetIds: readonly string[] },
): Payload {
  const { lineage, updateBase64, assetIds } = update;
  return { encoding: LORO_ENCODING, lineage, batchId, updateBase64, assetIds, baseVersion };
}

/** False when an acknowledgement lists its batches and this one is not among them. */
export function coversBatch({ batchIds }: Payload, batchId: string): boolean {
  // A missing list counts as covering the batch, while an empty list covers none.
  return !Array.isArray(batchIds) || batchIds.includes(batchId);
}

/** Durable versions travel as decimal text. Fifteen digits always fit a number exactly. */
export function readDurableVersion(value: unknown): number | undefined {
  // "0" and "12" are read; "06", "-1", an empty text and the number 6 give undefined. Zero is a
  // valid result, so callers must compare with undefined and not test for truth.
  return typeof value === "string" && /^(0|[1-9]\d{0,14})$/.test(value) ? Number(value) : undefined;
}

/**
 * Empty text is returned as it is, so a caller that wants a default for it needs "||" and not
 * "??".
 */
export function readText(value: unknown): string | undefined {
  return typeof value === "string" ? value : undefined;
}
