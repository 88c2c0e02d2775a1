/*
 * Checks how the transport classifies failures, encodes paths, repeats requests and enforces
 * deadlines. Failing answers are real `Response` objects, so status, content type and body are
 * read as in use. The retry and deadline tests replace the global `fetch`, and the latter also the
 * clock; the hook after each test puts both back.
 */
import { afterEach, describe, expect, test, vi } from "vitest";
import { classifyCloudError, readHttpError } from "./errors";
import { authedJson, fetchWithTimeout, path } from "./transport";

const account = { token: "t", email: "a@b.cn", accountId: "a", apiBase: "https://a.test" };
const EXPIRED = "登录状态已失效，请重新登录。本机文档仍完整保留。";

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

// biome-ignore format: a table
test.each<[number, object | string, kind: string, message: string]>([
  [401, { code: "UNAUTHORIZED", error: "未授权" }, "auth", EXPIRED],
  [401, { error: " 会话已撤销 " }, "auth", "会话已撤销"],
  [401, '{"code":"UNAUTHORIZED"}', "transient", "服务请求未完成（HTTP 401）"],
  [401, { code: "INVALID_CREDENTIALS", error: "密码不正确" }, "transient", "密码不正确"],
  [401, [], "transient", "服务请求未完成（HTTP 401）"],
  [403, {}, "permission", "服务请求未完成（HTTP 403）"],
  [404, "", "permanent", "服务请求未完成（HTTP 404）"],
  [409, { error: "冲突" }, "conflict", "冲突"],
  [429, "", "transient", "服务请求未完成（HTTP 429）"],
  [501, { code: "NOT_IMPLEMENTED", error: "x" }, "permanent", "当前服务尚未启用账户或同步功能，本机文档仍可继续使用。"],
])("HTTP %d with %j is %s", async (status, body, kind, message) => {
  // `Response.json` marks the body as JSON, while a string goes out as plain text. The code
  // UNAUTHORIZED therefore gives "auth" in the first form and stays "transient" in the second.
  const answer =
    typeof body === "string" ? new Response(body, { status }) : Response.json(body, { status });
  expect(await readHttpError(answer)).toMatchObject({ kind, message, status, source: "http" });
});

test("other failures are classified by their wording", () => {
  // The first wording mentions both permission and signing in again, and signing in wins. A bare
  // string is classified too, and 7, which has no wording, is permanent.
  const failures = [new Error("没有权限，请重新登录"), "连接中断", new Error("版本冲突"), 7];
  expect(failures.map(classifyCloudError)).toEqual(["auth", "network", "conflict", "permanent"]);
});

test("an id cannot lead a request to another endpoint", () => {
  expect(path`/v0/documents/${"../me?x#"}/acl`).toBe("/v0/documents/..%2Fme%3Fx%23/acl");
  expect(() => path`/v0/documents/d/shares/${".."}`).toThrow("标识无效");
});

// "<html>" arrives with status 200 and fails in `JSON.parse`; the transport wraps that as a
// network error, so a GET is tried again. A POST is not, since it may already have taken effect.
test.each<["GET" | "POST", first: number | string, requests: number]>([
  ["GET", 503, 2],
  ["GET", "<html>", 2],
  ["GET", 500, 1],
  ["GET", 429, 1],
  ["POST", 503, 1],
])("a %s that is answered %s is sent %d times", async (method, first, requests) => {
  const failed =
    typeof first === "number" ? new Response("", { status: first }) : new Response(first);
  const fetch = vi.fn(async () => Response.json("second")).mockResolvedValueOnce(failed);
  vi.stubGlobal("fetch", fetch);
  const outcome = await authedJson(account, method, "/v0/x").catch(() => "failed");
  expect([fetch.mock.calls.length, outcome]).toEqual([
    requests,
    requests > 1 ? "second" : "failed",
  ]);
});

describe("deadlines", () => {
  // It ignores the abort signal, so the time-out has to come from the deadline itself.
  const never = () => new Promise<never>(() => {});
  // A stream without a source neither delivers nor closes: the status arrives and the body hangs.
  const stalledBody = async () => new Response(new ReadableStream());

  test.each([
    ["no answer", never, () => fetchWithTimeout("https://a.test")],
    ["a stalled JSON body", stalledBody, () => authedJson(account, "POST", "/v0/x")],
    ["a body read later", stalledBody, async () => (await fetchWithTimeout("https://a")).text()],
  ])("%s times out, and the request is aborted", async (_, answer, request) => {
    vi.useFakeTimers();
    const fetch = vi.fn((_url: string, _init: RequestInit) => answer());
    vi.stubGlobal("fetch", fetch);
    // Catching at once turns the failure into a value, so it is not an unhandled rejection while
    // the clock advances.
    const outcome = request().catch((failure: unknown) => failure);
    const signal = fetch.mock.calls[0]?.[1].signal;

    await vi.advanceTimersByTimeAsync(29_999);
    expect(signal?.aborted).toBe(false);
    await vi.advanceTimersByTimeAsync(1);
    expect(await outcome).toMatchObject({ kind: "network", code: "TIMEOUT" });
    expect([signal?.aborted, vi.getTimerCount()]).toEqual([true, 0]);
  });
});
