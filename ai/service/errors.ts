import { CloudSyncError } from "@/cloud/service/errors";

const CREDIT_WORDINGS: readonly (readonly [RegExp, string])[] = [
  [/(可用|剩余|扣除|计算)积分/g, "$1点数"],
  [/消耗\s*积分/g, "消耗点数"],
  [/积分/g, "点"],
];

/** The service has its own word for credits. Users only ever see ours. */
export function normalizeAiTerminology(text: string): string {
  return CREDIT_WORDINGS.reduce((result, [theirs, ours]) => result.replace(theirs, ours), text);
}

export const INSUFFICIENT_CREDITS_MESSAGE = "可用点数不足，本次任务尚未启动。";

/** A refusal by the AI service, or an answer that cannot be used. Never a failed sign-in. */
export class AiApiError extends Error {
  override readonly name = "AiApiError";
  readonly status: number;
  readonly code: string | undefined;

  constructor(message: string, status = 0, code?: string) {
    super(normalizeAiTerminology(message));
    this.status = status;
    this.code = code;
  }
}

/** The task is over, and asking for its draft again would give nothing better. */
export class NoUsableDraft extends Error {}

export class AiTaskAbortedError extends Error {
  override readonly name = "AbortError";

  constructor(message = "已停止等待当前 AI 任务。") {
    super(message);
  }
}

export function isAiAbortError(error: unknown): boolean {
  return error instanceof Error && error.name === "AbortError";
}

export function signInExpiredError(status: number, code = "UNAUTHORIZED"): CloudSyncError {
  const message = "登录状态已失效，请重新登录后继续使用 AI 功能。";
  return new CloudSyncError(message, { kind: "auth", source: "http", status, code });
}

export function isSignInFailure(error: unknown): error is CloudSyncError {
  return error instanceof CloudSyncError && error.kind === "auth";
}

/** The answer was lost or cannot be used, so nobody knows what the service has done. */
export function isInDoubt(error: unknown): boolean {
  if (error instanceof AiApiError) return !isFinalRefusal(error);
  return error instanceof CloudSyncError && error.kind === "network";
}

/** The service said no and will say so again. After any other failure the request may have worked. */
export function isFinalRefusal(error: unknown): error is AiApiError {
  if (!(error instanceof AiApiError)) return false;
  return error.status >= 400 && error.status < 500 && ![408, 429].includes(error.status);
}
