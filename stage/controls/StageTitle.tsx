import { NativeRichInline } from "@velmora/ui";
import { type StyleProp, StyleSheet, type TextStyle } from "react-native";

interface StageTitleProps {
  /** Markdown, as a topic's title is. */
  text: string;
  style: StyleProp<TextStyle>;
  numberOfLines?: number;
}

/** A title in a list or a bar, with its formulas typeset in the size and colour of its style. */
export function StageTitle({ text, style, numberOfLines }: StageTitleProps) {
  const { color, fontSize = 14, lineHeight = 20, textAlign } = StyleSheet.flatten(style) ?? {};
  return (
    <NativeRichInline
      text={text}
      style={style}
      color={String(color)}
      fontSize={fontSize}
      lineHeight={lineHeight}
      textAlign={textAlign === "center" ? "center" : "left"}
      numberOfLines={numberOfLines}
      interactiveLinks={false}
    />
  );
}
