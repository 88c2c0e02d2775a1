/*
 * Turns a TeX formula into one line of Unicode text by walking the MathML tree that `readFormula`
 * yields. `termsOf` maps a node to a list of terms, pieces of text with a note on how they bind,
 * and `join` looks at a term's neighbours to decide on brackets or a space. Nested parts are
 * reduced to strings through `lineOf` first, so brackets are settled from the inside out. A node
 * kind without a case throws, and `linearFormula` turns that into undefined.
 */
import type { MmlNode } from "@mathjax/src/js/core/MmlTree/MmlNode.js";
import { readFormula } from "./latex";

// A formula as one line of text. What the typeset form says by position, this says by brackets.

interface Term {
  text: string;
  /**
   * How it would swallow what stands close beside it: a quotient on both sides, a root on its
   * right. A script only needs a space.
   */
  reach?: "quotient" | "root" | "script";
}

const RELATION = /^[=≈≠≡≤≥<>→←↔⇒⇔⟹⟺∈∉⊂⊆]$/;
/**
 * What may touch a quotient without changing its sense: a loose sign, nothing at all, or one
 * character between spaces, which is how `tokenText` writes a relation.
 */
const LOOSE_BEFORE = /[-−+±∓,;:([{⟨]$|^\s*$|^ \S $/;
const LOOSE_AFTER = /^[-−+±∓,;:)\]}⟩]|^\s*$|^ \S $/;
const SYMBOL = /^(?:[\d.]+|\P{M}\p{M}*)$/u;

/**
 * A character's index here picks its small form in the next two strings, so all three must keep
 * the same order.
 */
const PLAIN = "0123456789+−";
const RAISED = "⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻";
const LOWERED = "₀₁₂₃₄₅₆₇₈₉₊₋";
const SMALL_SCRIPTS = new RegExp(`[${RAISED}${LOWERED}′]+$`);
const VULGAR_FRACTIONS = [..."½⅓⅔¼¾⅕⅖⅗⅘⅙⅚⅛⅜⅝⅞"];

/** By the sign that MathJax sets above a symbol: its name, and its combining character. */
const ACCENTS = new Map<string, [name: string, mark?: string]>([
  ["―", ["overline", "\u0305"]],
  ["¯", ["bar", "\u0304"]],
  ["^", ["hat", "\u0302"]],
  ["~", ["tilde", "\u0303"]],
  ["˙", ["dot", "\u0307"]],
  ["¨", ["ddot", "\u0308"]],
  ["\u20d7", ["vec"]],
  ["→", ["vec"]],
]);

/** Where "A" lies in each alphabet that changes what a letter means, and its older letters. */
const ALPHABETS = new Map<unknown, [start: number, older: string]>([
  ["bold", [0x1d400, ""]],
  ["bold-italic", [0x1d468, ""]],
  ["script", [0x1d49c, "ℬℰℱℋℐℒℳℛℯℊℴ"]],
  ["-tex-calligraphic", [0x1d49c, "ℬℰℱℋℐℒℳℛℯℊℴ"]],
  ["fraktur", [0x1d504, "ℭℌℑℜℨ"]],
  ["double-struck", [0x1d538, "ℂℍℕℙℚℝℤ"]],
]);

/** Whether the first bracket is closed by the last character. */
function isEnclosed(text: string): boolean {
  // Stops where the depth first falls back to zero. "(a+b)" closes on its last character, but
  // "(a)(b)" closes at index 2 of 5 and still needs brackets. Text that opens with no bracket
  // stops at index 0.
  let depth = 0;
  const closing = [...text].findIndex((character) => {
    depth += Number("([{".includes(character)) - Number(")]}".includes(character));
    return depth <= 0;
  });
  return closing > 0 && closing === [...text].length - 1;
}

const bracketed = (text: string) => (SYMBOL.test(text) || isEnclosed(text) ? text : `(${text})`);
/**
 * Small scripts bind tighter than "/", so "x²" enters a quotient bare, while "mc²" becomes
 * "(mc²)".
 */
const operand = (text: string) =>
  SYMBOL.test(text.replace(SMALL_SCRIPTS, "")) ? text : bracketed(text);

function inSmallType(text: string, alphabet: string): string | undefined {
  // One character without a small form gives up the whole text. Empty text stays "", which
  // `scripted` relies on for an absent script.
  const small = [...text].map((character) => alphabet[PLAIN.indexOf(character)]);
  return small.includes(undefined) ? undefined : small.join("");
}

/** "1½" stays as it is read. "1(1/2)" would be a product. */
function asMixedNumber(fraction: string): string | undefined {
  const [, above, below] = /^(\d+)\/(\d+)$/.exec(fraction) ?? [];
  if (!above || !below) return undefined;
  // NFKD spells "½" as "1⁄2" with a fraction slash, hence that sign in the comparison. "3/16" has
  // no single sign and becomes "³⁄₁₆".
  return (
    VULGAR_FRACTIONS.find((sign) => sign.normalize("NFKD") === `${above}⁄${below}`) ??
    `${inSmallType(above, RAISED)}⁄${inSmallType(below, LOWERED)}`
  );
}

function join(all: Term[]): string {
  // Blank terms do not count as neighbours, so a space cannot hide the letter behind it: a/b, a
  // space and c give "(a/b) c".
  const terms = all.filter(({ text }) => text.trim());
  const written = all.map((term) => {
    const { text, reach } = term;
    const index = terms.indexOf(term);
    const [before = "", after = ""] = [terms[index - 1]?.text, terms[index + 1]?.text];
    const isFree = LOOSE_AFTER.test(after);
    if (reach === "script") return isFree ? text : `${text} `;
    // A root minds its right side alone: "2√x" stays, but before y the root becomes "(√x)y". A
    // quotient needs both sides loose.
    if (!reach || (isFree && (reach === "root" || LOOSE_BEFORE.test(before)))) return text;
    return (/^\d+$/.test(before) && asMixedNumber(text)) || `(${text})`;
  });
  return written.join("").replace(/\s+/g, " ").trim();
}

const childrenOf = (node: MmlNode): MmlNode[] => node.childNodes.flatMap((child) => child ?? []);
const lineOf = (node: MmlNode | undefined) => (node ? join(termsOf(node)) : "");

function tokenText(node: MmlNode): string {
  const text = childrenOf(node).map(String).join("");
  const [start, older = ""] = ALPHABETS.get(node.attributes.get("mathvariant")) ?? [];
  const styled = text.replace(/[A-Za-z]/g, (letter) => {
    if (!start) return letter;
    // Small letters follow the 26 capitals: "A" has offset 0, and "a" has 97 − 71 = 26.
    const offset = letter.charCodeAt(0) - (letter < "a" ? 65 : 71);
    // Unicode reserves the slots of letters that already had a code point elsewhere, so a
    // double-struck "R" must be "ℝ" and not start + 17.
    const known = [...older].find((sign) => sign.normalize("NFKD") === letter);
    return known ?? String.fromCodePoint(start + offset);
  });
  if (node.kind === "mo" && RELATION.test(text)) return ` ${text} `;
  // A name such as "sin" or "mod" stands apart from the letters around it.
  const isName = node.kind !== "mtext" && /^[a-z]{2,}$/i.test(text);
  return isName ? ` ${styled} ` : styled.replace(/[\u2061-\u2064]/g, " ");
}

function scripted(base: MmlNode | undefined, below: string, above: string): Term {
  const terms = base ? termsOf(base).filter(({ text }) => text.trim()) : [];
  // A base that ends in a small script gets brackets: x² cubed is "(x²)³", since "x²³" would read
  // as the power 23.
  const isToken = terms.length <= 1 && !terms[0]?.reach && !SMALL_SCRIPTS.test(join(terms));
  const head = isToken ? (terms[0]?.text.trimEnd() ?? "") : bracketed(join(terms));
  const lowered = inSmallType(below, LOWERED);
  const sign = /^[′″‴]+$/.test(above) ? above : above === "∘" ? "°" : undefined;
  // If the lower script has no small form, a number above is not made small either: "x_n²" would
  // seem to square n, so it is "x_n^2".
  const raised = sign ?? (lowered === undefined && above ? undefined : inSmallType(above, RAISED));
  // Spaces around a relation go inside a script, as in "∑_(i=1)^n".
  const tight = (script: string) => bracketed(script.replace(/ (\P{L}) /gu, "$1"));
  const text = head + (lowered ?? `_${tight(below)}`) + (raised ?? `^${tight(above)}`);
  // A name keeps its distance even after small scripts: "sin² x".
  const isSmall = lowered !== undefined && raised !== undefined && !/[a-z]{2}/i.test(head);
  return { text, reach: isSmall ? undefined : "script" };
}

function accented(base: MmlNode | undefined, sign: string): Term | undefined {
  const text = lineOf(base);
  if (/^[⏞⏟]$/.test(sign)) return { text: bracketed(text) };
  const [name, mark] = ACCENTS.get(sign) ?? [];
  if (!name) return undefined;
  // A combining mark covers one character, so a bar over "ab" is spelled "bar(ab)".
  return { text: mark && /^\p{L}$/u.test(text) ? text + mark : ` ${name}(${text})` };
}

function tableOf(node: MmlNode): Term {
  // The columns of aligned equations are halves of one line.
  const isAligned = String(node.attributes.get("columnalign")).startsWith("right left");
  const rows = childrenOf(node).map((row) =>
    isAligned
      ? join(childrenOf(row).flatMap(termsOf))
      : childrenOf(row)
          .map((cell) => lineOf(cell).replace(/,$/, ""))
          .join(", "),
  );
  return { text: rows.join("; "), reach: "quotient" };
}

/** What stands between "\left" and "\right". */
function fenced(node: MmlNode): Term {
  const [open, close] = [node.getProperty("open") ?? "", node.getProperty("close") ?? ""];
  const inner = childrenOf(node).slice(1, -1);
  const [only] = inner;
  // A lone fraction without a line in round brackets is a binomial coefficient: n over k gives
  // "C(n, k)".
  if (inner.length === 1 && only && isStack(only) && open === "(")
    return { text: `C(${childrenOf(only).map(lineOf).join(", ")})` };
  const text = join(inner.flatMap(termsOf));
  // A "{" without a partner, as before a list of cases, is closed here. Other one-sided fences
  // bracket their content to show how far they extend, as in "(x²)|".
  if (open && (close || open === "{")) return { text: `${open}${text}${close || "}"}` };
  return { text: `${open}${bracketed(text)}${close}` };
}

/** A fraction without its line. */
const isStack = (node: MmlNode) =>
  node.kind === "mfrac" && Number.parseFloat(String(node.attributes.get("linethickness"))) === 0;

/**
 * Returns a list so that plain groups dissolve into their parent's terms and `join` sees the real
 * neighbours across group borders.
 */
function termsOf(node: MmlNode): Term[] {
  const children = childrenOf(node);
  const [first, second, third] = children;
  switch (node.kind) {
    case "mi":
    case "mn":
    case "mo":
    case "mtext":
      return [{ text: tokenText(node) }];
    case "mspace":
    case "mphantom":
      return [{ text: /^-/.test(String(node.attributes.get("width"))) ? "" : " " }];
    case "mfrac": {
      const [above, below] = [lineOf(first), lineOf(second)];
      if (isStack(node)) return [{ text: `${above}; ${below}`, reach: "quotient" }];
      return [{ text: `${operand(above)}/${operand(below)}`, reach: "quotient" }];
    }
    case "msqrt":
      return [{ text: `√${bracketed(lineOf(first))}`, reach: "root" }];
    case "mroot":
      return [
        { text: `${bracketed(lineOf(first))}^(1/${operand(lineOf(second))})`, reach: "script" },
      ];
    case "msub":
      return [scripted(first, lineOf(second), "")];
    case "msup":
      return [scripted(first, "", lineOf(second))];
    case "munder":
      if (lineOf(second) === "―") return [{ text: ` underline(${lineOf(first)})` }];
      // A brace and its label are two nested nodes: the inner one yields "(a+b)", to which the
      // outer one adds "_n".
      return [
        (lineOf(second) === "⏟" && accented(first, "⏟")) || scripted(first, lineOf(second), ""),
      ];
    case "mover":
      return [accented(first, lineOf(second)) ?? scripted(first, "", lineOf(second))];
    case "msubsup":
    case "munderover":
      return [scripted(first, lineOf(second), lineOf(third))];
    case "mtable":
      return [tableOf(node)];
    case "menclose":
      return node.attributes.get("notation") === "box"
        ? children.flatMap(termsOf)
        : [{ text: ` cancel(${lineOf(first)})` }];
    case "MathChoice":
      // The second alternative is the one for text style, as in a formula within a line.
      return second ? termsOf(second) : [];
    case "mrow":
      return node.getProperty("open") === undefined ? children.flatMap(termsOf) : [fenced(node)];
    case "math":
    case "inferredMrow":
    case "TeXAtom":
    case "mstyle":
    case "mpadded":
    case "mtd":
      return children.flatMap(termsOf);
    default:
      // Skipping the node instead would give a line that states a different formula.
      throw new Error(`"${node.kind}" has no one-line form.`);
  }
}

/** Such as "E = mc²". None for a formula that is malformed, or that one line cannot say. */
export function linearFormula(tex: string): string | undefined {
  try {
    return lineOf(readFormula(tex));
  } catch {
    return undefined;
  }
}
