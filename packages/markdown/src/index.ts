export * from "./formulaCache";
export * from "./inlineSegments";
export * from "./latex";
export type * from "./nodes";
export * from "./parse";
export { stripMarkdownText, summarizeNoteForBadge } from "./plainText";
export { hasMarkdownOrMathSyntax } from "./syntax";
export * from "./tasks";
export * from "./titles";
