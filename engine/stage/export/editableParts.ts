/*
 * Turns a column's blocks into an ordered list of parts: text, code, tables and formulas. Blocks
 * and relations are added in reading order, their markdown is walked recursively, and each piece
 * either joins the text part at the end of the list or starts a part of its own. Sizes stay at the
 * screen's scale, because the column's layout picks the scale later and may divide a part between
 * its entries.
 */
import type { StageBlock, StageRelationItem } from "@velmora/format";
import {
  flattenInlineSegments,
  type InlineSegment,
  type MarkdownBlock,
  type MarkdownTable,
} from "@velmora/markdown";
import { plainText, type TextLook } from "../../drawing/richText";
import { cellsOf, lookOf, markdownOf, markerOf, relationLine } from "./blockText";
import type { SceneColors } from "./colors";
import { type ExportJob, MISSING_PICTURE } from "./job";

// What an editable slide holds, before it has a place or a size of type.

export interface Paragraph {
  segments: InlineSegment[];
  /** At the screen's scale. */
  look: TextLook;
  /** How many bullets deep it lies. */
  depth: number;
  /**
   * Only its first character is drawn, and only at a depth above 0. Without one, the layout sets a
   * blank bullet to keep the indent.
   */
  bullet?: string;
}

/** Each is one object on a slide. Its `entries` may be dealt over several slides. */
export type Part =
  | { kind: "text"; entries: Paragraph[] }
  | { kind: "code"; entries: string[]; look: TextLook }
  | {
      kind: "table";
      /**
       * Kept apart from `entries` because the layout puts it on top of each stretch of rows, so a
       * continued table repeats it.
       */
      header: InlineSegment[][];
      entries: InlineSegment[][][];
      alignments: MarkdownTable["alignments"];
      look: TextLook;
    }
  | { kind: "formula"; entries: [tex: string]; look: TextLook };

/** Nothing is smaller than the player's plain text, so that the back row can read it. */
const LEAST_SIZE = 16;
/** Nor larger than the slide's title. */
const GREATEST_SIZE = 18;
const SMALL_SIZE = 14.4;
const LINE_SPACING = 1.3;

/**
 * Line height follows the size: 16 gives 20.8.
 */
const sized = (look: TextLook, size: number) => ({
  ...look,
  size,
  lineHeight: size * LINE_SPACING,
});

/** Gathers a column's blocks. Text that follows text shares its box. */
export class PartList {
  readonly parts: Part[] = [];

  constructor(
    private readonly job: ExportJob,
    private readonly colors: SceneColors,
  ) {}

  /** `number` is the block's place in a sequence. */
  addBlock(block: StageBlock, number?: number): void {
    const own = lookOf(block, this.colors);
    // Clamps to 16 to 18: a look of 14 becomes 16, and one of 30 becomes 18.
    const look = sized(own, Math.min(GREATEST_SIZE, Math.max(LEAST_SIZE, own.size)));
    // The first piece carries the block's own number or bullet. If it is not a paragraph it starts
    // one level higher, since a list adds a level itself and would otherwise lie too deep.
    const [first, ...rest] = markdownOf(block);
    const isListed = look.align === "left" && (block.role === "point" || block.role === "detail");
    // A point lies at 1 and a detail at 2. Numbered, centred or other blocks lie at 0, where no
    // bullet is drawn.
    const depth = isListed && !number ? (block.role === "point" ? 1 : 2) : 0;
    if (!first && block.role === "image") this.addText(plainText(MISSING_PICTURE), { look, depth });
    else if (first?.type === "paragraph") {
      const text = [
        ...plainText(number ? `${number}. ` : ""),
        ...flattenInlineSegments(first.children),
      ];
      this.addText(text, { look, depth, bullet: ["", "•", "–"][depth] });
    } else if (first) this.addMarkdown(first, look, Math.max(0, depth - 1));
    // Further pieces keep the block's depth but pass no bullet, so they line up under its first
    // text.
    for (const further of rest) this.addMarkdown(further, look, depth);
  }

  addRelation(relation: StageRelationItem): void {
    const text = flattenInlineSegments(relationLine(relation));
    // The zeros are placeholders that `sized` replaces at once.
    const look = sized({ size: 0, lineHeight: 0, color: this.colors.theme.accent }, LEAST_SIZE);
    this.addText(text, { look, depth: 0 });
  }

  private addMarkdown(block: MarkdownBlock, look: TextLook, depth: number): void {
    switch (block.type) {
      case "heading":
      case "paragraph": {
        const own = block.type === "heading" ? { ...look, bold: true } : look;
        this.addText(flattenInlineSegments(block.children), { look: own, depth });
        return;
      }
      case "blockquote": {
        const quoted = { ...look, color: this.colors.theme.muted };
        // A quotation has no mark of its own; it shows by its muted colour and one more level of
        // indent.
        for (const inner of block.blocks) this.addMarkdown(inner, quoted, depth + 1);
        return;
      }
      case "list":
        block.items.forEach(({ children, subLists }, index) => {
          const marker = markerOf(block, index);
          const text = flattenInlineSegments(children);
          // A bullet can hold one character only. A longer marker, such as "1.", is written into
          // the text and stays at the list's own depth.
          if (marker.length === 1) this.addText(text, { look, depth: depth + 1, bullet: marker });
          else this.addText([...plainText(`${marker} `), ...text], { look, depth });
          for (const inner of subLists) this.addMarkdown(inner, look, depth + 1);
        });
        return;
      case "code": {
        // One entry per line lets a long listing continue on the next slide. Code goes to the left
        // even in a centred block.
        const mono = { ...sized(look, SMALL_SIZE), mono: true, align: "left" } as const;
        this.parts.push({ kind: "code", entries: block.value.split("\n"), look: mono });
        return;
      }
      case "math": {
        const display = { ...look, display: true, align: "center" } as const;
        // Kept as TeX in a single entry, so it is never divided, nor put on one line here as
        // formulas within text are.
        this.parts.push({ kind: "formula", entries: [block.value], look: display });
        return;
      }
      case "table": {
        const rows = cellsOf(block).map((cells) => cells.map((cell) => this.job.inOneLine(cell)));
        // The default keeps the header a list even when there are no rows.
        const [header = [], ...entries] = rows;
        const { alignments } = block;
        this.parts.push({
          kind: "table",
          header,
          entries,
          alignments,
          look: sized(look, SMALL_SIZE),
        });
        return;
      }
    }
  }

  private addText(segments: InlineSegment[], style: Omit<Paragraph, "segments">): void {
    const paragraph = { ...style, segments: this.job.inOneLine(segments) };
    const last = this.parts.at(-1);
    // Appends to the open text box. Any code, table or formula in between closes it, so the order
    // down the slide is kept.
    if (last?.kind === "text") last.entries.push(paragraph);
    else this.parts.push({ kind: "text", entries: [paragraph] });
  }
}
