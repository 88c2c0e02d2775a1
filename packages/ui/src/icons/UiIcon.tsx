/*
 * Draws the glyph that the table holds for a name, and skips the redraw while name, colour and
 * size stay the same.
 */
import { memo } from "react";
import { StyleSheet } from "react-native";
import { GLYPHS, type UiIconName } from "./glyphs";

interface UiIconProps {
  name: UiIconName;
  color: string;
  size?: number;
}

/** Decoration only: the control around an icon carries the label. */
export const UiIcon = memo(function UiIcon({ name, color, size = 22 }: UiIconProps) {
  // Needs a capital first letter, or JSX would take it for a built-in element.
  const Glyph = GLYPHS[name];
  return <Glyph aria-hidden color={color} size={size} strokeWidth={1.8} style={styles.glyph} />;
});

/**
 * Keeps the icon at full size beside long text in a tight row.
 */
const styles = StyleSheet.create({ glyph: { flexShrink: 0 } });
