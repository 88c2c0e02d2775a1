export function randomHex(byteCount: number): string {
  const bytes = crypto.getRandomValues(new Uint8Array(byteCount));
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, "0")).join("");
}

type MapPart = "topic" | "sheet" | "relation" | "boundary" | "summary";
type StagePart = "stage" | "route" | "scene" | "block";

/** An id for something inside a document. It is short because every reply repeats it. */
export function newId(kind: MapPart | StagePart): string {
  return `${kind}-${randomHex(7)}`;
}

export function newDocumentId(prefix = "doc"): string {
  return `${prefix}-${randomHex(16)}`;
}
