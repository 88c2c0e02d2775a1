// An edit changes a topic or two of one record, yet its reply lists every record and every topic.
// So a request may name an earlier reply, and the answer then points into that one's lists.
import type { DocumentNode } from "./document";
import { isRecord } from "./guards";
import type { EngineReply } from "./protocol";
import type { DocumentRecord, DocumentSummary } from "./records";
import { sharedEnds } from "./sharedEnds";

/** The long lists of a reply that both ends hold. */
export interface ReplyBase {
  id: string;
  records: readonly DocumentRecord[];
  summaries: readonly DocumentSummary[];
  nodes: readonly DocumentNode[];
}

/** Stands for the items of the base's list from `start` up to `end`. */
type Run = [start: number, end: number];

/** Nothing for a reply that does not tell the library's state. */
export function baseOf(reply: EngineReply): ReplyBase | undefined {
  if (!reply.summaries && !reply.summariesDelta) return undefined;
  const { id, records, summaries = [], document } = reply;
  return { id, records, summaries, nodes: document?.nodes ?? [] };
}

/** A restore is answered with the records that it brought, so it can be its own base. */
export function baseOfRestore(id: string, records: readonly DocumentRecord[]): ReplyBase {
  return { id, records, summaries: [], nodes: [] };
}

/** Items count as known by their identity, so they must never be changed in place. */
function abridgeList<T>(list: readonly T[], known: readonly T[]): (T | Run)[] {
  const { head, tail } = sharedEnds(list, known);
  const tailStart = known.length - tail;
  const places = new Map(known.slice(head, tailStart).map((item, i) => [item, head + i]));
  const parts: (T | Run)[] = head > 0 ? [[0, head]] : [];
  let run: Run | undefined;
  for (const item of list.slice(head, list.length - tail)) {
    if (run && known[run[1]] === item) run[1]++;
    else {
      const start = places.get(item);
      run = start === undefined ? undefined : [start, start + 1];
      parts.push(run ?? item);
    }
  }
  if (tail > 0) parts.push([tailStart, known.length]);
  return parts;
}

/** What to send in place of the reply, and the stretches of the base's lists that it leaves out. */
export function abridgeReply(reply: EngineReply, base: ReplyBase) {
  const { records, summaries, document } = reply;
  const omitted: object[][] = [];
  const abridge = <T extends object>(list: readonly T[], known: readonly T[]) => {
    const parts = abridgeList(list, known);
    for (const part of parts) if (Array.isArray(part)) omitted.push(known.slice(part[0], part[1]));
    return parts;
  };
  const abridged = {
    ...reply,
    records: abridge(records, base.records),
    summaries: summaries && abridge(summaries, base.summaries),
    document: document && { ...document, nodes: abridge(document.nodes, base.nodes) },
  };
  return { abridged, omitted };
}

function expandList(parts: unknown, known: readonly object[]): unknown {
  if (!Array.isArray(parts) || !parts.some(Array.isArray)) return parts;
  return parts.flatMap((part) => (Array.isArray(part) ? known.slice(part[0], part[1]) : part));
}

/** The whole reply. A message that was not abridged stays as it is. */
export function expandReply(message: Record<string, unknown>, base: ReplyBase): unknown {
  const { records, summaries, document } = message;
  return {
    ...message,
    records: expandList(records, base.records),
    summaries: expandList(summaries, base.summaries),
    document: isRecord(document)
      ? { ...document, nodes: expandList(document.nodes, base.nodes) }
      : document,
  };
}
