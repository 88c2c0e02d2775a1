/*
 * Makes the two identifiers that the AI service is given: a key that is derived from a quote, and
 * a device id that is random but remembered.
 */
import { sha256Hex, utf8Bytes } from "@velmora/format";
import { keyValueStore } from "@velmora/platform/keyValueStore";
import { randomUUID } from "@velmora/platform/random";
import { AI_DEVICE_ID_KEY } from "@velmora/storage";
import { AiApiError } from "./errors";

const DEVICE_ID = /^[A-Za-z0-9_-]{8,120}$/;

/** The same quote always gives the same key, so that starting it again never charges again. */
export function buildTaskIdempotencyKey(quoteId: string): string {
  const id = quoteId.trim();
  if (!id) throw new AiApiError("AI 报价标识无效，无法启动任务。", 400, "INVALID_REQUEST");
  // Hashing gives a fixed length whatever the quote id looks like: "ik-" and 40 hex digits, 43
  // characters.
  return `ik-${sha256Hex(utf8Bytes(`velmora-ai-task-start:v1:${id}`)).slice(0, 40)}`;
}

export async function getOrCreateAiDeviceId(): Promise<string> {
  // A failed read counts as no id, and a failed write is ignored, so the caller gets an id either
  // way. The new one has 23 characters and passes the pattern on the next read.
  const stored = await keyValueStore.getItem(AI_DEVICE_ID_KEY).catch(() => null);
  if (stored && DEVICE_ID.test(stored)) return stored;
  const id = `mobile-${randomUUID().replace(/-/g, "").slice(0, 16)}`;
  await keyValueStore.setItem(AI_DEVICE_ID_KEY, id).catch(() => undefined);
  return id;
}
