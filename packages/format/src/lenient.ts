import * as v from "valibot";
import { isRecord } from "./guards";

// Schemas for data in which a wrong value counts as absent and a wrong entry is skipped.

export const NonEmptyText = v.pipe(v.string(), v.minLength(1));

export const TrimmedText = v.pipe(v.string(), v.trim(), v.nonEmpty());

export const FiniteNumber = v.pipe(v.number(), v.finite());

/** Any JSON object, passed through unread. */
export const JsonObject = v.custom<Record<string, unknown>>(isRecord);

/** True only for the value `true`. */
export const Flag = v.fallback(v.boolean(), false);

export function orAbsent<Schema extends v.GenericSchema>(schema: Schema) {
  return v.fallback(v.optional(schema), undefined);
}

export function orNull<Schema extends v.GenericSchema>(schema: Schema) {
  return v.fallback(v.nullable(schema), null);
}

export function readAs<T>(schema: v.GenericSchema<unknown, T>, value: unknown): T | undefined {
  const result = v.safeParse(schema, value);
  return result.success ? result.output : undefined;
}

/** The entries of a list that fit the schema; none for a value that is no list. */
export function readEach<T>(schema: v.GenericSchema<unknown, T>, list: unknown): T[] {
  if (!Array.isArray(list)) return [];
  return list.map((entry) => readAs(schema, entry)).filter((entry) => entry !== undefined);
}

/** The members of an object whose values fit the schema; none for a value that is no object. */
export function readMembers<T>(schema: v.GenericSchema<unknown, T>, object: unknown) {
  return Object.entries(isRecord(object) ? object : {}).flatMap(([key, value]): [string, T][] => {
    const member = readAs(schema, value);
    return member === undefined ? [] : [[key, member]];
  });
}
