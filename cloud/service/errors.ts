import { isRecord, parseJson } from "@velmora/format";

export type CloudErrorKind =
  "network" | "auth" | "permission" | "conflict" | "transient" | "permanent";

interface CloudErrorDetails {
  kind: CloudErrorKind;
  status?: number;
  code?: string;
  source?: "http" | "ws";
  cause?: unknown;
}

/** The one error type of cloud traffic. Its message is for the user, its kind for the caller. */
export class CloudSyncError extends Error {
  override readonly name = "CloudSyncError";
  readonly kind: CloudErrorKind;
  readonly status: number | undefined;
  readonly code: string | undefined;
  readonly source: "http" | "ws" | undefined;

  constructor(message: string, { kind, status, code, source, cause }: CloudErrorDetails) {
    super(message, cause === undefined ? undefined : { cause });
    this.kind = kind;
    this.status = status;
    this.code = code;
    this.source = source;
  }
}

/** Whether the service answered with one of these statuses. */
export function hasHttpStatus(failure: unknown, statuses: readonly number[]): boolean {
  return failure instanceof CloudSyncError && statuses.some((status) => status === failure.status);
}

/** Whether the same request may well succeed when sent again at once. */
export function isRetryableCloudHttpError(failure: unknown): boolean {
  if (failure instanceof CloudSyncError && failure.kind === "network") return true;
  return hasHttpStatus(failure, [408, 502, 503, 504]);
}

const KINDS_BY_WORDING: readonly (readonly [CloudErrorKind, RegExp])[] = [
  ["auth", /登录状态已失效|登录已失效|登录已过期|会话已失效|需要有效会话|未授权|重新登录/],
  ["permission", /只读权限|没有权限/],
  ["conflict", /前置修改|版本冲突/],
  ["network", /无法连接|超时|连接中断|network|Failed to fetch/],
];

export function classifyCloudError(failure: unknown): CloudErrorKind {
  if (failure instanceof CloudSyncError) return failure.kind;
  const text = failure instanceof Error ? failure.message : failure;
  if (typeof text !== "string") return "permanent";
  return KINDS_BY_WORDING.find(([, wording]) => wording.test(text))?.[0] ?? "permanent";
}

/** The "content-type" header without its parameters. */
export function mediaTypeOf({ headers }: Pick<Response, "headers">): string {
  return headers.get("content-type")?.split(";")[0]?.trim() ?? "";
}

/** The trimmed text, or nothing for a blank or another type. */
export function nonBlank(value: unknown): string | undefined {
  return (typeof value === "string" && value.trim()) || undefined;
}

function kindOfStatus(status: number): CloudErrorKind {
  if (status === 403) return "permission";
  if (status === 409) return "conflict";
  return [401, 408, 429].includes(status) || status >= 500 ? "transient" : "permanent";
}

/** What the user is told when the service refuses the sign-in. It often says no more than "no". */
export const signInRefusal = (said?: string) =>
  said && said !== "未授权" ? said : "登录状态已失效，请重新登录。本机文档仍完整保留。";

/** The error that a failed answer describes. Never fails itself. */
export async function readHttpError(
  answer: Pick<Response, "status" | "headers" | "text">,
): Promise<CloudSyncError> {
  const { status } = answer;
  const parsed = parseJson(await answer.text().catch(() => ""));
  const body = isRecord(parsed) ? parsed : undefined;
  const code = nonBlank(body?.code);
  const said = nonBlank(body?.error);
  const error = (kind: CloudErrorKind, message: string) =>
    new CloudSyncError(message, { kind, status, code, source: "http" });

  if (code === "NOT_IMPLEMENTED") {
    return error("permanent", "当前服务尚未启用账户或同步功能，本机文档仍可继续使用。");
  }

  // Captive portals and gateways answer 401 too. Only the service's own refusal ends a sign-in.
  const fromService = body && ["", "application/json"].includes(mediaTypeOf(answer).toLowerCase());
  if (status === 401 && fromService && (code ?? "UNAUTHORIZED") === "UNAUTHORIZED") {
    return error("auth", signInRefusal(said));
  }
  return error(kindOfStatus(status), said ?? `服务请求未完成（HTTP ${status}）`);
}
