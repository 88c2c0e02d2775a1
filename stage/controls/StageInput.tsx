/*
 * Draws a text field in the colours of the given palette and keeps track of its own focus, so that
 * the border turns to the accent colour while the user types. Props go on to the confirmed input
 * and may replace the defaults set before them, but the caller's focus handlers and style are
 * joined with the field's own.
 */
import type { StageThemePalette } from "@velmora/format";
import { ConfirmedTextInput, type ConfirmedTextInputProps, font, padding } from "@velmora/ui";
import { useState } from "react";
import { StyleSheet } from "react-native";
import { outlined, perTheme } from "./themeStyles";

export interface StageInputProps extends ConfirmedTextInputProps {
  theme: StageThemePalette;
  /** The least height, which makes the field one of several lines. */
  tall?: number;
}

/**
 * A tall of 0 still counts as given. A tall of 120 replaces the usual minHeight of 44, because
 * later styles win.
 */
export function StageInput({ theme, tall, style, onFocus, onBlur, ...props }: StageInputProps) {
  const [focused, setFocused] = useState(false);
  const styles = stylesOf(theme);
  return (
    <ConfirmedTextInput
      aria-label={props.placeholder}
      placeholderTextColor={theme.disabledFg}
      cursorColor={theme.accent}
      multiline={tall !== undefined}
      {...props}
      onFocus={(event) => {
        setFocused(true);
        onFocus?.(event);
      }}
      onBlur={(event) => {
        setFocused(false);
        onBlur?.(event);
      }}
      style={[
        styles.input,
        tall !== undefined && { minHeight: tall, textAlignVertical: "top" },
        focused && styles.focused,
        style,
      ]}
    />
  );
}

const stylesOf = perTheme((theme) =>
  StyleSheet.create({
    input: {
      ...font(14, 21),
      ...padding(12, 10),
      ...outlined(theme.surfaceAlt, theme.border),
      minHeight: 44,
      minWidth: 0,
      borderRadius: 12,
      color: theme.ink,
    },
    focused: { borderColor: theme.accent },
  }),
);
