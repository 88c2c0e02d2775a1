/*
 * Reads the Markdown of blocks, headings, relations and notes for export. What will be laid out
 * stays as parsed nodes or segments, with a look beside it. What goes to a place without
 * formatting is reduced to strings by a few functions that call one another down through nested
 * nodes. On that way a formula takes its one-line form or, failing that, its source.
 */
import {
  headingTextOf,
  isInlineBlock,
  type StageBlock,
  type StageRelationItem,
  type StageScene,
  sanitizeStageBlockText,
  stageBlockType,
  UNTITLED_SCENE,
} from "@velmora/format";
import {
  flattenInlineSegments,
  type InlineSegment,
  linearFormula,
  type MarkdownBlock,
  type MarkdownInline,
  type MarkdownList,
  type MarkdownTable,
  parseMarkdownBlocks,
  parseMarkdownInline,
} from "@velmora/markdown";
import { plainText, type TextLook } from "../../drawing/richText";
import { cleanText } from "../../files/text";
import type { SceneColors } from "./colors";

// What a scene's texts say, read as the player reads them.

export const ALIGNMENTS = { start: "left", center: "center", end: "right" } as const;

export function markdownOf(block: StageBlock): MarkdownBlock[] {
  // The block's Markdown is preferred even when it is an empty string; the sanitized text serves
  // only when there is none.
  const text = cleanText(block.markdown ?? sanitizeStageBlockText(block)).trim();
  // An inline block is wrapped as one paragraph, so that a "#" or "-" at its start is not read as
  // a heading or a list.
  return isInlineBlock(block) && text
    ? [{ type: "paragraph", children: parseMarkdownInline(text) }]
    : parseMarkdownBlocks(text);
}

/**
 * Only an inline block can be bold as a whole, and it is for any weight but the string "500".
 */
export function lookOf(block: StageBlock, colors: SceneColors): TextLook {
  const { fontSize, lineHeight, fontWeight } = stageBlockType(block);
  return {
    size: fontSize,
    lineHeight,
    color: colors.textOf(block),
    linkColor: colors.theme.accent,
    align: ALIGNMENTS[block.align ?? "start"],
    bold: isInlineBlock(block) && fontWeight !== "500",
  };
}

export const headingOf = (scene: StageScene) =>
  parseMarkdownInline(headingTextOf(scene) || UNTITLED_SCENE);

export const cellsOf = ({ headers, rows }: MarkdownTable) =>
  [headers, ...rows].map((cells) => cells.map((cell) => flattenInlineSegments(cell)));

/** The sign before a list's item. */
export function markerOf({ items, ordered, start }: MarkdownList, index: number): string {
  // `null` means no checkbox, while `false` is an unticked one, so this must not become a test for
  // truth. A checkbox also takes precedence over the number.
  const checked = items[index]?.checked ?? null;
  if (checked !== null) return checked ? "✓" : "□";
  // `index` counts from 0: in a list that starts at 3, the item at index 2 gets "5.".
  return ordered ? `${start + index}.` : "•";
}

const withoutScheme = (address: string) => address.replace(/^(?:https?:\/\/|mailto:)/, "");

function plainInline(node: MarkdownInline): string {
  switch (node.type) {
    case "text":
    case "code":
      return node.value;
    case "break":
      return "\n";
    case "image":
      return node.alt;
    case "math":
      return linearFormula(node.value) ?? node.value;
    case "link": {
      const text = plainRun(node.children);
      // A link whose text is its own address, with or without the scheme, is written once. Any
      // other keeps its address in parentheses, which plain text would otherwise lose.
      return withoutScheme(text) === withoutScheme(node.href) ? text : `${text} (${node.href})`;
    }
    default:
      return plainRun(node.children);
  }
}

const plainRun = (nodes: MarkdownInline[]): string => nodes.map(plainInline).join("");

function plainLinesOf(block: MarkdownBlock): string[] {
  switch (block.type) {
    case "heading":
    case "paragraph":
      return plainRun(block.children).split("\n");
    case "code":
      return block.value.split("\n");
    case "math":
      return [linearFormula(block.value) ?? block.value];
    case "blockquote":
      return block.blocks.flatMap(plainLinesOf);
    case "list":
      return block.items.flatMap(({ children, subLists }, index) => {
        // The first line follows the marker and the rest is indented by two spaces. Nested lists
        // come through here again, so each level adds two more.
        const [first, ...more] = [
          ...plainRun(children).split("\n"),
          ...subLists.flatMap(plainLinesOf),
        ];
        return [`${markerOf(block, index)} ${first}`, ...more.map((line) => `  ${line}`)];
      });
    case "table":
      return [block.headers, ...block.rows].map((cells) => cells.map(plainRun).join(" | "));
    case "hr":
      return [];
  }
}

/** Speaker notes for a program that shows no Markdown, with an empty line between their parts. */
export function plainNotesOf(scene: StageScene): string[] {
  // Each entry is one line without line ends of its own. `writeDeck` joins them, and `repairNotes`
  // makes paragraphs of them again.
  const parts = parseMarkdownBlocks(cleanText(scene.speakerNotes)).map(plainLinesOf);
  return parts.flatMap((lines, index) => (index > 0 ? ["", ...lines] : lines));
}

/**
 * Every line gets a break before it and the first break is dropped, so breaks stand only between
 * lines: "a\nb" gives a, break, b. An empty line still keeps its break.
 */
export function codeText(code: string): InlineSegment[] {
  return code
    .split("\n")
    .flatMap((line): InlineSegment[] => [{ kind: "break" }, ...plainText(line)])
    .slice(1);
}

/** For where nothing can be typeset. A formula that has no one-line form stays as its source. */
export function withLinearFormulas(segments: InlineSegment[]): InlineSegment[] {
  return segments.map((segment) => {
    if (segment.kind !== "math") return segment;
    const { tex, strike } = segment;
    return { kind: "text", value: linearFormula(tex) ?? tex, marks: { strike } };
  });
}

/** A scene's heading as one line without marks. */
export function plainHeadingOf(scene: StageScene): string {
  // Formulas are text by now. Whatever else is not text, such as a break, becomes a space so that
  // the words beside it stay apart.
  return withLinearFormulas(flattenInlineSegments(headingOf(scene)))
    .map((segment) => (segment.kind === "text" ? segment.value : " "))
    .join("");
}

/**
 * The titles are read as Markdown, but the label goes into the arrow as it stands. An empty title
 * gets a general name, so neither end is blank.
 */
export function relationTexts({ fromTitle, toTitle, label }: StageRelationItem) {
  return {
    from: parseMarkdownInline(fromTitle || "起点节点"),
    arrow: label ? `── ${label} ─→` : "──→",
    to: parseMarkdownInline(toTitle || "目标节点"),
  };
}

export function relationLine(relation: StageRelationItem): MarkdownInline[] {
  const { from, arrow, to } = relationTexts(relation);
  return [...from, { type: "text", value: ` ${arrow} ` }, ...to];
}
