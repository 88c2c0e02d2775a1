/*
 * Sends one update over a socket of its own and settles a promise with the durable version or a
 * CloudSyncError. The exchange has a fixed order: HELLO when the socket opens, UPDATE after the
 * first SYNC_STATE, then the wait for a matching DURABLE_ACK. Success, refusal, timeout and lost
 * connection all end in `finish`, which cancels the deadline and closes the socket. Nothing is
 * retried here; the error's kind tells the caller what sort of failure it was.
 */
import type { CloudBundle } from "@velmora/format";
import type { CloudAccount } from "@velmora/model";
import { type Deadline, startDeadline } from "@velmora/platform/deadline";
import { type CloudErrorKind, CloudSyncError, nonBlank } from "../service/errors";
import {
  coversBatch,
  helloPayload,
  type IncomingFrame,
  type LiveSyncMessage,
  LORO_ENCODING,
  openSyncSocket,
  type Payload,
  randomSuffix,
  readText,
  updatePayload,
} from "./protocol";

/**
 * Applies to each wait and not to the whole push. It starts with the opening and again after HELLO
 * and UPDATE, so a push can last up to about 90 seconds.
 */
const SYNC_PUSH_ACK_TIMEOUT_MS = 30_000;

/**
 * Each key becomes the error's code. NEED_DEPENDENCIES is spelled like the frame kind, so
 * `onFrame` can pass the kind straight on.
 */
const FAILURES = {
  WS_TIMEOUT: ["network", "云端同步确认超时，本机改动已安全保留，请稍后重试。"],
  WS_ERROR: ["network", "无法连接同步通道，本机改动已保留。"],
  WS_CLOSED: ["network", "同步连接中断，本机改动已保留，请稍后重试。"],
  NEED_DEPENDENCIES: ["conflict", "云端有未拉取的前置修改，请先同步拉取后再重试。"],
} as const;

const REJECTION_CODES: readonly (readonly [CloudErrorKind, readonly unknown[]])[] = [
  ["auth", ["UNAUTHORIZED", "AUTH_REQUIRED", "TOKEN_EXPIRED"]],
  ["permission", ["FORBIDDEN", "READ_ONLY", "PERMISSION_DENIED"]],
  ["conflict", ["VERSION_CONFLICT", "BASE_VERSION_MISMATCH"]],
  ["transient", ["TEMPORARY_FAILURE", "SERVER_BUSY", "RATE_LIMITED", "INTERNAL_ERROR"]],
];

function failure(code: keyof typeof FAILURES): CloudSyncError {
  const [kind, message] = FAILURES[code];
  return new CloudSyncError(message, { kind, code, source: "ws" });
}

function rejection(payload: Payload): CloudSyncError {
  const code = nonBlank(payload.code);
  // A listed code wins over the `retryable` flag. For an unlisted or missing code only a literal
  // true makes the failure transient; the text "true" leaves it permanent.
  const kind =
    REJECTION_CODES.find(([, codes]) => codes.includes(code))?.[0] ??
    (payload.retryable === true ? "transient" : "permanent");
  const message = readText(payload.message) || "云端拒绝了本次同步，本机改动已保留。";
  return new CloudSyncError(message, { kind, code, source: "ws" });
}

/** A frame that leaves a field out, or empty, may be about anything. */
const namesAnother = (field: unknown, ours: string) => Boolean(field) && field !== ours;

/**
 * Delivers one update over a connection of its own, and resolves once the service has made it
 * durable. A version above `baseVersion` + 1 means that others wrote in between: the caller does
 * not have their updates.
 */
export function pushCloudUpdateViaWebSocket(
  account: CloudAccount,
  bundle: CloudBundle,
  baseVersion: string,
): Promise<{ durableVersion: string }> {
  const { documentId } = bundle;
  const stamp = `${Date.now().toString(36)}-${randomSuffix(5)}`;
  const sessionId = `mobile-loro-${account.accountId}-${stamp}`;
  const batchId = `mobile-${stamp}`;
  // An empty delta falls back to the snapshot. The batch id also serves as the frame's request id,
  // so an acknowledgement can be matched by either.
  const update = updatePayload(batchId, baseVersion, {
    lineage: bundle.lineage,
    updateBase64: bundle.deltaBase64 || bundle.snapshotBase64,
    assetIds: bundle.assetIds,
  });
  // An acknowledgement without ids or a batch list is accepted, but one whose list names only
  // other batches is not.
  const acknowledgesUpdate = (frame: IncomingFrame) =>
    !namesAnother(readText(frame.sessionId), sessionId) &&
    !namesAnother(readText(frame.requestId), batchId) &&
    coversBatch(frame.payload, batchId);

  return new Promise((resolve, reject) => {
    let deadline: Deadline | undefined;
    // Keeps a second SYNC_STATE from sending the update again, and an acknowledgement that comes
    // too early from counting.
    let updateSent = false;
    const socket = openSyncSocket(account, {
      onOpen: () => send("HELLO", `hello-${documentId}`, helloPayload([LORO_ENCODING])),
      onFrame,
      onError: () => finish(failure("WS_ERROR")),
      onClose: () => finish(failure("WS_CLOSED")),
    });
    // Started before the socket has opened, so a connection that never opens also times out.
    awaitAnswer();

    function awaitAnswer() {
      // Without this the timer of the previous step would still fire and fail a push that is
      // making progress.
      deadline?.cancel();
      deadline = startDeadline(SYNC_PUSH_ACK_TIMEOUT_MS, () => finish(failure("WS_TIMEOUT")));
    }

    function send(kind: LiveSyncMessage["kind"], requestId: string, payload: Payload) {
      if (socket.send({ kind, documentId, sessionId, requestId, payload })) awaitAnswer();
      else finish(failure("WS_CLOSED"));
    }

    function onFrame(frame: IncomingFrame) {
      const { kind, payload } = frame;
      if (namesAnother(frame.documentId, documentId)) return;
      if (kind === "SYNC_STATE" && !updateSent) {
        updateSent = true;
        send("UPDATE", batchId, update);
      } else if (kind === "DURABLE_ACK" && updateSent && acknowledgesUpdate(frame)) {
        // If the service names no version as text, the next one is assumed: base "5" gives "6".
        finish(readText(payload.durableVersion) ?? String(Number(baseVersion) + 1));
      } else if (kind === "NEED_DEPENDENCIES") {
        finish(failure(kind));
      } else if (kind === "REJECT") {
        finish(rejection(payload));
      }
    }

    // A string is the durable version, an error a failure. The first outcome stands, because a
    // promise settles only once.
    function finish(outcome: CloudSyncError | string) {
      deadline?.cancel();
      socket.close();
      if (outcome instanceof CloudSyncError) reject(outcome);
      else resolve({ durableVersion: outcome });
    }
  });
}
