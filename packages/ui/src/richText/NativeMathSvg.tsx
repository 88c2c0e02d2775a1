import { useMemo } from "react";
import { ScrollView, StyleSheet, Text, View } from "react-native";
import { parse, SvgAst } from "react-native-svg";
import { renderMobileLatexSvg } from "./formulaCache";
import { formulaSize } from "./formulaSize";

interface NativeMathSvgProps {
  tex: string;
  display?: boolean;
  fontSize: number;
  color: string;
  /** A wider inline formula is scaled down. A display formula scrolls instead. */
  maxWidth?: number;
}

function toDrawing(svg: string | undefined, color: string) {
  try {
    return svg ? parse(svg.replaceAll("currentColor", color)) : null;
  } catch {
    return null;
  }
}

export function NativeMathSvg({
  tex,
  display = false,
  fontSize,
  color,
  maxWidth,
}: NativeMathSvgProps) {
  const formula = useMemo(() => renderMobileLatexSvg(tex, display), [tex, display]);
  const drawing = useMemo(() => toDrawing(formula?.svg, color), [formula, color]);

  if (!formula || formula.error || !drawing) {
    const look = { color, fontSize: Math.max(11, Math.round(fontSize * 0.86)) };
    return (
      <Text selectable={display} style={[styles.source, look]}>
        {tex}
      </Text>
    );
  }

  const size = formulaSize(formula, fontSize, display ? undefined : maxWidth);
  const picture = (
    <View role="img" aria-label={tex} style={[size, !display && styles.inline]}>
      <SvgAst ast={drawing} override={size} />
    </View>
  );
  if (!display) return picture;
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      contentContainerStyle={styles.display}
    >
      {picture}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  source: { fontFamily: "monospace", flexShrink: 1 },
  inline: { marginHorizontal: 2, alignItems: "center", justifyContent: "center" },
  display: { minWidth: "100%", alignItems: "center", justifyContent: "center" },
});
