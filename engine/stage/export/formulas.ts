/*
 * Writes a formula as a single line of plain text. The writer turns TeX into MathML, and a
 * recursive walk then joins the pieces from the innermost element outwards. A formula that cannot
 * be read comes back as its TeX.
 */
import { elementsOf, parseXml, textOf, type XmlElement } from "../../files/xml";

/** Gives a formula as MathML, or nothing when it cannot be read. */
export type FormulaWriter = (tex: string, display: boolean) => string | undefined;

export async function loadFormulaWriter(): Promise<FormulaWriter> {
  const { default: temml } = await import("temml");
  return (tex, displayMode) => {
    try {
      // `throwOnError` makes bad TeX throw, so that it ends as undefined and not as rendered error
      // text.
      return temml.renderToString(tex, { displayMode, throwOnError: true });
    } catch {
      return undefined;
    }
  };
}

const SPACED_OPERATOR = /^[=≈≠≤≥<>→⇒]$/;
const RAISED_DIGITS: Record<string, string> = { "2": "²", "3": "³" };

/**
 * A number or a single character stands bare, anything else in brackets: "12" stays, "n+1" becomes
 * "(n+1)". The `u` flag counts a letter beyond 16 bits as one character.
 */
const grouped = (text = "") => (/^(?:[\d.]+|.)$/u.test(text) ? text : `(${text})`);
const raised = (text = "") => RAISED_DIGITS[text] ?? `^${grouped(text)}`;
const lowered = (text = "") => `_${grouped(text.replaceAll(" ", ""))}`;
/**
 * A sum's lower limit "i = 1" loses its spaces, so with "n" above it gives "∑_(i=1)^n ".
 */
const withLimits = ([base, below, above]: string[]) => `${base}${lowered(below)}${raised(above)} `;

/**
 * Each form receives its children's finished text in MathML's order. Elements not listed here are
 * simply joined.
 */
const LINEAR_FORMS = new Map<string, (parts: string[]) => string>([
  ["mfrac", ([above, below]) => `${grouped(above)}/${grouped(below)}`],
  ["msqrt", (parts) => `√${grouped(parts.join(""))}`],
  ["mroot", ([base, index]) => `${grouped(base)}${raised(`1/${index}`)}`],
  ["msup", ([base, above]) => base + raised(above)],
  ["msub", ([base, below]) => base + lowered(below)],
  ["munder", ([base, below]) => `${base}${lowered(below)} `],
  ["msubsup", withLimits],
  ["munderover", withLimits],
  ["mtr", (cells) => cells.join(" ").trim()],
  ["mtable", (rows) => rows.join("; ")],
]);

function linear(element: XmlElement): string {
  const parts = elementsOf(element).map(linear);
  if (parts.length > 0) return LINEAR_FORMS.get(element.name)?.(parts) ?? parts.join("");
  // Invisible operators, such as the one between "sin" and "x", become spaces; doubled spaces are
  // merged at the end.
  const text = textOf(element).replace(/[\u2061-\u2064]/g, " ");
  return SPACED_OPERATOR.test(text) ? ` ${text} ` : text;
}

/** A formula on one line, such as "E = mc²", for formats that only set text. */
export function linearFormula(tex: string, writeFormula: FormulaWriter): string {
  const mathMl = writeFormula(tex, false);
  return mathMl ? linear(parseXml(mathMl)).replace(/\s+/g, " ").trim() : tex;
}
