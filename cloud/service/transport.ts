import { concatBytes } from "@velmora/format";
import type { CloudAccount } from "@velmora/model";
import { type Deadline, startDeadline } from "@velmora/platform/deadline";
import { CloudSyncError, isRetryableCloudHttpError, readHttpError } from "./errors";

const DEFAULT_DEADLINE_MS = 30_000;
export const ASSET_TRANSFER_DEADLINE_MS = 60_000;

export type HttpHeaders = Readonly<Record<string, string>>;

export interface HttpRequest {
  method?: "GET" | "POST" | "PUT" | "DELETE";
  headers?: HttpHeaders;
  body?: string | Uint8Array<ArrayBuffer>;
}

export type HttpAnswer = Pick<Response, "ok" | "status" | "headers" | "text" | "arrayBuffer">;

/** A path whose inserted values are encoded, so that an id can never name another endpoint. */
export function path(parts: TemplateStringsArray, ...values: string[]): string {
  // Encoding leaves these two alone, and every HTTP client would resolve them as steps.
  if (values.some((value) => value === "." || value === "..")) throw new Error("请求的标识无效。");
  return String.raw({ raw: parts }, ...values.map(encodeURIComponent));
}

export function bearer({ token }: CloudAccount): HttpHeaders {
  return { authorization: `Bearer ${token}` };
}

/** A request with `body` as its JSON text, or without a body when there is none. */
export function jsonRequest(
  method: HttpRequest["method"],
  headers: HttpHeaders,
  body?: unknown,
): HttpRequest {
  if (body === undefined) return { method, headers };
  return {
    method,
    headers: { ...headers, "content-type": "application/json" },
    body: JSON.stringify(body),
  };
}

export function withDefaultContentType(headers: HttpHeaders, contentType: string): HttpHeaders {
  const named = Object.keys(headers).some((name) => name.toLowerCase() === "content-type");
  return named ? headers : { ...headers, "content-type": contentType };
}

/** HarmonyOS's HTTP client fails on a write that has neither a body nor a content type. */
function normalizeRequestInitForHarmony(request: HttpRequest): HttpRequest {
  const { method = "GET", headers = {}, body } = request;
  if (method === "GET" || body !== undefined) return request;
  return { ...request, headers: withDefaultContentType(headers, "text/plain;charset=utf-8") };
}

function asTransportError(cause: unknown): CloudSyncError {
  if (cause instanceof CloudSyncError) return cause;
  return new CloudSyncError("暂时无法连接服务，请检查网络或服务地址后重试。", {
    kind: "network",
    code: "NETWORK_ERROR",
    cause,
  });
}

async function within<T>(deadlineMs: number, abort: AbortController, work: () => Promise<T>) {
  let deadline: Deadline | undefined;
  const expired = new Promise<never>((_, reject) => {
    deadline = startDeadline(deadlineMs, () => {
      // Fail first, so that the time-out is reported and not the abort.
      const message = "网络请求超时，本机内容已保留，请稍后重试。";
      reject(new CloudSyncError(message, { kind: "network", code: "TIMEOUT" }));
      abort.abort();
    });
  });
  try {
    return await Promise.race([expired, work()]);
  } catch (failure) {
    throw asTransportError(failure);
  } finally {
    deadline?.cancel();
  }
}

function send(url: string, request: HttpRequest, { signal }: AbortController) {
  return fetch(url, { ...normalizeRequestInitForHarmony(request), signal });
}

/** One request and the reading of its answer, under one deadline. Fails with a `CloudSyncError`. */
export function requestWithDeadline<T>(
  url: string,
  request: HttpRequest,
  read: (answer: HttpAnswer) => Promise<T>,
  deadlineMs = DEFAULT_DEADLINE_MS,
): Promise<T> {
  const abort = new AbortController();
  return within(deadlineMs, abort, async () => read(await send(url, request, abort)));
}

/** The answer, whatever its status. Reading its body has a deadline of the same length. */
export async function fetchWithTimeout(
  url: string,
  request: HttpRequest = {},
  deadlineMs = DEFAULT_DEADLINE_MS,
): Promise<HttpAnswer> {
  const abort = new AbortController();
  const response = await within(deadlineMs, abort, () => send(url, request, abort));
  return {
    ok: response.ok,
    status: response.status,
    headers: response.headers,
    text: () => within(deadlineMs, abort, () => response.text()),
    arrayBuffer: () => within(deadlineMs, abort, () => response.arrayBuffer()),
  };
}

/** Expo's fetch streams a body as the browser's does; React Native's types do not know it. */
interface StreamedAnswer extends HttpAnswer {
  body?: {
    getReader(): { read(): Promise<{ done: true } | { done: false; value: Uint8Array }> };
  } | null;
}

/** The bytes at any address. A body beyond `maxBytes` is given up at once, and answers no bytes. */
export async function download(url: string, maxBytes: number) {
  const abort = new AbortController();
  const step = <T>(work: () => Promise<T>) => within(DEFAULT_DEADLINE_MS, abort, work);
  try {
    const { ok, status, body } = await step<StreamedAnswer>(() => send(url, {}, abort));
    const reader = ok ? body?.getReader() : undefined;
    const chunks: Uint8Array[] = [];
    let length = 0;
    while (reader) {
      const next = await step(() => reader.read());
      if (next.done) break;
      length += next.value.length;
      if (length > maxBytes) return { ok, status };
      chunks.push(next.value);
    }
    return { ok, status, bytes: concatBytes(chunks) };
  } finally {
    abort.abort();
  }
}

/** The answer when it is a success; otherwise fails with the error that it describes. */
export async function accepted(answer: HttpAnswer): Promise<HttpAnswer> {
  if (!answer.ok) throw await readHttpError(answer);
  return answer;
}

/** The JSON value of a successful answer, or undefined for an empty one. */
export async function readJson(answer: HttpAnswer): Promise<unknown> {
  const text = await (await accepted(answer)).text();
  return text ? JSON.parse(text) : undefined;
}

/** Tries a second time after a failure that may have passed. Only for what is safe to repeat. */
export function withOneRetry<T>(attempt: () => Promise<T>): Promise<T> {
  return attempt().catch((failure: unknown) => {
    if (!isRetryableCloudHttpError(failure)) throw failure;
    return attempt();
  });
}

export const NO_CACHE: HttpHeaders = { "cache-control": "no-cache" };

export function authedJson(
  account: CloudAccount,
  method: NonNullable<HttpRequest["method"]>,
  endpoint: string,
  body?: unknown,
  { noCache = false, retryIdempotentWrite = false } = {},
): Promise<unknown> {
  const request = jsonRequest(method, { ...bearer(account), ...(noCache && NO_CACHE) }, body);
  const attempt = () => requestWithDeadline(account.apiBase + endpoint, request, readJson);
  return method === "GET" || retryIdempotentWrite ? withOneRetry(attempt) : attempt();
}
