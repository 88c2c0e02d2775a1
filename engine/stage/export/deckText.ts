import type { LayoutRect } from "@velmora/geometry";
import { splitIntoLines } from "@velmora/markdown";
import type PptxGenJS from "pptxgenjs";
import { type RichText, type Run, styleOf } from "../../drawing/richText";
import { cleanText } from "../../files/text";

// A page's unit is a CSS pixel. Slides measure places in inches and type in points.
const UNITS_PER_INCH = 96;

/** Every office program has these or their like, and they are no wider than we reckon. */
export const FONTS = { latin: "Arial", mono: "Courier New", chinese: "Microsoft YaHei" };

/** LibreOffice parts Chinese from Latin text by this many font sizes, and cannot be told not to. */
export const SCRIPT_GAP = 0.25;

export const inches = (length: number) => length / UNITS_PER_INCH;
export const points = (length: number) => Math.round(length * 7.5) / 10;
export const colorOf = (color: string) => color.slice(1).toUpperCase();

export function frameOf({ x, y, width, height }: LayoutRect) {
  return { x: inches(x), y: inches(y), w: inches(width), h: inches(height) };
}

export const TEXT_BOX = { margin: 0, valign: "top", isTextBox: true } as const;

export type StyledText = Pick<Run, "text" | "style">;

interface ParagraphOptions extends PptxGenJS.TextPropsOptions {
  zoom?: number;
  /** What inline code lies on. */
  wash: string;
}

/** One paragraph as the library's runs, with a soft break between its lines. */
export function paragraphRuns(
  lines: StyledText[][],
  { zoom = 1, wash, bullet, ...paragraph }: ParagraphOptions,
): PptxGenJS.TextProps[] {
  const runs = lines.flatMap((line, row) =>
    line.map(({ text, style }, index) => {
      const options: PptxGenJS.TextPropsOptions = {
        ...paragraph,
        lang: "zh-CN",
        fontFace: style.mono ? FONTS.mono : FONTS.latin,
        fontSize: points(style.size * zoom),
        color: colorOf(style.color),
        bold: style.bold,
        italic: style.italic,
        ...(style.strike && { strike: "sngStrike" }),
        ...(style.washed && { highlight: colorOf(wash) }),
        ...(style.href && { hyperlink: { url: cleanText(style.href) } }),
        ...(row === 0 && index === 0 && { bullet }),
        softBreakBefore: row > 0 && index === 0,
      };
      // The spaces that pad inline code would be set in its neighbour's font.
      const shown = (style.washed && text.trim()) || text;
      return { text: cleanText(shown).replaceAll("\n", " "), options };
    }),
  );
  const last = runs.at(-1);
  if (last) last.options.breakLine = true;
  return runs;
}

/** The library drops an empty line. */
export const orBlank = (line: StyledText[], { look }: RichText): StyledText[] =>
  line.length > 0 ? line : [{ text: " ", style: look }];

/** A text without formulas, broken only where its author broke it. */
export function writtenLines(text: RichText): StyledText[][] {
  return splitIntoLines(text.segments).map((line) => {
    const runs = line.flatMap((segment) =>
      segment.kind === "text" && segment.value
        ? { text: segment.value, style: styleOf(segment, text.look) }
        : [],
    );
    return orBlank(runs, text);
  });
}
