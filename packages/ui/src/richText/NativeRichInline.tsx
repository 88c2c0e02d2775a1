/*
 * Draws one text, sending it through the inline parser only if it contains Markdown or formula
 * syntax. Null nodes mean that the text is shown as it stands.
 */
import { hasMarkdownOrMathSyntax, parseMarkdownInline } from "@velmora/markdown";
import { useMemo } from "react";
import { Text } from "react-native";
import { BREAKS_LONG_WORDS, type InlineLook, InlineRun } from "./InlineRun";

/** One title or text run, with its inline marks and formulas. */
export function NativeRichInline({
  text,
  selectable = false,
  ...look
}: { text: string } & InlineLook) {
  const nodes = useMemo(
    () => (hasMarkdownOrMathSyntax(text) ? parseMarkdownInline(text) : null),
    [text],
  );
  if (nodes) return <InlineRun nodes={nodes} selectable={selectable} {...look} />;
  // Plain text takes its look from `style` alone; `color`, `fontSize` and `lineHeight` are not
  // read here.
  const { style, accessible, numberOfLines } = look;
  return (
    <Text
      style={[BREAKS_LONG_WORDS, style]}
      selectable={selectable}
      accessible={accessible}
      numberOfLines={numberOfLines}
    >
      {text}
    </Text>
  );
}
