import type { NodeLink, NodeStyle } from "@velmora/format";

/** The link that the form describes, or undefined while it has no address. */
export function linkFrom(address: string, title: string): NodeLink | undefined {
  const [typed, label] = [address.trim(), title.trim()];
  if (!typed) return undefined;
  const href = /^(https?:\/\/|mailto:)/i.test(typed) ? typed : `https://${typed}`;
  return label ? { href, label } : { href };
}

/** The style with the change applied. A key without a value is left out. */
export function restyled(style: NodeStyle | undefined, change: NodeStyle): NodeStyle {
  return Object.fromEntries(Object.entries({ ...style, ...change }).filter(([, value]) => value));
}

/** A speaker note is stored as typed, and a blank one not at all. */
export function speakerNoteOf(text: string): string | null {
  return text.trim() ? text : null;
}
