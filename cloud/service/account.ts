/*
 * Carries out account actions by checking the input locally, sending one request to the service
 * and validating the answer before returning it. Calls made without a session take a typed base
 * address and normalise it, while signed-in calls take the base and token from a `CloudAccount`.
 * Registration, login and password change all end in `parseSessionResponse`, which builds the
 * account that the caller must use from then on. Local checks throw before any request is made.
 * Sign-out and the session check absorb failures instead of passing them on.
 */
import { Flag, NonEmptyText, orNull, readEach } from "@velmora/format";
import type {
  AccountClosureRequest,
  AccountClosureStatus,
  CloudAccount,
  CloudDeviceSession,
  CloudPasswordResetForm,
  CloudRegistrationForm,
} from "@velmora/model";
import { requestAgent } from "@velmora/platform/requestAgent";
import { normalizeApiBase } from "@velmora/storage";
import * as v from "valibot";
import { expectAnswer, fetchJson, memberOf, NOT_OFFERED, onStatus } from "./answers";
import { classifyCloudError } from "./errors";
import {
  authedJson,
  bearer,
  fetchWithTimeout,
  jsonRequest,
  NO_CACHE,
  path,
  readJson,
  requestWithDeadline,
} from "./transport";

const SESSION_CHECK_DEADLINE_MS = 18_000;

function assertValidEmail(typed: string): string {
  const email = typed.trim();
  if (email.length > 254 || !/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email)) {
    throw new Error("请填写有效的邮箱地址。");
  }
  return email;
}

/**
 * Both limits are inclusive and count UTF-16 units. Nothing is trimmed, so spaces at the ends are
 * part of the password.
 */
function assertValidPassword(password: string): void {
  if (password.length < 6 || password.length > 128) throw new Error("密码长度须为 6–128 个字符。");
}

/**
 * The id only has to be non-blank, but the code must be exactly six ASCII digits as given: "
 * 123456" fails. The caller supplies the complaint because registration and reset word it
 * differently.
 */
function assertCodeEntered(requestId: string, code: string, complaint: string): void {
  if (!requestId.trim() || !/^[0-9]{6}$/.test(code)) throw new Error(complaint);
}

/**
 * Sends no bearer header, because these calls are made without a session.
 */
const postAnonymously = (url: string, body: object) =>
  fetchJson(url, jsonRequest("POST", requestAgent(), body));

const SessionSchema = v.object({
  token: NonEmptyText,
  account: v.object({ id: NonEmptyText, email: NonEmptyText }),
});

/**
 * The email is the one the service reports, not the one typed. The base comes from the caller, as
 * the answer's schema has no such field.
 */
function parseSessionResponse(apiBase: string, answer: unknown): CloudAccount {
  const { token, account } = expectAnswer(SessionSchema, answer, "账户服务返回格式无效，请重试。");
  return { token, email: account.email, accountId: account.id, apiBase };
}

/**
 * The checks run in the order address, email, password, and the first to fail decides the message.
 * With "a.test" and two empty strings the user hears about the address.
 */
export async function loginCloudAccount(baseText: string, typedEmail: string, password: string) {
  const base = normalizeApiBase(baseText);
  const email = assertValidEmail(typedEmail);
  assertValidPassword(password);
  const answer = await postAnonymously(`${base}/v0/sessions`, { email, password });
  return parseSessionResponse(base, answer);
}

/** Never fails: the device signs out whether or not the service hears of it. */
export async function logoutCloudAccount(account: CloudAccount): Promise<void> {
  const request = jsonRequest("DELETE", bearer(account));
  // The answer's status is not examined here, so a refused sign-out ends as quietly as a broken
  // connection.
  await fetchWithTimeout(`${account.apiBase}/v0/sessions`, request).catch(() => undefined);
}

export async function registerCloudAccount(baseText: string, form: CloudRegistrationForm) {
  const { password, registrationId, verificationCode } = form;
  const base = normalizeApiBase(baseText);
  const email = assertValidEmail(form.email);
  assertValidPassword(password);
  assertCodeEntered(registrationId, verificationCode, "请先获取并填写 6 位邮箱验证码。");
  // The body is put together by hand instead of passing `form` on, so that the trimmed email is
  // what goes out.
  const body = { email, password, registrationId, verificationCode };
  return parseSessionResponse(base, await postAnonymously(`${base}/v0/accounts`, body));
}

const codeTiming = { expiresAt: v.string(), retryAfterSeconds: v.number() };

/**
 * This function is not async, so a bad address or email throws at once. Both callers run it inside
 * an async function, which turns that into a rejected promise.
 */
function requestEmailCode(baseText: string, endpoint: string, email: string) {
  return postAnonymously(normalizeApiBase(baseText) + endpoint, { email: assertValidEmail(email) });
}

export async function requestCloudRegistrationCode(baseText: string, email: string) {
  return expectAnswer(
    v.object({ registrationId: NonEmptyText, ...codeTiming }),
    await requestEmailCode(baseText, "/v0/accounts/email-code", email),
    "验证码发送响应无效，请稍后重试。",
  );
}

export async function requestCloudPasswordResetCode(baseText: string, email: string) {
  return expectAnswer(
    v.object({ resetId: NonEmptyText, ...codeTiming }),
    await requestEmailCode(baseText, "/v0/password-reset/email-code", email),
    "重置验证码响应无效，请稍后重试。",
  );
}

/**
 * Yields no session: the user has to sign in afterwards with the new password.
 */
export async function resetCloudAccountPassword(baseText: string, form: CloudPasswordResetForm) {
  const { resetId, verificationCode, newPassword } = form;
  const base = normalizeApiBase(baseText);
  const email = assertValidEmail(form.email);
  assertValidPassword(newPassword);
  assertCodeEntered(resetId, verificationCode, "请填写收到的 6 位邮箱验证码。");
  const body = { email, resetId, verificationCode, newPassword };
  await postAnonymously(`${base}/v0/password-reset`, body);
}

/** The account with its new token. */
export async function changeCloudAccountPassword(
  account: CloudAccount,
  currentPassword: string,
  newPassword: string,
): Promise<CloudAccount> {
  // The current password gets the same length check, so one that is too short fails without a
  // request. The comparison below is exact, including case and spaces.
  assertValidPassword(currentPassword);
  assertValidPassword(newPassword);
  if (currentPassword === newPassword) throw new Error("新密码不能与当前密码相同。");
  const headers = { ...requestAgent(), ...bearer(account) };
  const request = jsonRequest("POST", headers, { currentPassword, newPassword });
  const answer = await fetchJson(`${account.apiBase}/v0/me/password`, request);
  return parseSessionResponse(account.apiBase, answer);
}

/** Never fails. Only the service's own refusal of the token counts as "expired". */
export async function verifyCloudSession(
  account: CloudAccount,
): Promise<"valid" | "expired" | "unreachable"> {
  try {
    const answer = await requestWithDeadline(
      `${account.apiBase}/v0/me`,
      { headers: bearer(account) },
      readJson,
      SESSION_CHECK_DEADLINE_MS,
    );
    // `memberOf` gives undefined for a missing step instead of throwing. An answer of the wrong
    // shape therefore matches no account id and ends as "unreachable".
    const id = memberOf(memberOf(answer, "account"), "id");
    return id === account.accountId ? "valid" : "unreachable";
  } catch (failure) {
    // Only the "auth" kind may end the sign-in. Widening this test would report a session as
    // expired over a mere network or service failure.
    return classifyCloudError(failure) === "auth" ? "expired" : "unreachable";
  }
}

const DeviceSessionSchema = v.object({
  id: v.string(),
  createdAt: orNull(v.string()),
  expiresAt: v.string(),
  userAgent: orNull(v.string()),
  current: Flag,
});

export function fetchCloudDeviceSessions(
  account: CloudAccount,
): Promise<{ supported: boolean; sessions: CloudDeviceSession[] }> {
  const headers = { ...bearer(account), ...NO_CACHE };
  // The failure handler is the second argument of `then`, so it sees only failures of the request.
  // The format error thrown in the first handler goes straight to the caller.
  return fetchJson(`${account.apiBase}/v0/sessions`, { headers }).then(
    (answer) => {
      const sessions = memberOf(answer, "sessions");
      if (!Array.isArray(sessions)) throw new Error("登录设备列表响应格式无效。");
      return { supported: true, sessions: readEach(DeviceSessionSchema, sessions) };
    },
    onStatus(NOT_OFFERED, { supported: false, sessions: [] }),
  );
}

export async function revokeCloudDeviceSession(account: CloudAccount, sessionId: string) {
  await authedJson(account, "DELETE", path`/v0/sessions/${sessionId}`);
}

/** How many devices were signed out. */
export async function revokeOtherCloudDeviceSessions(account: CloudAccount): Promise<number> {
  const answer = await authedJson(account, "DELETE", "/v0/sessions/others");
  const count = memberOf(answer, "revokedCount");
  // A missing or non-numeric count also reads as 0, so 0 does not prove that no device was signed
  // out.
  return typeof count === "number" ? count : 0;
}

/**
 * An `error` that is not a string becomes empty text, whereas a `state` outside the three listed
 * makes the whole answer invalid.
 */
const ClosureSchema = v.object({
  state: v.picklist(["ready", "closing", "closed"]),
  supported: Flag,
  requiresPassword: Flag,
  error: v.fallback(v.string(), ""),
  ownedDocuments: v.optional(v.unknown()),
});

const OwnedDocumentSchema = v.object({
  id: v.string(),
  title: v.string(),
  otherOwners: v.number(),
  trashed: Flag,
  purgePending: Flag,
});

/** Closes the account when given a request; without one it only asks what closing would mean. */
export async function requestCloudAccountClosure(
  account: CloudAccount,
  request?: AccountClosureRequest & { stageAuthorTokens?: readonly string[] },
): Promise<AccountClosureStatus> {
  // Whether `body` exists decides the method below: undefined means a GET that only asks, an
  // object means a POST that closes. The email is trimmed, but the password is sent as typed.
  const body = request && {
    email: request.email.trim(),
    currentPassword: request.currentPassword,
    acknowledge: request.acknowledge,
    stageAuthorTokens: request.stageAuthorTokens ?? [],
  };
  const { state, supported, requiresPassword, error, ownedDocuments } = expectAnswer(
    ClosureSchema,
    await authedJson(account, body ? "POST" : "GET", "/v0/account-closure", body),
    "无法核对账号注销状态，请稍后重试。",
  );
  return {
    state,
    supported: supported || state !== "ready",
    requiresPassword,
    message: error,
    ownedDocuments: state === "ready" ? readEach(OwnedDocumentSchema, ownedDocuments) : [],
  };
}
