// A topic's links. `links` is the list that it was created with, or that an earlier build wrote.
// Every link added or removed since has a field of its own, so that such changes merge.
import { type NodeLink, NodeLinkSchema, parseJson } from "@velmora/format";
import * as v from "valibot";
import { type Fields, gather, spread } from "./fields";

/** In place of a rank: the link is in `links`, but was removed. */
const GONE = false;

const LinksSchema = v.array(NodeLinkSchema);

/** Each link is named by its content, and a repeated one also by its number. */
function namesOf(links: readonly NodeLink[]): string[] {
  const counts = new Map<string, number>();
  return links.map(({ href, label }) => {
    const content = JSON.stringify({ href, label });
    const repeat = counts.get(content) ?? 0;
    counts.set(content, repeat + 1);
    return `${repeat}:${content}`;
  });
}

function listedLinks({ links }: Fields): NodeLink[] {
  return links && v.is(LinksSchema, links) ? links : [];
}

/** The ranks of the topic's links by their names, in order. */
function ranksOf(fields: Fields): Map<string, number> {
  const listed = Object.fromEntries(namesOf(listedLinks(fields)).map((name, rank) => [name, rank]));
  const ranks = Object.entries({ ...listed, ...gather("link", fields) }).flatMap(([name, rank]) =>
    typeof rank === "number" ? [[name, rank] as const] : [],
  );
  return new Map(ranks.sort(([, a], [, b]) => a - b));
}

export function readLinks(fields: Fields): NodeLink[] {
  if (!gather("link", fields)) return listedLinks(fields);
  return [...ranksOf(fields).keys()]
    .map((name) => parseJson(name.slice(name.indexOf(":") + 1)))
    .filter((link) => v.is(NodeLinkSchema, link));
}

/** The writes that lead to the given list. Links that stay in their order are not written. */
export function linksUpdate(fields: Fields, links: readonly NodeLink[]): Fields {
  const ranks = ranksOf(fields);
  const names = namesOf(links);
  const listed = new Set(namesOf(listedLinks(fields)));
  const writes: Record<string, unknown> = {};
  let kept = 0;
  for (const name of ranks.keys()) {
    if (name === names[kept]) kept++;
    else writes[name] = listed.has(name) ? GONE : undefined;
  }
  let rank = Math.max(-1, ...ranks.values());
  for (const name of names.slice(kept)) writes[name] = ++rank;
  return spread("link", writes);
}
