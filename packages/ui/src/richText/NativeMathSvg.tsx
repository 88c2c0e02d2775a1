/*
 * Draws a TeX formula as a picture, or shows its source when that fails. The source is rendered to
 * SVG, sized for the font and the screen's density, coloured and parsed into a tree. Inline
 * formulas go bare into the caller's row, while display ones get a row or a scroller of their own.
 */
import { FORMULA_MARGIN, renderMobileLatexSvg } from "@velmora/markdown";
import { useMemo } from "react";
import { PixelRatio, ScrollView, StyleSheet, Text, View } from "react-native";
import { parse, SvgAst } from "react-native-svg";
import { CENTERED_ROW } from "../theme/parts";
import { formulaSize } from "./formulaSize";

interface NativeMathSvgProps {
  tex: string;
  display?: boolean;
  fontSize: number;
  color: string;
  /** Whether a formula wider than its row is scaled down, as an inline one is. Else it scrolls. */
  fit?: boolean;
  strike?: boolean;
}

/**
 * Returns null both for missing markup and for markup that does not parse, so the caller has a
 * single failure to handle.
 */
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
  fit = !display,
  strike,
}: NativeMathSvgProps) {
  const formula = useMemo(() => renderMobileLatexSvg(tex, display), [tex, display]);
  // A failed step passes a falsy value on: no size means no markup, and no markup no drawing. The
  // second hook therefore still runs on failure, and the early return has to stay below it.
  const size = formula && formulaSize(formula, fontSize, PixelRatio.get());
  const svg = size && formula.svg;
  const drawing = useMemo(() => toDrawing(svg, color), [svg, color]);

  if (!size || !drawing) {
    // The source is set at 86% of the font size but not below 11: 14 gives 12, and 12 gives 11
    // instead of 10.
    const look = { color, fontSize: Math.max(11, Math.round(fontSize * 0.86)) };
    return (
      <Text selectable={display} style={[styles.source, look, strike && styles.struck]}>
        {tex}
      </Text>
    );
  }

  // A fitted box has a ratio instead of a height, so the height follows when the row narrows it:
  // 300 by 60 squeezed to 150 becomes 30 high.
  const box = fit ? { width: size.width, aspectRatio: size.width / size.height } : size;
  const picture = (
    <View
      role="img"
      aria-label={tex}
      style={[box, fit && styles.fitted, !display && styles.inline]}
    >
      <SvgAst ast={drawing} override={{ ...size, style: styles.drawing }} />
      {strike && <View style={[styles.stroke, { backgroundColor: color }]} />}
    </View>
  );
  if (!display) return picture;
  if (fit) return <View style={styles.row}>{picture}</View>;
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
  source: { fontFamily: "monospace", flexShrink: 1, minWidth: 0 },
  struck: { textDecorationLine: "line-through" },
  stroke: {
    position: "absolute",
    top: "50%",
    left: -FORMULA_MARGIN,
    right: -FORMULA_MARGIN,
    height: 1,
  },
  fitted: { flexShrink: 1 },
  drawing: { position: "absolute", maxWidth: "100%", maxHeight: "100%" },
  inline: { marginHorizontal: FORMULA_MARGIN },
  row: CENTERED_ROW,
  display: { minWidth: "100%", alignItems: "center", justifyContent: "center" },
});
