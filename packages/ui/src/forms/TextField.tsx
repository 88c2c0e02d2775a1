import { TextField as PlainField, type TextFieldProps } from "@velmora/platform/TextField";
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { sheetStyles } from "../sheet/sheetStyles";
import { type PresentationFrame, perPalette } from "../theme/frame";
import { SectionLabel } from "./sections";

const fieldStyles = perPalette((colors) =>
  StyleSheet.create({
    input: {
      minWidth: 0,
      color: colors.textPrimary,
      backgroundColor: colors.surface,
      borderColor: colors.border,
    },
    focused: { borderColor: colors.focus },
    labelled: { gap: 6 },
  }),
);

/** Android paints the selection in exactly the colour given, and an opaque one hides the text. */
export function caretLook(color: string) {
  return { cursorColor: color, selectionHandleColor: color, selectionColor: `${color}55` };
}

/** The look of a form field, to spread on any kind of text input. */
export function fieldLook({ colors }: PresentationFrame, multiline = false) {
  return {
    multiline,
    placeholderTextColor: `${colors.textSecondary}B3`,
    ...caretLook(colors.brand),
    style: [sheetStyles.input, multiline && sheetStyles.multilineInput, fieldStyles(colors).input],
  };
}

/** For fields that take an address or a file name. */
export const VERBATIM = { autoCapitalize: "none", autoCorrect: false, spellCheck: false } as const;

interface FormFieldProps extends TextFieldProps {
  frame: PresentationFrame;
  /** Shown above the field. Without one, the placeholder names it to accessibility services. */
  label?: string;
}

export function TextField({ frame, label, style, onFocus, onBlur, ...props }: FormFieldProps) {
  const [focused, setFocused] = useState(false);
  const styles = fieldStyles(frame.colors);
  const look = fieldLook(frame, props.multiline);
  const input = (
    <PlainField
      aria-label={props.accessibilityLabel ?? label ?? props.placeholder}
      {...look}
      {...props}
      onFocus={(event) => {
        setFocused(true);
        onFocus?.(event);
      }}
      onBlur={(event) => {
        setFocused(false);
        onBlur?.(event);
      }}
      style={[look.style, focused && styles.focused, style]}
    />
  );
  if (!label) return input;
  return (
    <View style={styles.labelled}>
      <SectionLabel frame={frame}>{label}</SectionLabel>
      {input}
    </View>
  );
}
