/*
 * Turns an uploaded text, document or set of pictures into numbered blocks and a report of what
 * could be read. The schema fixes the accepted shapes, `read` picks the extraction by kind, and
 * parseSource derives the report by comparing the page numbers of the blocks with the total.
 * Content that can't be unpacked does not throw here: it yields fewer blocks or none, and the
 * report shows it.
 */
import { inflateSync } from "node:zlib";
import { strFromU8, unzipSync } from "fflate";
import * as v from "valibot";
import { type Image, newId } from "../state";
import type { Block, Source } from "./state";

const PhotoSchema = v.object({
  name: v.string(),
  mimeType: v.picklist(["image/jpeg", "image/png", "image/webp"]),
  dataBase64: v.string(),
  width: v.optional(v.number()),
  height: v.optional(v.number()),
});

export const SourceInputSchema = v.variant("kind", [
  v.object({ kind: v.picklist(["text", "markdown"]), name: v.string(), text: v.string() }),
  v.object({ kind: v.picklist(["docx", "pdf"]), name: v.string(), dataBase64: v.string() }),
  v.object({
    kind: v.literal("images"),
    name: v.string(),
    images: v.pipe(v.array(PhotoSchema), v.minLength(1), v.maxLength(5)),
  }),
]);

type Input = v.InferOutput<typeof SourceInputSchema>;

const bytesOf = (base64: string) => Buffer.from(base64, "base64");
/**
 * Collects the first capture group of each match. The pattern needs the g flag, or matchAll
 * throws.
 */
const groupsOf = (text: string, pattern: RegExp) =>
  Array.from(text.matchAll(pattern), ([, group = ""]) => group);

function orElse<T>(read: () => T, fallback: T): T {
  try {
    return read();
  } catch {
    return fallback;
  }
}

/**
 * A broken archive, or one without the document entry, gives an empty text. Runs within a
 * paragraph are joined without a gap, because one word may be spread over several. The pattern
 * wants a space or ">" right after "w:t", which keeps out longer tag names such as "w:tab".
 */
function docxText(bytes: Buffer): string {
  const xml = orElse(() => unzipSync(bytes)["word/document.xml"], undefined);
  const paragraphs = xml ? strFromU8(xml).split("</w:p>") : [];
  return paragraphs.map((p) => groupsOf(p, /<w:t(?: [^>]*)?>([^<]*)/g).join("")).join("\n");
}

/** Reads literal strings only, and takes the n-th stream that has any for the n-th page. */
function pdfPages(bytes: Buffer): string[] {
  // Latin-1 maps each byte to one character and back, so the compressed streams survive the trip
  // through a string.
  const file = bytes.toString("latin1");
  const texts = groupsOf(file, /stream\r?\n(.*?)endstream/gs)
    .map((stream) => Buffer.from(stream, "latin1"))
    .map((stream) => orElse(() => inflateSync(stream), stream).toString())
    .map((content) => groupsOf(content, /\(([^()]*)\)\s*Tj/g).join("\n"))
    .filter(Boolean);
  // The word boundary keeps "/Type /Pages" from counting as a page. A page with no text left for
  // it gets an empty string, and so is reported as unreadable.
  return Array.from(file.matchAll(/\/Type\s*\/Page\b/g), (_, index) => texts[index] ?? "");
}

function textBlocks(pages: string[], isPaged: boolean): Block[] {
  return pages
    .flatMap((text, index) =>
      text.split("\n").map((line) => ({ text: line.trim(), page: isPaged ? index + 1 : null })),
    )
    .filter(({ text }) => text)
    .map((block, index) => ({
      ...block,
      id: `p_${index + 1}`,
      type: "text",
      paragraph: index + 1,
    }));
}

/**
 * Tested against the first four bytes in hexadecimal; the declared mimeType plays no part.
 */
const PICTURE_SIGNATURE = /^(?:89504e47|ffd8ff|52494646)/;

function read(input: Input): { blocks: Block[]; totalPages: number | null } {
  if ("text" in input) return { blocks: textBlocks([input.text], false), totalPages: null };
  if (input.kind === "images") {
    const blocks = input.images.flatMap(({ name, dataBase64, width, height }, index): Block[] => {
      if (!PICTURE_SIGNATURE.test(bytesOf(dataBase64).toString("hex", 0, 4))) return [];
      // Counts positions in the upload, not accepted pictures. If the first is rejected, the
      // second is still img_2 on page 2, which matches its key in the image map of parseSource.
      const page = index + 1;
      return [
        { id: `img_${page}`, type: "image", text: name, page, paragraph: page, width, height },
      ];
    });
    return { blocks, totalPages: input.images.length };
  }
  const bytes = bytesOf(input.dataBase64);
  // Goes round once more as plain text, so a docx has no pages either.
  if (input.kind === "docx") return read({ ...input, kind: "text", text: docxText(bytes) });
  const pages = pdfPages(bytes);
  return { blocks: textBlocks(pages, true), totalPages: pages.length };
}

export function parseSource(input: Input): { source: Source; images: Map<string, Image> } {
  const { blocks, totalPages } = read(input);
  // Without a page total both page lists stay empty, so such a source is either ready or
  // unreadable, never partial. For three pages with text on the first and third, the lists are [1,
  // 3] and [2], with one warning.
  const pages = Array.from({ length: totalPages ?? 0 }, (_, index) => index + 1);
  const readablePages = pages.filter((page) => blocks.some((block) => block.page === page));
  const unreadablePages = pages.filter((page) => !readablePages.includes(page));
  const status = unreadablePages.length > 0 ? "partial" : "ready";
  const warningOf = (page: number) =>
    input.kind === "images" ? `第 ${page} 张图片无法识别。` : `第 ${page} 页没有可提取的文字。`;
  const photos = input.kind === "images" ? input.images : [];
  return {
    source: {
      id: newId("src"),
      name: input.name,
      kind: input.kind,
      blocks,
      report: {
        status: blocks.length > 0 ? status : "unreadable",
        totalPages,
        readablePages,
        unreadablePages,
        characters: blocks.reduce((sum, { text }) => sum + text.length, 0),
        warnings: unreadablePages.map(warningOf),
      },
      deletedAt: null,
    },
    images: new Map(
      photos.map(({ mimeType, dataBase64 }, index) => [
        `img_${index + 1}`,
        { mimeType, bytes: new Uint8Array(bytesOf(dataBase64)) },
      ]),
    ),
  };
}
