import { isRecord, parseJson, readAs } from "@velmora/format";
import type * as v from "valibot";
import { hasHttpStatus } from "./errors";
import { accepted, fetchWithTimeout, type HttpRequest } from "./transport";

/** The answer as the schema reads it. An answer of another shape fails with `complaint`. */
export function expectAnswer<T>(
  schema: v.GenericSchema<unknown, T>,
  answer: unknown,
  complaint: string,
): T {
  const value = readAs(schema, answer);
  if (value === undefined) throw new Error(complaint);
  return value;
}

export function memberOf(answer: unknown, name: string): unknown {
  return isRecord(answer) ? answer[name] : undefined;
}

/** One request. A success that is not JSON reads as undefined, which is no call's right shape. */
export async function fetchJson(url: string, request?: HttpRequest): Promise<unknown> {
  const answer = await accepted(await fetchWithTimeout(url, request));
  return parseJson(await answer.text());
}

/** How a service says that it lacks an optional feature. */
export const NOT_OFFERED = [404, 501];

/** A `catch` handler for the statuses that are a result and not a failure. */
export function onStatus<T>(statuses: readonly number[], result: T) {
  return (failure: unknown): T => {
    if (hasHttpStatus(failure, statuses)) return result;
    throw failure;
  };
}
