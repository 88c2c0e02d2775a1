/*
 * Turns pasted text or an uploaded file into a new document in the library and reports what came
 * in. Content is sorted by form: archives go to the package or mind map reader, and text is tried
 * as XML, then JSON, then Markdown. Foreign formats pass through assembleDocument, while the
 * program's own JSON and packages are parsed directly. One context, with its warnings and images,
 * is handed down to the readers and read out for the report once they are done. Size limits are
 * checked between reading and storing.
 */
import {
  base64ToBytes,
  GROUPS_EXTENSION,
  type MarkdownMode,
  type PortableDocument,
  parseJson,
  readGroups,
} from "@velmora/format";
import * as v from "valibot";
import { newDocumentId } from "../documents/ids";
import { parsePortable } from "../documents/portable";
import { outlineOf } from "../export/scope";
import { type Archive, isArchive, openArchive } from "../files/archive";
import { PACKAGE_DOCUMENT, packageAssetPath } from "../files/documentPackage";
import { ImageCollection } from "../files/images";
import { checkLimit } from "../files/limits";
import { unreadable } from "../files/refusal";
import { cleanText, decodeText } from "../files/text";
import { parseXml } from "../files/xml";
import { changing } from "../handler";
import { assembleDocument } from "./assemble";
import { readFreemind } from "./freemind";
import { readMarkdown } from "./markdown";
import { readOpml } from "./opml";
import type { ImportContext } from "./source";
import { Warnings } from "./warnings";
import { readXmind } from "./xmind";

const UNKNOWN_FORMAT =
  "无法识别这个文件。支持 .tessun、.xmind、.mm、.opml、Markdown 和澜栖脑图导出的 JSON。";
const STRUCTURED_NAME = /\.(?:tessun|xmind|mm|opml|json)$/i;
/**
 * Comments may precede a map or opml root, so "<!-- a --><map>" matches, while "<mapping>" does
 * not because a space, slash or bracket must follow the name. HTML and SVG match too, which keeps
 * their markup from being read as Markdown.
 */
const XML_START = /^<(?:\?xml|!DOCTYPE|html|svg|(?:!--(?:(?!-->).)*-->\s*<)*(?:map|opml)[\s/>])/is;

interface Imported {
  format: string;
  document: PortableDocument;
}

function checkSize({ sheets }: PortableDocument): void {
  checkLimit("sheets", sheets.length);
  const topics = sheets.flatMap(({ nodes }) => nodes);
  checkLimit("topics", topics.length);
  // Depth is checked entry by entry, whereas the other limits apply to totals over all sheets.
  for (const { depth } of sheets.flatMap((sheet) => outlineOf(sheet))) checkLimit("levels", depth);
  const relations = sheets.flatMap((sheet) => sheet.relations);
  const groups = sheets.flatMap(({ extensions }) => {
    const { boundaries, summaries } = readGroups(extensions?.[GROUPS_EXTENSION]);
    return [...boundaries, ...summaries];
  });
  // Relations, boundaries and summaries share one allowance: 3, 2 and 1 of them count as 6 marks.
  checkLimit("marks", relations.length + groups.length);
  const texts = [
    ...topics.flatMap(({ title, note }) => [title, note?.text]),
    ...relations.map(({ label }) => label),
    ...groups.map(({ title }) => title),
  ];
  // Absent notes and labels count as empty through the default of text. Length is in UTF-16 units,
  // so an emoji outside the basic plane counts as two or more.
  checkLimit(
    "characters",
    texts.reduce((sum, text = "") => sum + text.length, 0),
  );
}

/** A document of our own keeps its topics' ids, but is a new document on this device. */
function readPortable(value: unknown): PortableDocument {
  return { ...parsePortable(value), documentId: newDocumentId() };
}

function readPackage(archive: Archive, { images, warnings }: ImportContext): PortableDocument {
  const text = decodeText(archive.read(PACKAGE_DOCUMENT) ?? new Uint8Array());
  const document = readPortable(parseJson(text));
  for (const { id, mimeType } of document.assets) {
    // An image that can't be added costs only a warning, and the rest of the document is still
    // imported.
    if (!images.addAs(id, archive.read(packageAssetPath(id)), mimeType)) warnings.add("lostImage");
  }
  return document;
}

function readArchive(archive: Archive, context: ImportContext): Imported {
  // This test comes first, so an archive that holds the package document is never read as xmind,
  // even if it also has a content.json.
  if (archive.names.includes(PACKAGE_DOCUMENT)) {
    return { format: "tessun", document: readPackage(archive, context) };
  }
  if (!archive.names.some((name) => /^content\.(?:json|xml)$/.test(name))) {
    throw unreadable(UNKNOWN_FORMAT);
  }
  return { format: "xmind", document: assembleDocument(readXmind(archive, context), context) };
}

function readXml(text: string, context: ImportContext): Imported {
  const root = parseXml(text);
  if (root.name === "opml") {
    return { format: "opml", document: assembleDocument(readOpml(root, context), context) };
  }
  if (root.name !== "map") throw unreadable(UNKNOWN_FORMAT);
  return { format: "freemind", document: assembleDocument(readFreemind(root, context), context) };
}

interface Source {
  text?: string;
  bytesBase64?: string;
  fileName?: string;
  markdownMode?: MarkdownMode;
}

/** The content tells the format. The name only keeps a damaged file from passing as plain text. */
function readText(written: string, source: Source, context: ImportContext): Imported {
  const text = cleanText(written).replace(/^\ufeff/, "");
  const start = text.trimStart().slice(0, 4096);
  if (!start) throw unreadable("没有可导入的内容。");
  if (XML_START.test(start)) return readXml(text, context);
  // Needs a quoted key right after the brace, as in {"a" or [{"a", so Markdown that opens with a
  // link in brackets isn't taken for JSON.
  if (/^(?:\{|\[\s*\{)\s*"/.test(start)) {
    return { format: "json", document: readPortable(parseJson(text)) };
  }

  const sample = written.slice(0, 4096);
  // A single NUL is enough. Replacement characters must exceed a twentieth of the sample: in 100
  // characters, 5 pass and 6 are refused.
  const isBinary = sample.includes("\0") || sample.split("\ufffd").length > 1 + sample.length / 20;
  // Applies only when no text was passed. A file called plan.json that starts with "# Plan" still
  // gets through as Markdown, because a heading or bullet outweighs the name.
  const isMisnamed = source.text === undefined && STRUCTURED_NAME.test(source.fileName ?? "");
  if (isBinary || (isMisnamed && !/^(?:#{1,6}|[-*+]) /.test(start)))
    throw unreadable(UNKNOWN_FORMAT);
  const sheets = readMarkdown(text, source.markdownMode, context);
  return { format: "markdown", document: assembleDocument(sheets, context) };
}

function readSource(source: Source, context: ImportContext): Imported {
  // Bytes win when both are given. An empty base64 string counts as absent, and with no text
  // either, readText refuses the import.
  if (!source.bytesBase64) return readText(source.text ?? "", source, context);
  const bytes = base64ToBytes(source.bytesBase64);
  return isArchive(bytes)
    ? readArchive(openArchive(bytes), context)
    : readText(decodeText(bytes), source, context);
}

/** The names that stand in for a missing one say nothing about the content. */
function titleFromName(fileName = ""): string {
  // Up to two suffixes of letters are dropped: "plan.tessun.json" gives "plan", and
  // "imported-map.json" gives an empty title.
  return fileName.replace(/(?:\.[a-z]+){1,2}$/i, "").replace(/^imported(?:-map)?$/, "");
}

const optionalText = v.optional(v.string());

export const importActions = {
  importContent: changing(
    {
      text: optionalText,
      bytesBase64: optionalText,
      fileName: optionalText,
      markdownMode: v.optional(v.picklist(["headings", "list"])),
    },
    (library, source) => {
      const [warnings, images] = [new Warnings(), new ImageCollection()];
      const name = titleFromName(source.fileName);
      const isTextFile = /\.txt$/i.test(source.fileName ?? "");
      const { format, document } = readSource(source, { name, isTextFile, warnings, images });

      // Must stay ahead of library.create, so that an oversized document is refused before
      // anything is stored.
      checkSize(document);
      const nodeCount = document.sheets.reduce((count, { nodes }) => count + nodes.length, 0);
      library.show(library.create(document));
      const sheetCount = document.sheets.length;
      return {
        nodeId: library.open().sheet.root.id,
        extras: {
          importReport: { format, sheetCount, nodeCount, warnings: warnings.sentences() },
          importedAssets: images.list(),
        },
      };
    },
  ),
};
