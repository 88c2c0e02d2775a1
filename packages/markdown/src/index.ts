export {
  type Definitions,
  findDefinitions,
  resolveReferences,
  withDefinitions,
} from "./definitions";
export * from "./formulaCache";
export * from "./inlineSegments";
export { EX_PER_EM, FORMULA_MARGIN, type LatexSvg, renderLatexToSvg } from "./latex";
export * from "./linearFormula";
export type * from "./nodes";
export * from "./parse";
export { stripMarkdownText, summarizeNoteForBadge } from "./plainText";
export * from "./portable";
export * from "./spans";
export { hasMarkdownOrMathSyntax } from "./syntax";
export * from "./tasks";
export {
  editableTitle,
  editedTitle,
  literalTitle,
  pastedTitle,
  stripInlineMarkdownText,
  titleInOneLine,
} from "./titles";
