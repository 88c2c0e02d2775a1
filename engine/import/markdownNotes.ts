// What stands under a topic of a Markdown text, as its note and its links.
import { LINK_PATTERN, type NodeLink } from "@velmora/format";
import { type Definitions, readPortableNote, withDefinitions } from "@velmora/markdown";
import type { Line } from "./markdownLines";
import type { SourceTopic } from "./source";

const LINK_LINE = /^\[(.*)\]\(<?([^\s<>]+)>?\)$/s;

/** The link that is all of a line. A sentence with several stays a sentence. */
function linkOf({ kind, text }: Line): NodeLink | undefined {
  if (kind !== "text" || text.indexOf("](") !== text.lastIndexOf("](")) return undefined;
  const [, label, href = ""] = LINK_LINE.exec(text) ?? [];
  if (!LINK_PATTERN.test(href)) return undefined;
  return label && label !== href ? { href, label } : { href };
}

/** The links that stand on lines of their own. One between the lines of a sentence belongs to it. */
function linksIn(body: Line[]): Map<Line, NodeLink> {
  const links = new Map(
    body.flatMap((line): [Line, NodeLink][] => {
      const link = linkOf(line);
      return link ? [[line, link]] : [];
    }),
  );
  const isProse = (line: Line | undefined) =>
    line?.kind === "text" && line.text && !links.has(line);
  for (const [at, line] of body.entries()) {
    if (links.has(line) && (isProse(body[at - 1]) || isProse(body[at + 1]))) links.delete(line);
  }
  return links;
}

/** A rule between two parts of a text has nothing to divide in the note of either. */
function withoutOuterRules(lines: Line[]): Line[] {
  const content = lines.filter(({ text, isRule }) => text && !isRule);
  const [first, last] = [content[0], content.at(-1)];
  return first && last ? lines.slice(lines.indexOf(first), lines.lastIndexOf(last) + 1) : [];
}

/** Gives a topic the lines under it. A note that is quoted throughout was quoted only to set it apart. */
export function addBody(topic: SourceTopic, body: Line[], definitions: Definitions): void {
  const links = linksIn(body);
  topic.links = [...topic.links, ...links.values()];
  const lines = withoutOuterRules(body.filter((line) => !links.has(line)));
  const filled = lines.filter(({ text }) => text);
  if (filled.length === 0) return;

  const quoted = filled.every(({ text }) => text.startsWith(">"));
  const isIndentedCode = filled[0]?.kind === "code" && !filled[0].startsBlock;
  const least = filled.reduce((least, { indent }) => Math.min(least, indent), Infinity);
  const margin = isIndentedCode ? Math.max(0, least - 4) : least;
  const written = lines.map(({ text, indent }) =>
    quoted ? text.replace(/^> ?/, "") : " ".repeat(Math.max(0, indent - margin)) + text,
  );
  topic.note.push(withDefinitions(readPortableNote(written.join("\n")), definitions));
  topic.noteFormat = "markdown";
}
