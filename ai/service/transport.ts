/*
 * Sends requests to the AI endpoints under the account's `apiBase` and gives back parsed JSON or
 * image data, or throws. Both exported functions go through `exchange`, which reads the whole body
 * under the deadline and the abort signal, and they look at the status only afterwards. The code
 * and text in a refused answer's body then shape the error.
 */
import { isRecord, parseJson } from "@velmora/format";
import type { CloudAccount } from "@velmora/model";
import { bytesToBase64Async } from "@velmora/platform/bytes";
import { mediaTypeOf, nonBlank } from "@/cloud/service/errors";
import {
  bearer,
  type HttpAnswer,
  jsonRequest,
  path,
  requestWithDeadline,
} from "@/cloud/service/transport";
import { runWithAbortSignal, throwIfAborted } from "./abort";
import { AiApiError, INSUFFICIENT_CREDITS_MESSAGE, signInExpiredError } from "./errors";

const DEADLINE_MS = 35_000;

export type Method = "GET" | "POST" | "PUT";

/** The deadline covers `read` too, so that a body which stalls cannot hang the caller. */
function exchange<T>(
  account: CloudAccount,
  { method, endpoint, body }: { method: Method; endpoint: string; body?: unknown },
  read: (answer: HttpAnswer) => Promise<T>,
  signal: AbortSignal | undefined,
): Promise<T> {
  // Throws at once rather than rejecting, since `exchange` is not async. Both callers are, so
  // theirs see a rejection either way.
  throwIfAborted(signal);
  const url = `${account.apiBase}/v1/ai${endpoint}`;
  const request = jsonRequest(method, bearer(account), body);
  return runWithAbortSignal(requestWithDeadline(url, request, read, DEADLINE_MS), signal);
}

/**
 * `error` goes before `message`. A body that is no record gives neither a code nor a text.
 */
function complaintIn(body: unknown): { code?: string; text?: string } {
  if (!isRecord(body)) return {};
  return { code: nonBlank(body.code), text: nonBlank(body.error) ?? nonBlank(body.message) };
}

/**
 * The order decides. An expired sign-in goes first, whatever the text says, and the service's own
 * text goes before the fixed credits message. A 402 with an empty object gets that message and the
 * code `INSUFFICIENT_CREDITS`.
 */
function refusalOf(status: number, body: unknown): Error {
  const { code, text } = complaintIn(body);
  if (status === 401 || code === "UNAUTHORIZED") return signInExpiredError(status, code);
  if (body === undefined) return new AiApiError(`AI 服务请求失败（HTTP ${status}）`, status);
  if (text) return new AiApiError(text, status, code);
  if (status === 402 || code === "INSUFFICIENT_CREDITS") {
    return new AiApiError(INSUFFICIENT_CREDITS_MESSAGE, status, code ?? "INSUFFICIENT_CREDITS");
  }
  return new AiApiError(`AI 请求未完成（HTTP ${status}）`, status, code);
}

/** The JSON body of a successful answer. */
export async function aiRequest(
  account: CloudAccount,
  method: Method,
  endpoint: string,
  body?: unknown,
  signal?: AbortSignal,
): Promise<unknown> {
  const read = async (answer: HttpAnswer) => ({ answer, json: parseJson(await answer.text()) });
  const { answer, json } = await exchange(account, { method, endpoint, body }, read, signal);
  if (!answer.ok) throw refusalOf(answer.status, json);
  if (json === undefined) throw new AiApiError("AI 服务返回了无法读取的响应。", answer.status);
  return json;
}

export async function fetchAiSourceImage(
  account: CloudAccount,
  sourceId: string,
  imageId: string,
  signal?: AbortSignal,
) {
  const endpoint = path`/sources/${sourceId}/images/${imageId}`;
  // Bytes for a success, a string for a refusal: the `typeof` check below tells the two apart by
  // this.
  const read = async (answer: HttpAnswer) => ({
    answer,
    content: answer.ok ? new Uint8Array(await answer.arrayBuffer()) : await answer.text(),
  });
  const { answer, content } = await exchange(account, { method: "GET", endpoint }, read, signal);
  if (answer.status === 401) throw signInExpiredError(answer.status);
  if (typeof content === "string") {
    const { code, text } = complaintIn(parseJson(content));
    throw new AiApiError(text ?? `读取参考原图失败（HTTP ${answer.status}）`, answer.status, code);
  }
  // The answer itself succeeded, so 500 stands in for its status.
  if (content.length === 0) throw new AiApiError("参考原图返回为空。", 500, "INVALID_RESPONSE");
  const type = mediaTypeOf(answer).toLowerCase();
  return {
    mimeType: type === "image/png" || type === "image/webp" ? type : "image/jpeg",
    base64: await bytesToBase64Async(content),
    byteLength: content.length,
  };
}
