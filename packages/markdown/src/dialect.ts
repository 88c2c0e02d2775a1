import type { Nodes, Root, RootContent } from "mdast";
import { fromMarkdown } from "mdast-util-from-markdown";
import { gfmStrikethroughFromMarkdown } from "mdast-util-gfm-strikethrough";
import { gfmTableFromMarkdown } from "mdast-util-gfm-table";
import { gfmTaskListItemFromMarkdown } from "mdast-util-gfm-task-list-item";
import { mathFromMarkdown } from "mdast-util-math";
import { cjkFriendlyExtension } from "micromark-extension-cjk-friendly";
import { gfmStrikethroughCjkFriendly } from "micromark-extension-cjk-friendly-gfm-strikethrough";
import { gfmTable } from "micromark-extension-gfm-table";
import { gfmTaskListItem } from "micromark-extension-gfm-task-list-item";
import { math } from "micromark-extension-math";
import type { Code, Construct, Extension } from "micromark-util-types";
import {
  type Definitions,
  definitionsBefore,
  findDefinitions,
  onlyDefinitions,
} from "./definitions";
import { splitNote } from "./parts";

const ASTERISK = "*".charCodeAt(0);
const DOLLAR = "$".charCodeAt(0);

const matches = (pattern: RegExp, code: Code) =>
  code !== null && code > 0 && pattern.test(String.fromCharCode(code));

/** Between single dollars a formula touches both signs and no digit follows: "$5 到 $10" is money. */
function isFormula(source: string, next: Code): boolean {
  if (source.startsWith("$$")) return true;
  // As in "$HOME/$USER" and "$PATH:${DIR}".
  const joinsVariables = /[/:]\$$/.test(source) && matches(/[A-Za-z{]/, next);
  return !(matches(/\d/, next) || joinsVariables || /^\$\s|\s\$$/.test(source));
}

function exceptMoney(formula: Construct): Construct {
  return {
    ...formula,
    tokenize(effects, ok, nok) {
      const start = this.now();
      const judge = (next: Code) =>
        isFormula(this.sliceSerialize({ start, end: this.now() }), next) ? ok(next) : nok(next);
      return formula.tokenize.call(this, effects, judge, nok);
    },
  };
}

function formulas(): Extension {
  const { flow, text } = math();
  return { flow, text: { [DOLLAR]: [text?.[DOLLAR] ?? []].flat().map(exceptMoney) } };
}

/** Reads the asterisks of "2*3*4" and "(a+b)*(c+d)*e" as text, before they can be taken for emphasis. */
const timesSign: Construct = {
  tokenize(effects, ok, nok) {
    if (!matches(/[A-Za-z\d)]/, this.previous)) return nok;
    // In "*word*(remark)" the asterisk does close a mark.
    const factor = matches(/\)/, this.previous) ? /[A-Za-z\d(]/ : /[A-Za-z\d]/;
    return (asterisk) => {
      effects.enter("data");
      effects.consume(asterisk);
      effects.exit("data");
      return (next) => (matches(factor, next) ? ok(next) : nok(next));
    };
  },
};

// Single tildes are how Chinese writes ranges: "3~5 天".
const inlineMarks = () => [
  cjkFriendlyExtension(),
  gfmStrikethroughCjkFriendly({ singleTilde: false }),
  formulas(),
];

const BLOCK_CONSTRUCTS = [
  "blockQuote",
  "codeFenced",
  "codeIndented",
  "definition",
  "headingAtx",
  "htmlFlow",
  "list",
  "mathFlow",
  "setextUnderline",
  "thematicBreak",
];

/** Moves a tree that was read from a part of a text to where that part stands. */
function shift(nodes: RootContent[], by: { offset: number; lines: number }): void {
  const open: Nodes[] = [...nodes];
  for (let node = open.pop(); node; node = open.pop()) {
    for (const point of node.position ? [node.position.start, node.position.end] : []) {
      point.offset = (point.offset ?? 0) + by.offset;
      point.line += by.lines;
    }
    if ("children" in node) for (const child of node.children) open.push(child);
  }
}

const countLines = (text: string) => text.split("\n").length - 1;

function readPart(part: string, definitions: Definitions): Root {
  return fromMarkdown(part, {
    // HTML is shown as typed, so a tag must not switch off the Markdown that follows it.
    extensions: [
      ...inlineMarks(),
      gfmTable(),
      gfmTaskListItem(),
      onlyDefinitions(definitions, part),
      { disable: { null: ["htmlFlow"] } },
    ],
    mdastExtensions: [
      gfmStrikethroughFromMarkdown(),
      mathFromMarkdown(),
      gfmTableFromMarkdown(),
      gfmTaskListItemFromMarkdown(),
    ],
  });
}

/** Puts what a long paragraph goes on with back into it, as if it had been read at once. */
function joinParagraph(text: string, before: RootContent[], after: RootContent[]): void {
  const [last, next] = [before.at(-1), after[0]];
  if (last?.type !== "paragraph" || next?.type !== "paragraph") return;
  const gap = text.slice(last.position?.end.offset, next.position?.start.offset);
  last.children.push({ type: "text", value: gap.includes("\n") ? "\n" : gap }, ...next.children);
  if (last.position && next.position) last.position.end = next.position.end;
  after.shift();
}

export function readNote(text: string): Root {
  const definitions = findDefinitions(text);
  const children: RootContent[] = [];
  let line = 0;
  for (const { start, end, continues } of splitNote(text)) {
    const part = text.slice(start, end);
    const lead = start > 0 || end < text.length ? definitionsBefore(part, definitions) : "";
    const read = readPart(lead + part, definitions).children.filter(
      ({ position }) => (position?.start.offset ?? 0) >= lead.length,
    );
    if (start > 0 || lead)
      shift(read, { offset: start - lead.length, lines: line - countLines(lead) });
    if (continues) joinParagraph(text, children, read);
    for (const node of read) children.push(node);
    line += countLines(part);
  }
  return { type: "root", children };
}

/** Gives paragraphs only: a title such as "1. 背景" is no list. */
export function readTitle(text: string): Root {
  return fromMarkdown(text, {
    extensions: [
      ...inlineMarks(),
      { text: { [ASTERISK]: timesSign } },
      // A line end is a break anyway, so a backslash before it ends a path.
      { disable: { null: [...BLOCK_CONSTRUCTS, "hardBreakEscape"] } },
    ],
    mdastExtensions: [gfmStrikethroughFromMarkdown(), mathFromMarkdown()],
  });
}
