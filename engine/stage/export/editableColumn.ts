import type { LayoutRect } from "@velmora/geometry";
import type PptxGenJS from "pptxgenjs";
import { layOutText, type TextLook } from "../../drawing/richText";
import { codeText } from "./blockText";
import type { SceneColors } from "./colors";
import {
  colorOf,
  frameOf,
  paragraphRuns,
  points,
  SCRIPT_GAP,
  TEXT_BOX,
  writtenLines,
} from "./deckText";
import type { Paragraph, Part } from "./editableParts";
import { type Slot, textItem } from "./items";
import type { SlideCanvas } from "./SlideCanvas";
import { tableItem } from "./tables";

/** From the screen's type to a slide's: plain text is 28 points at first, and 18 at the least. */
const SCALES = [2.33, 2, 1.8, 1.65, 1.5];
const PROJECTOR_SCALE = 1.5;
/** Only for one paragraph, row or formula that is higher than a slide. */
const LAST_RESORTS = [1.3, 1.1, 0.9, 0.7, 0.5];
const TIGHTEST_SCALE = 0.3;

// At the screen's scale.
const PART_GAP = 8;
const PARAGRAPH_GAP = 7;
const INDENT = 18;
const CODE_PADDING = 8;
/** The share of a box that a line is trusted to have in another font. */
const TRUSTED_WIDTH = 0.96;

/** A part's entries from `from` up to `to`. */
interface Stretch {
  part: Part;
  from: number;
  to: number;
}

interface Setting {
  scale: number;
  colors: SceneColors;
}

interface Placed {
  height: number;
  draw(canvas: SlideCanvas): void | Promise<void>;
}

const scaled = (look: TextLook, scale: number): TextLook => ({
  ...look,
  size: look.size * scale,
  lineHeight: look.lineHeight * scale,
  scriptGap: SCRIPT_GAP,
});

function bulletOf({ bullet, depth }: Paragraph, scale: number): PptxGenJS.TextPropsOptions {
  if (depth === 0) return {};
  // The library indents only what has a bullet, so a further paragraph gets a blank one.
  const characterCode = (bullet || "\u00a0").charCodeAt(0).toString(16).padStart(4, "0");
  return { bullet: { characterCode, indent: points(INDENT * scale) }, indentLevel: depth - 1 };
}

/** The runs of one text box, and how high they will be. */
export function setParagraphs(paragraphs: Paragraph[], width: number, { scale, colors }: Setting) {
  let height = 0;
  const runs = paragraphs.flatMap((paragraph) => {
    const room = (width - paragraph.depth * INDENT * scale) * TRUSTED_WIDTH;
    const text = layOutText(paragraph.segments, scaled(paragraph.look, scale), room);
    height += text.height + PARAGRAPH_GAP * scale;
    return paragraphRuns(writtenLines(text), {
      ...bulletOf(paragraph, scale),
      align: text.look.align,
      paraSpaceAfter: points(PARAGRAPH_GAP * scale),
      wash: colors.theme.wash,
    });
  });
  return { runs, height };
}

function placeCode(
  lines: string[],
  look: TextLook,
  slot: Slot,
  { scale, colors }: Setting,
): Placed {
  const padding = CODE_PADDING * scale;
  const text = layOutText(codeText(lines.join("\n")), look, slot.width - 2 * padding);
  const height = text.height + 2 * padding;
  const { wash, surfaceAlt } = colors.theme;
  const options = { wash, lineSpacing: points(look.lineHeight) };
  const runs = writtenLines(text).flatMap((line) => paragraphRuns([line], options));
  const frame = { ...frameOf({ ...slot, height }), fill: { color: colorOf(surfaceAlt) } };
  const shape = { ...TEXT_BOX, ...frame, margin: points(padding) };
  return { height, draw: ({ slide }) => void slide.addText(runs, shape) };
}

function place({ part, from, to }: Stretch, slot: Slot, setting: Setting): Placed {
  if (part.kind === "text") {
    const { runs, height } = setParagraphs(part.entries.slice(from, to), slot.width, setting);
    const shape = { ...TEXT_BOX, ...frameOf({ ...slot, height }) };
    return { height, draw: ({ slide }) => void slide.addText(runs, shape) };
  }
  const look = scaled(part.look, setting.scale);
  if (part.kind === "code") return placeCode(part.entries.slice(from, to), look, slot, setting);
  if (part.kind === "formula") {
    const item = textItem(slot, [{ kind: "math", tex: part.entries[0] }], look);
    return { height: item.height, draw: (canvas) => canvas.addLines(item) };
  }
  const rows = [part.header, ...part.entries.slice(from, to)];
  const table = tableItem(slot, { rows, alignments: part.alignments }, look, setting.colors);
  return { height: table.height, draw: (canvas) => canvas.addTable(table, writtenLines) };
}

function stack(stretches: Stretch[], area: LayoutRect, setting: Setting) {
  const gap = PART_GAP * setting.scale;
  let y = area.y;
  const placed = stretches.map((stretch) => {
    const one = place(stretch, { x: area.x, y, width: area.width }, setting);
    y += one.height + gap;
    return one;
  });
  return { placed, fits: y - gap <= area.y + area.height };
}

/** As many entries on each slide as it holds in the smallest type that a projector can show. */
function paginate(parts: Part[], fits: (stretches: Stretch[]) => boolean): Stretch[][] {
  const slides: Stretch[][] = [];
  let current: Stretch[] = [];
  for (const part of parts) {
    for (let index = 0; index < Math.max(1, part.entries.length); index++) {
      const last = current.at(-1);
      const entry = { part, from: index, to: index + 1 };
      const grown =
        last?.part === part
          ? [...current.slice(0, -1), { ...entry, from: last.from }]
          : [...current, entry];
      if (current.length > 0 && !fits(grown)) {
        slides.push(current);
        current = [entry];
      } else current = grown;
    }
  }
  return [...slides, current];
}

/** What to draw on each of the slides that a column takes. */
export function layOutColumn(parts: Part[], area: LayoutRect, colors: SceneColors): Placed[][] {
  const at = (stretches: Stretch[], scale: number) => stack(stretches, area, { scale, colors });
  const slides = paginate(parts, (stretches) => at(stretches, PROJECTOR_SCALE).fits);
  const scales = [...(slides.length > 1 ? [PROJECTOR_SCALE] : SCALES), ...LAST_RESORTS];
  return slides.map((stretches) => {
    const scale = scales.find((candidate) => at(stretches, candidate).fits) ?? TIGHTEST_SCALE;
    return at(stretches, scale).placed;
  });
}
