import {
  type BoundaryShape,
  type LayoutSpec,
  LINK_PATTERN,
  type NodeLink,
  type NodeStyle,
  type NoteFormat,
  RGB_COLOR_PATTERN,
} from "@velmora/format";
import { literalTitle, stripInlineMarkdownText } from "@velmora/markdown";
import type { ImageCollection } from "../files/images";
import { cleanText } from "../files/text";
import type { Warnings } from "./warnings";

/** What every reader of a foreign format produces. Nothing in it has been checked yet. */
export interface SourceTopic {
  /** The id in the file, by which relations and links name the topic. */
  ref?: string;
  /** Plain text, unless `titleFormat` says otherwise. */
  title: string;
  titleFormat?: NoteFormat;
  /** LaTeX that follows the title. */
  formulas?: string[];
  /** The paragraphs of the note. */
  note: string[];
  noteFormat?: NoteFormat;
  links: NodeLink[];
  /** The `ref` of a topic that this one links to. */
  linkedRef?: string;
  assetIds: string[];
  markers: string[];
  style?: NodeStyle;
  layout?: LayoutSpec;
  children: SourceTopic[];
}

/** A boundary or a summary over the siblings from `first` to `last`. */
export interface SourceGroup {
  kind: "boundary" | "summary";
  first: SourceTopic | undefined;
  last: SourceTopic | undefined;
  title?: string;
  color?: string;
  shape?: BoundaryShape;
}

export interface SourceSheet {
  title?: string;
  /** Its layout is the sheet's. */
  root: SourceTopic;
  relations?: { from?: string; to?: string; label?: string }[];
  groups?: SourceGroup[];
}

/** What a reader is given beside the file. */
export interface ImportContext {
  /** The file's name without its extension; empty when it says nothing. */
  name: string;
  /** Its name ends in ".txt". */
  isTextFile: boolean;
  warnings: Warnings;
  images: ImageCollection;
}

export function sourceTopic(title: string, fields: Partial<SourceTopic> = {}): SourceTopic {
  return { title, note: [], links: [], assetIds: [], markers: [], children: [], ...fields };
}

/** The title as a document stores it. */
export function titleOf({ title, titleFormat, formulas = [] }: SourceTopic): string {
  const text = cleanText(title).trim();
  const tex = formulas.map(cleanText);
  return titleFormat === "markdown"
    ? `${text} ${literalTitle("", tex)}`.trim()
    : literalTitle(text, tex);
}

/** The title where it names something else: a document, a summary, the end of a link. */
export const plainTitleOf = (topic: SourceTopic) => stripInlineMarkdownText(titleOf(topic));

/** An outline with one top-level topic has its root, unless that is only a part; any other gets one. */
export function rootOver(topics: SourceTopic[], title: string, isPart = false): SourceTopic {
  const [only] = topics;
  return only && topics.length === 1 && !isPart
    ? only
    : sourceTopic(title || "导入的脑图", { children: topics });
}

/** As in "https://a.example/x 提取码: zs4i". Blanks in an address itself come before a path or a file's end. */
const ADDRESS_AND_WORDS = /^(\S+:\/\/\S+)\s+((?=.*[^\0-\x7f]|\w+:)(?!.*\.\w{2,5}$)[^/?&=]+)$/s;

/** A web or mail address becomes a link; any other stays readable in the note. */
export function addAddress(topic: SourceTopic, address: string | undefined, warnings: Warnings) {
  const whole = address?.trim();
  const [, written = whole, label] = ADDRESS_AND_WORDS.exec(whole ?? "") ?? [];
  if (!written) return;
  const href = written
    .replace(/^www\./i, "https://$&")
    .replace(/^[a-z]+:/i, (scheme) => scheme.toLowerCase())
    .replace(/\s/g, encodeURIComponent);
  if (!LINK_PATTERN.test(href)) {
    topic.note.push(`链接：${written}`);
    warnings.add("otherLink");
  } else {
    topic.links.push(label ? { href, label } : { href });
  }
}

export function addOutsideImage(topic: SourceTopic, address: string, warnings: Warnings): void {
  topic.note.push(`图片：${address}`);
  warnings.add("outsideImage");
}

export function readColor(value: string | undefined): string | undefined {
  const color = value?.slice(0, 7);
  return color && RGB_COLOR_PATTERN.test(color) ? color : undefined;
}

const channelsOf = (color: string) =>
  [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16));

function isGrey(color: string): boolean {
  const channels = channelsOf(color);
  return Math.max(...channels) - Math.min(...channels) < 48;
}

function inkOn(fill: string): string {
  const [red = 0, green = 0, blue = 0] = channelsOf(fill);
  return red * 0.299 + green * 0.587 + blue * 0.114 > 140 ? "#1F2328" : "#FFFFFF";
}

/**
 * The colours were chosen for another program's canvas. So that they stay readable on ours, light
 * or dark, a fill always comes with a text colour, and black or white text only with a fill.
 */
export function readStyle(written: {
  color?: string;
  fill?: string;
  bold: boolean;
  shape?: NodeStyle["shape"];
}): NodeStyle | undefined {
  const color = readColor(written.color);
  const fill = readColor(written.fill);
  const style: NodeStyle = {
    ...(color && !isGrey(color) && { color }),
    ...(fill && { backgroundColor: fill, color: color ?? inkOn(fill) }),
    ...(written.bold && { fontWeight: "bold" }),
    ...(written.shape && { shape: written.shape }),
  };
  return Object.keys(style).length > 0 ? style : undefined;
}
