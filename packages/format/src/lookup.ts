/** Looks up an id from outside, which may be a name like "constructor" that every object has. */
export function ownValue<T>(map: Readonly<Record<string, T>>, key: string): T | undefined {
  return Object.hasOwn(map, key) ? map[key] : undefined;
}

export function withoutKey<T>(map: Readonly<Record<string, T>>, key: string): Record<string, T> {
  return Object.fromEntries(Object.entries(map).filter(([name]) => name !== key));
}

export const idsOf = (items: readonly { id: string }[]) => new Set(items.map(({ id }) => id));

export function findById<Item extends { id: string }>(
  items: readonly Item[] | null | undefined,
  id: string,
) {
  return items?.find((item) => item.id === id);
}
