// biome-ignore-all lint/suspicious/noArrayIndexKey: parsed text has no identity but its position
import {
  flattenInlineSegments,
  type InlineSegment,
  type MarkdownInline,
  splitIntoLines,
  type TextSegment,
} from "@velmora/markdown";
import {
  type StyleProp,
  StyleSheet,
  Text,
  type TextProps,
  type TextStyle,
  View,
  type ViewStyle,
} from "react-native";
import { openLink } from "../openLink";
import { NativeMathSvg } from "./NativeMathSvg";

/**
 * Mostly transparent, so it tints whatever surface lies below. A look can replace it through
 * `codeBg`.
 */
const CODE_BACKGROUND = "rgba(128, 148, 138, 0.16)";
/**
 * A row of views has no text alignment, so each `textAlign` value maps to the flex position of the
 * row's pieces. The keys are also the values that `InlineLook` accepts.
 */
const JUSTIFY = { left: "flex-start", center: "center", right: "flex-end" } as const;

/** In a row, a browser keeps a text as wide as its longest word unless it is told otherwise. */
export const BREAKS_LONG_WORDS = { minWidth: 0, maxWidth: "100%" } as const;

/**
 * `color`, `fontSize` and `lineHeight` are required because a formula cannot take them from a text
 * style. A run without formulas ignores these three and `textAlign`, so a caller must put the same
 * values into `style` as well.
 */
export interface InlineLook {
  style?: StyleProp<TextStyle>;
  color: string;
  fontSize: number;
  lineHeight: number;
  linkColor?: string;
  codeBg?: string;
  interactiveLinks?: boolean;
  selectable?: boolean;
  accessible?: boolean;
  /** Has no effect on a run with formulas. */
  numberOfLines?: number;
  /** These three shape the rows in which a run with formulas is laid out. */
  containerStyle?: StyleProp<ViewStyle>;
  textAlign?: keyof typeof JUSTIFY;
  pointerEvents?: ViewStyle["pointerEvents"];
}

/**
 * Both marks share one style property and a later value would replace an earlier one, so a struck
 * link needs the combined form.
 */
function decorationOf({ strike, href }: TextSegment["marks"]): TextStyle | undefined {
  if (href) return { textDecorationLine: strike ? "underline line-through" : "underline" };
  return strike ? { textDecorationLine: "line-through" } : undefined;
}

/** A line that broke at the spaces around inline code would keep a stub of its background. */
const withClingingPadding = (code: string) => code.replace(/^ | $/g, "\u00a0");

/**
 * Draws one text segment. The caller's style comes first in the list, so the marks, the code font
 * and the link colour win over it.
 */
function MarkedText({
  segment,
  look,
  style,
  ...props
}: { segment: TextSegment; look: InlineLook } & TextProps) {
  const { bold, italic, href } = segment.marks;
  const { linkColor, codeBg = CODE_BACKGROUND, interactiveLinks = true } = look;
  // With interactive links off there is no target: the text loses its role, press handler and link
  // colour, but keeps the underline, which depends on `href` alone.
  const target = interactiveLinks ? href : undefined;
  return (
    <Text
      {...props}
      role={target ? "link" : undefined}
      onPress={target ? () => void openLink(target) : undefined}
      style={[
        style,
        bold && styles.bold,
        italic && styles.italic,
        segment.code && { fontFamily: "monospace", backgroundColor: codeBg },
        decorationOf(segment.marks),
        target && linkColor ? { color: linkColor } : undefined,
      ]}
    >
      {segment.code ? withClingingPadding(segment.value) : segment.value}
    </Text>
  );
}

interface RunProps {
  segments: InlineSegment[];
  look: InlineLook;
}

/**
 * Nests all segments in one `Text`, so that lines can break inside any of them and `numberOfLines`
 * counts the whole run. Whatever is not text becomes a line break, which is right only because
 * `InlineRun` sends every run with a formula to the other layout.
 */
function TextRun({ segments, look }: RunProps) {
  const { style, selectable, accessible, numberOfLines } = look;
  return (
    <Text
      style={[BREAKS_LONG_WORDS, style]}
      selectable={selectable}
      accessible={accessible}
      numberOfLines={numberOfLines}
    >
      {segments.map((segment, index) =>
        segment.kind === "text" ? (
          <MarkedText
            key={index}
            segment={segment}
            look={look}
            style={segment.placeholder && styles.italic}
          />
        ) : (
          "\n"
        ),
      )}
    </Text>
  );
}

/** Android places views inside a text badly, so a run with formulas is laid out as wrapping rows. */
function FormulaRun({ segments, look }: RunProps) {
  const { color, fontSize, lineHeight, textAlign = "left", pointerEvents } = look;
  // The minimum height keeps a row with no pieces as tall as a line of text.
  const line = { minHeight: lineHeight, justifyContent: JUSTIFY[textAlign], pointerEvents };
  // Each line is a row that wraps its pieces, and each text piece carries the font itself because
  // a view does not pass one down. If the look sets `accessible`, the outer view takes that value
  // and the text pieces get false, so they are not separate stops beside the whole; if it is
  // unset, they are left alone.
  return (
    <View
      accessible={look.accessible}
      style={[styles.lines, { pointerEvents }, look.containerStyle]}
    >
      {splitIntoLines(segments).map((pieces, lineIndex) => (
        <View key={lineIndex} style={[styles.line, line]}>
          {pieces.map((piece, index) =>
            piece.kind === "math" ? (
              <NativeMathSvg
                key={index}
                tex={piece.tex}
                strike={piece.strike}
                fontSize={fontSize}
                color={color}
              />
            ) : (
              <MarkedText
                key={index}
                segment={piece}
                look={look}
                selectable={look.selectable}
                accessible={look.accessible === undefined ? undefined : false}
                style={[look.style, BREAKS_LONG_WORDS, { color, fontSize, lineHeight }]}
              />
            ),
          )}
        </View>
      ))}
    </View>
  );
}

/**
 * One formula is enough to move the whole run to wrapping rows, so its text then wraps piece by
 * piece and `numberOfLines` no longer applies.
 */
export function InlineRun({ nodes, ...look }: { nodes: MarkdownInline[] } & InlineLook) {
  const segments = flattenInlineSegments(nodes);
  const Run = segments.some(({ kind }) => kind === "math") ? FormulaRun : TextRun;
  return <Run segments={segments} look={look} />;
}

/**
 * The pieces of a row are centred on one another, so text stands at the middle of a taller
 * formula.
 */
const styles = StyleSheet.create({
  bold: { fontWeight: "700" },
  italic: { fontStyle: "italic" },
  lines: { flexShrink: 1, maxWidth: "100%" },
  line: { flexDirection: "row", flexWrap: "wrap", alignItems: "center", alignContent: "center" },
});
