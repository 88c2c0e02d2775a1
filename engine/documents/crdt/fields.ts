import { isRecord } from "@velmora/format";

/** What one item of a document holds. Each key merges on its own; an unset key is absent. */
export type Fields = Readonly<Record<string, unknown>>;

/** These merge by what was changed in them. Of any other field, the last write wins. */
export const TEXT_FIELDS: readonly string[] = ["title", "note", "speakerNote"];

export const isTextField = (name: string) => TEXT_FIELDS.includes(name);

export const extensionField = (namespace: string) => `ext:${namespace}`;

/** Set on a deleted item: how many operations the document held at that time. */
export const REMOVED = "removed";
/** Set on an item whose insertion was undone: the `fingerprint` of what was inserted. */
export const WITHDRAWN = "withdrawn";

/** JSON with sorted keys, so that equal values give equal texts. */
function canonicalJson(value: unknown): string | undefined {
  return JSON.stringify(value, (_, part) =>
    isRecord(part)
      ? Object.fromEntries(Object.entries(part).sort(([a], [b]) => (a < b ? -1 : 1)))
      : part,
  );
}

export function sameValue(a: unknown, b: unknown): boolean {
  return a === b || canonicalJson(a) === canonicalJson(b);
}

/**
 * Fields are never changed in place, so what is derived from them can be kept. A caller that has
 * the result already, from equal fields, hands it in as `known`.
 */
export function cached<T>(derive: (fields: Fields) => T): (fields: Fields, known?: T) => T {
  const results = new WeakMap<Fields, T>();
  return (fields, known) => {
    let result = results.get(fields);
    if (result === undefined) {
      result = known ?? derive(fields);
      results.set(fields, result);
    }
    return result;
  };
}

/** FNV-1a. */
export function hashOf(text: string): number {
  let hash = 0x811c9dc5;
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 0x01000193);
  return hash >>> 0;
}

/** A hash that tells whether an item still holds what it was inserted with. */
export const fingerprint = cached((fields) =>
  hashOf(canonicalJson({ ...fields, [WITHDRAWN]: undefined }) ?? ""),
);

/** Spreads a record over one field per member, such as "style:color". */
export function spread(prefix: string, members: object | null | undefined): Fields {
  return Object.fromEntries(
    Object.entries(members ?? {}).map(([name, value]) => [`${prefix}:${name}`, value]),
  );
}

/** The record that `spread` took apart, or undefined when it has no members. */
export function gather(prefix: string, fields: Fields): Record<string, unknown> | undefined {
  const start = `${prefix}:`;
  const names = Object.keys(fields).filter((name) => name.startsWith(start));
  if (names.length === 0) return undefined;
  return Object.fromEntries(names.sort().map((name) => [name.slice(start.length), fields[name]]));
}

export function textOf(value: unknown): string {
  return typeof value === "string" ? value : "";
}
