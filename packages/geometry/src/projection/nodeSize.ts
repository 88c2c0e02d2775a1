/*
 * Estimates the box of a topic by arithmetic on its title, note and pictures, with nothing
 * rendered. The text is sized first, a row of pictures is added to it, and an optional cap narrows
 * the width last. The cap has to come after the pictures, because they set a least width that it
 * must respect. No state is kept between calls.
 */
import { DEFAULT_IMAGE_LAYOUT, type DocumentNode } from "@velmora/format";
import { advanceOf, textAdvance } from "../textAdvance";

/**
 * The level is chosen by depth: 0, 1, and 2 or deeper. These widths already include the 36 of
 * TEXT.across.
 */
const ROOT = { fontSize: 22, minWidth: 176, maxWidth: 320 };
const BRANCH = { fontSize: 17, minWidth: 128, maxWidth: 280 };
const LEAF = { fontSize: 15, minWidth: 112, maxWidth: 280 };
const TEXT = { across: 36, down: 24, minWrapWidth: 40, lineHeight: 1.5 };
const NOTE = { characters: 48, fontSize: 12, baseWidth: 30, height: 21 };
const IMAGE = { across: 4, down: 10, textGap: 10, minMargins: 80 };
/**
 * The content may neither begin nor end with white space, so "$5 or $10" is no formula. matchAll
 * needs the global flag and works on a copy, so no search position carries over between titles.
 */
const FORMULA = { pattern: /\$([^\s$](?:[^$]*[^\s$])?)\$/g, mostRoom: 240 };
const LINE_FEED = 0x0a;
const DRAWN_IMAGE_TYPES = ["image/png", "image/jpeg", "image/gif", "image/webp"];

export interface NodeSizeOptions {
  assetsById?: ReadonlyMap<string, { mimeType: string }>;
  assetDataUris?: Readonly<Record<string, string>>;
  maxWidthCap?: number;
}

interface Size {
  width: number;
  height: number;
}

/**
 * The order matters. Images go before links, or the link rule would leave the "!" behind. White
 * space is collapsed last, because the rules for headings, quotes and lists need the line starts.
 */
const NOTE_MARKUP: readonly [RegExp, string][] = [
  [/```[\s\S]*?```/g, " "],
  [/!\[[^\]]*\]\([^)]*\)/g, " "],
  [/\[([^\]]*)\]\([^)]*\)/g, "$1"],
  [/`([^`]*)`/g, "$1"],
  [/^#{1,6}\s+/gm, ""],
  [/^[^\S\n]*>\s?/gm, ""],
  [/^[^\S\n]*(?:[-*+]|\d+[.)])\s+/gm, ""],
  [/[*_~]+/g, ""],
  [/\s+/g, " "],
];

/** The beginning of a note as one plain line. */
export function plainNoteSnippet(note: string): string {
  const plain = NOTE_MARKUP.reduce((text, [markup, kept]) => text.replace(markup, kept), note);
  // A character takes at most two UTF-16 units, so 96 units are enough for 48 characters. A pair
  // cut in half here is the 49th or later and is dropped below.
  const start = plain.trim().slice(0, 2 * NOTE.characters);
  return Array.from(start).slice(0, NOTE.characters).join("").trimEnd();
}

export function countNodeImages(
  node: DocumentNode,
  assetsById?: NodeSizeOptions["assetsById"],
  assetDataUris?: NodeSizeOptions["assetDataUris"],
): number {
  if (!node.assetIds?.length) return 0;
  const canBeDrawn = (id: string) => {
    const asset = assetsById?.get(id);
    // A known asset is judged by its type alone, even with no data; data matters only for an id
    // without an entry.
    return asset ? DRAWN_IMAGE_TYPES.includes(asset.mimeType) : Boolean(assetDataUris?.[id]);
  };
  return node.assetIds.filter(canBeDrawn).length;
}

function countLines(title: string, fontSize: number, wrapWidth: number): number {
  let lines = 1;
  let used = 0;
  for (let at = 0; at < title.length; at++) {
    const code = title.charCodeAt(at);
    const advance = code === LINE_FEED ? 0 : advanceOf(code, fontSize);
    if (code === LINE_FEED || used + advance > wrapWidth) {
      lines++;
      // The character that did not fit opens the next line, so its advance is added below.
      used = 0;
    }
    used += advance;
  }
  return lines;
}

const levelOf = (depth: number) => (depth === 0 ? ROOT : depth === 1 ? BRANCH : LEAF);

function textSize(node: DocumentNode, depth: number): Size {
  const { fontSize, minWidth, maxWidth } = levelOf(depth);
  const title = node.title || "无标题";
  const snippet = node.note ? plainNoteSnippet(node.note) : "";
  const noteWidth = snippet ? NOTE.baseWidth + textAdvance(snippet, NOTE.fontSize) : 0;
  const wanted = Math.ceil(Math.max(textAdvance(title, fontSize), noteWidth) + TEXT.across);
  const width = Math.min(maxWidth, Math.max(minWidth, wanted));
  const lines = countLines(title, fontSize, Math.max(TEXT.minWrapWidth, width - TEXT.across));
  // A wrapped title gets half a line extra: two lines at 15 make 2.5 * 22.5 + 24 = 80.25, rounded
  // up to 81.
  const height = Math.ceil((lines > 1 ? lines + 0.5 : 1) * fontSize * TEXT.lineHeight + TEXT.down);
  return { width, height: snippet ? height + NOTE.height : height };
}

function withImages(text: Size, count: number, node: DocumentNode): Size {
  const { position, size, insets } = node.imageLayout ?? DEFAULT_IMAGE_LAYOUT;
  const row = { width: count * (size + IMAGE.across), height: size + IMAGE.down };
  const beside = position === "left" || position === "right";
  // Two pictures of 80 beside a text of 112 take 112 + 168 + 10 = 290. Above or below, pictures
  // and text share the width, so the widest demand wins.
  const width = beside
    ? text.width + row.width + IMAGE.textGap
    : Math.max(text.width, row.width + TEXT.across, size + IMAGE.minMargins);
  const height = beside ? Math.max(text.height, row.height + TEXT.down) : text.height + row.height;
  return {
    width: width + (insets?.left ?? 0) + (insets?.right ?? 0),
    height: height + (insets?.top ?? 0) + (insets?.bottom ?? 0),
  };
}

/** A formula shrinks to the room that it gets, and under the cap a long one would be illegible. */
function narrowestTitle(title: string, depth: number, cap: number): number {
  const { fontSize, minWidth } = levelOf(depth);
  let width = Math.min(cap, minWidth);
  for (const [, tex = ""] of title.matchAll(FORMULA.pattern)) {
    const wanted = Math.ceil(textAdvance(tex, fontSize) + TEXT.across);
    // The most demanding formula decides, but none can ask for more than 240.
    width = Math.max(width, Math.min(FORMULA.mostRoom, wanted));
  }
  return width;
}

/** A topic's size before it is drawn. The map later replaces the height by the measured one. */
export function estimateNodeSize(
  node: DocumentNode,
  depth: number,
  { assetsById, assetDataUris, maxWidthCap }: NodeSizeOptions = {},
): Size {
  const text = textSize(node, depth);
  const images = countNodeImages(node, assetsById, assetDataUris);
  const size = images > 0 ? withImages(text, images, node) : text;
  if (maxWidthCap === undefined) return size;
  const cap = Math.max(LEAF.minWidth, maxWidthCap);
  // Only words can wrap. Pictures keep their room, and the title keeps some beside them.
  const narrowText = { ...text, width: narrowestTitle(node.title, depth, cap) };
  // Sending the narrow text through the same sums counts the pictures, gaps and insets into the
  // least width.
  const least = images > 0 ? withImages(narrowText, images, node).width : narrowText.width;
  // The cap can only narrow. The height stays the one worked out for the uncapped width.
  return { ...size, width: Math.min(size.width, Math.max(cap, least)) };
}
