// Asked of every title on a map, so these only look for the shapes and leave the rest to the parser.
// A shape is still found after its signs were escaped, which is how the escapes come to be read.
const INLINE_SHAPES = [
  /\*[^\s*][^*]*\*/,
  /(?:^|\W)_{1,3}[^\s_][^_]*_(?![A-Za-z\d])/,
  /~\\?~[^\s~][^~]*~\\?~/,
  /`[^`]+`/,
  /\$\$[^$]+\$\$|\$[^\s$](?:[^$]*[^\s$])?\$(?!\d)/,
  /\]\([^()]*[()]/,
  /<(?:https?:\/\/|mailto:)[^\s<>]+>/,
];

const BLOCK_SHAPES = [
  /^[ \t]*(?:#{1,6}[ \t]|>|[-*+][ \t]|\d{1,9}[.)][ \t]|```|~~~|(?:-{3,}|\*{3,}|_{3,})[ \t]*$)/m,
  /^[ \t]*(?:\|[ \t]*)?:?-+:?[ \t]*\|/m,
  /^[ \t]*\[[^[\]]+\]:[ \t]*<?[^\s<>]*[:/.#]/m,
];

export function hasInlineSyntax(text: string): boolean {
  return INLINE_SHAPES.some((shape) => shape.test(text));
}

export function hasMarkdownOrMathSyntax(text: string): boolean {
  return hasInlineSyntax(text) || BLOCK_SHAPES.some((shape) => shape.test(text));
}
