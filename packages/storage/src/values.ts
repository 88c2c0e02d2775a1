import * as v from "valibot";

export const TrimmedTextSchema = v.pipe(v.string(), v.trim(), v.nonEmpty());

/** A field that counts as absent when it does not fit. */
export function lenient<Schema extends v.GenericSchema>(schema: Schema) {
  return v.fallback(v.optional(schema), undefined);
}

/** The entries of an untrusted list that fit the schema. */
export function readEach<Output>(
  schema: v.GenericSchema<unknown, Output>,
  list: unknown,
): Output[] {
  return (Array.isArray(list) ? list : []).flatMap((entry) => {
    const result = v.safeParse(schema, entry);
    return result.success ? [result.output] : [];
  });
}

export function compareStrings(a: string, b: string): number {
  if (a === b) return 0;
  return a < b ? -1 : 1;
}

/** At most `length` units from `start`; one fewer where the cut would split a surrogate pair. */
export function sliceWhole(text: string, start: number, length: number): string {
  const end = start + length;
  const splitsPair = (text.codePointAt(end - 1) ?? 0) > 0xffff;
  return text.slice(start, splitsPair ? end - 1 : end);
}
