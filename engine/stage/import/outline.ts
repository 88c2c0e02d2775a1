/*
 * Turns a plain text outline into a storyline. The text is first cut into sections; the first line
 * of each becomes a scene's title, and the others become blocks whose role follows from their mark
 * and indent. Text without any section is refused.
 */
import { cleanText } from "../../files/text";
import { createBlock } from "../blocks";
import type { DraftBlock } from "../draft";
import { reject } from "../reject";
import type { Storyline } from "../routes";
import { createScene, revealInTurn } from "../scenes";

const HEADING = /^\s*#+\s*/;
const BULLET = /^\s*(?:[-*+]\s+|[•·]\s*)/;
/**
 * A dot needs a space after it, so "3.5 倍" keeps its number, while "1、" needs none.
 */
const NUMBER = /^\s*\d+(?:[.)]\s+|[、）]\s*)/;
const QUOTE = /^\s*>\s*/;
const RULE = /^\s*(?:-{3,}|\*{3,})\s*$/;

const indentOf = (line: string) => line.search(/\S/);

/** A heading starts a section, and so does an empty line, unless it only follows a heading. */
function sectionsOf(text: string): string[][] {
  const sections: string[][] = [];
  let open: string[] | undefined;
  for (const line of cleanText(text).split("\n")) {
    if (!line.trim() || RULE.test(line)) {
      // A lone heading stays open across the gap; a lone plain line does not.
      if (open?.length !== 1 || !HEADING.test(open[0] ?? "")) open = undefined;
    } else if (open && !HEADING.test(line)) {
      open.push(line);
    } else {
      open = [line];
      sections.push(open);
    }
  }
  return sections;
}

/**
 * Only one mark goes: "- 1. x" becomes "1. x".
 */
const withoutMark = (line: string) =>
  line.replace([HEADING, BULLET, NUMBER, QUOTE].find((mark) => mark.test(line)) ?? "", "").trim();

function blockOf(line: string, margin: number): DraftBlock {
  const role = QUOTE.test(line) ? "quote" : indentOf(line) > margin ? "detail" : "point";
  return createBlock(role, withoutMark(line));
}

export function readOutline(text: string): Storyline {
  const main = sectionsOf(text).map(([heading = "", ...lines]) => {
    // Indent is measured against the first body line, so a uniformly indented list still gives
    // points.
    const margin = indentOf(lines[0] ?? "");
    const body = lines.map((line) => blockOf(line, margin)).filter((block) => block.text);
    const isNumbered = lines.length > 1 && lines.every((line) => NUMBER.test(line));
    const blocks = revealInTurn([createBlock("title", withoutMark(heading)), ...body], 0);
    return createScene(blocks, { layout: isNumbered ? "sequence" : "thesis" });
  });
  return main.length > 0 ? { main } : reject("请输入要解析的演说大纲。");
}
