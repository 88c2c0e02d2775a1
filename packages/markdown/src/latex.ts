import type { LiteElement } from "@mathjax/src/js/adaptors/lite/Element.js";
import { messageOf } from "@velmora/format";
import { createTypesetter, type Typesetter } from "./mathJax";

export interface LatexSvg {
  /** A document that needs no style sheet, drawn in "currentColor". */
  svg: string;
  widthEx: number;
  heightEx: number;
  error?: string;
}

/** How large a formula is drawn beside text: one of its "ex" in font sizes. */
export const EX_PER_EM = 0.52;
/** On each side of an inline formula. */
export const FORMULA_MARGIN = 2;

const MAX_FORMULA_LENGTH = 4000;
/** A short formula can still expand into more shapes than a phone draws in good time. */
const MAX_SVG_LENGTH = 2_000_000;

/** What a typesetter would remember, and apply to the formulas of every other note. */
const DEFINITION = /\\(?:(?:re)?new|def|let|label|Declare)/;

let shared: Typesetter | undefined;

function typesetterFor(tex: string): Typesetter {
  if (tex.length > MAX_FORMULA_LENGTH) throw new Error("公式过长。");
  if (DEFINITION.test(tex)) return createTypesetter();
  shared ??= createTypesetter();
  return shared;
}

/** The formula's structure, as MathML has it. Raises on one that is not well formed. */
export const readFormula = (tex: string) => typesetterFor(tex).toTree(tex);

/** Writes in what MathJax's style sheet would add, and drops what only its scripts read. */
function makeSelfContained(element: LiteElement): void {
  const { attributes } = element;
  if ("data-line" in attributes || "data-frame" in attributes) {
    Object.assign(attributes, { fill: "none", "stroke-width": "70" });
    if (/mjx-(?:dashed|dotted)/.test(attributes.class ?? ""))
      attributes["stroke-dasharray"] = "140";
  }
  for (const name of Object.keys(attributes)) {
    if (/^(?:data-.*|class|style|role|focusable|href)$/.test(name)) delete attributes[name];
  }
  for (const child of element.children) if ("children" in child) makeSelfContained(child);
}

function inEx(length: unknown): number {
  if (typeof length !== "string" || !/^(?:0|[\d.]+ex)$/.test(length)) {
    throw new Error("公式没有固定的大小。");
  }
  return Number.parseFloat(length);
}

/** Broken lines spread over the width of a page, and there is none here. */
function asStackedLines(tex: string): string {
  return `\\begin{gathered}${tex.replace(/\\(?:begin|end)\{multline\*?\}/g, "")}\\end{gathered}`;
}

function typeset(tex: string, display: boolean): LatexSvg {
  const { adaptor, toSvgElement } = typesetterFor(tex);
  let root = toSvgElement(tex, display);
  if (root?.attributes.width === "100%") root = toSvgElement(asStackedLines(tex), display);
  if (!root) throw new Error("公式没有内容。");
  makeSelfContained(root);
  const svg = adaptor.serializeXML(root);
  if (svg.length > MAX_SVG_LENGTH) throw new Error("公式过长。");
  return { svg, widthEx: inEx(root.attributes.width), heightEx: inEx(root.attributes.height) };
}

export function renderLatexToSvg(tex: string, display: boolean): LatexSvg {
  try {
    return typeset(tex, display);
  } catch (failure) {
    return { svg: "", widthEx: 0, heightEx: 0, error: messageOf(failure) };
  }
}
