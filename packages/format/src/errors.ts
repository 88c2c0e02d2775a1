/**
 * Fixes the closed list of failure codes and the error class that carries one of them beside a
 * message and optional details. The code type is derived from the list, so a new code needs only a
 * new entry there. At the catching end, `messageOf` turns whatever was thrown into a text to show.
 */
const ENGINE_ERROR_CODES = [
  "FORMAT_INVALID",
  "FORMAT_VERSION_UNSUPPORTED",
  "DUPLICATE_ID",
  "NODE_NOT_FOUND",
  "SHEET_NOT_FOUND",
  "ROOT_IMMUTABLE",
  "CYCLE",
  "INVALID_PLACEMENT",
  "COMMAND_REJECTED",
  "CANCEL_NOT_SAFE",
  "STORAGE_WRITE_FAILED",
  "UNAUTHORIZED",
  "FORBIDDEN",
  "PROTOCOL_INCOMPATIBLE",
  "UPDATE_INVALID",
  "VERSION_CONFLICT",
  "RECOVERY_REQUIRED",
  "SESSION_RELOAD_REQUIRED",
  "HISTORY_CAPACITY",
  "QUOTA_EXCEEDED",
  "AI_STORAGE_CAPACITY",
  "AI_STORAGE_RECORD_LIMIT",
  "TEMPORARY_FAILURE",
  "NOT_IMPLEMENTED",
  "PRIVATE_SCOPE",
] as const;

export type EngineErrorCode = (typeof ENGINE_ERROR_CODES)[number];

/** The engine's one error type. Its message is a sentence for the user; the code stays in the page. */
export class TessunError extends Error {
  override readonly name = "TessunError";
  readonly code: EngineErrorCode;
  readonly details: unknown;

  constructor(code: EngineErrorCode, message: string, details?: unknown) {
    super(message);
    this.code = code;
    this.details = details;
  }
}

/**
 * Anything can be thrown, so a value that is no `Error`, such as a plain string, gives the
 * fallback instead of its own text.
 */
export function messageOf(failure: unknown, fallback = "操作未完成，请重试。"): string {
  return failure instanceof Error ? failure.message : fallback;
}
