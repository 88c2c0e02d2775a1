import { type ContentSearchHit, resolveEffectiveDocumentTitle } from "@velmora/format";
import { stripInlineMarkdownText, stripMarkdownText } from "@velmora/markdown";
import type { Sheet } from "./content";
import type { TopicData } from "./crdt/items";
import type { Library, ReadableDocument } from "./Library";

const MAX_HITS = 60;
const CHARACTERS_BEFORE = 16;
const CHARACTERS_AFTER = 48;

/** The match with a little of what surrounds it, on one line. */
function snippetOf(text: string, pattern: RegExp): string | undefined {
  const match = pattern.exec(text);
  if (!match) return undefined;
  const start = Math.max(0, match.index - CHARACTERS_BEFORE);
  const end = match.index + match[0].length + CHARACTERS_AFTER;
  const excerpt = text
    .slice(start, end)
    .replace(/^[\uDC00-\uDFFF]|[\uD800-\uDBFF]$/g, "")
    .replace(/\s+/g, " ");
  return `${start > 0 ? "…" : ""}${excerpt.trim()}${end < text.length ? "…" : ""}`;
}

interface Query {
  pattern: RegExp;
  /** Finds the words with Markdown's marks and addresses between their letters as well. */
  marked: RegExp;
}

/** More is pasted, and would be slow to look for letter by letter. */
const MOST_LETTERS = 200;
const MARK = /[*_~`$\\[\]]/;
/** A bracket can only be read in one way, or a search could take for ever. */
const ADDRESS = "\\((?:[^()]|\\([^()]*\\))*\\)|\\[[^[\\]]*\\]";
const BETWEEN = `(?:[*_~\`$\\\\[]|!(?=\\[)|\\](?:${ADDRESS}|(?![([])))*`;

function readQuery(words: string): Query {
  const letters = [...words].map((letter) => letter.replace(/[\\^$.*+?()[\]{}|]/, "\\$&"));
  const patternOf = (source: string) => new RegExp(source.replaceAll(" ", "\\s+"), "iu");
  const isText = letters.length <= MOST_LETTERS && !MARK.test(words);
  return {
    pattern: patternOf(letters.join("")),
    marked: patternOf(letters.join(isText ? BETWEEN : "")),
  };
}

/** From the note as it reads, unless the match is in what its Markdown hides, such as an address. */
function noteSnippetOf({ note }: TopicData, { pattern, marked }: Query): string | undefined {
  const source = note && snippetOf(note.text, pattern);
  // To read a note's marks takes far longer than to search it.
  if (!note || note.format === "plain" || !(source || marked.test(note.text))) return source;
  return snippetOf(stripMarkdownText(note.text), pattern) ?? source;
}

function* hitsIn({ record, content, summary }: ReadableDocument, query: Query, lastSheetId = "") {
  const documentTitle = resolveEffectiveDocumentTitle(content.title, summary.rootTitle);
  const isLast = ({ id }: Sheet) => Number(id === lastSheetId);
  for (const sheet of [...content.sheets].sort((a, b) => isLast(a) - isLast(b))) {
    for (const topic of sheet.topics.values()) {
      const title = stripInlineMarkdownText(topic.data.title);
      // The first root stands for the document, so a match in the document's title leads there.
      const shownTitle = topic === content.sheets[0].root ? documentTitle : "";
      const snippet =
        noteSnippetOf(topic.data, query) ??
        (title === shownTitle ? undefined : snippetOf(title, query.pattern)) ??
        (query.pattern.test(shownTitle) ? "" : undefined);
      if (snippet === undefined) continue;
      yield {
        documentId: record.id,
        documentTitle,
        sheetId: sheet.id,
        sheetTitle: sheet.title,
        nodeId: topic.id,
        nodeTitle: title,
        snippet,
      } satisfies ContentSearchHit;
    }
  }
}

/**
 * The open document comes first, since the editor's find relies on it, and there the shown sheet
 * comes last; then the newest. A match that only repeats a document's title has no snippet. The
 * library shows it anyway, so it does not use up the search.
 */
export function searchLibrary(library: Library, query: string, skipIds: readonly string[]) {
  const searchHits: ContentSearchHit[] = [];
  const words = query.trim().replace(/\s+/g, " ");
  const wanted = readQuery(words);
  const shownSheetId = library.openId && library.open().sheet.id;
  const rank = ({ record }: ReadableDocument) =>
    record.id === library.openId ? Number.MAX_SAFE_INTEGER : record.updatedAt;

  let counted = 0;
  const searched = library.readable().filter(({ record }) => !skipIds.includes(record.id));
  for (const document of words ? searched.sort((a, b) => rank(b) - rank(a)) : []) {
    for (const hit of hitsIn(document, wanted, shownSheetId)) {
      if (hit.snippet && ++counted > MAX_HITS) return { searchHits, searchTruncated: true };
      searchHits.push(hit);
    }
  }
  return { searchHits, searchTruncated: false };
}
