import { ActivityIndicator, StyleSheet, Text } from "react-native";
import { type ControlProps, Tappable } from "../controls/Tappable";
import type { UiIconName } from "../icons/glyphs";
import { UiIcon } from "../icons/UiIcon";
import { sheetStyles } from "../sheet/sheetStyles";
import { CENTERED_ROW, font, PILL, padding } from "../theme/parts";

const INK = {
  primary: "canvas",
  secondary: "textPrimary",
  danger: "danger",
  link: "brand",
} as const;

interface SheetButtonProps extends ControlProps {
  label: string;
  /** Spoken in place of the label. */
  accessibilityLabel?: string;
  variant?: keyof typeof INK;
  icon?: UiIconName;
  /** Shows a spinner in place of the icon, and takes no presses. */
  busy?: boolean;
  /** Low enough for a list row or a card's header. */
  small?: boolean;
  /** Shares the width of a `ButtonRow` with its neighbours. */
  grow?: boolean;
  /** Cuts a long label at its end instead of wrapping it. */
  singleLine?: boolean;
}

/** The button of forms and cards. In a column it takes the full width. */
export function SheetButton({
  label,
  accessibilityLabel = label,
  variant = "secondary",
  icon,
  busy,
  small,
  grow,
  singleLine,
  disabled,
  style,
  ...control
}: SheetButtonProps) {
  const { colors, styles } = control.frame;
  const color = colors[INK[variant]];
  const outlined = { backgroundColor: colors.surface, borderColor: colors.border };
  const look = {
    primary: [sheetStyles.primaryBtn, styles.primaryButton],
    secondary: [sheetStyles.secondaryBtn, outlined],
    danger: [sheetStyles.secondaryBtn, styles.dangerButton],
    link: own.link,
  }[variant];
  const iconSize = small ? 14 : 17;

  return (
    <Tappable
      destructive={variant === "danger"}
      {...control}
      label={accessibilityLabel}
      filled={variant === "primary"}
      aria-busy={busy}
      disabled={disabled || busy}
      hitSlop={small ? 5 : undefined}
      style={[look, small && own.small, grow && own.grow, style]}
    >
      {busy ? (
        <ActivityIndicator aria-hidden size={iconSize} color={color} />
      ) : (
        icon && <UiIcon name={icon} size={iconSize} color={color} />
      )}
      <Text
        numberOfLines={singleLine ? 1 : undefined}
        style={[
          variant === "primary" ? sheetStyles.primaryBtnText : own.text,
          small && own.smallText,
          own.wrapping,
          { color },
        ]}
      >
        {label}
      </Text>
    </Tappable>
  );
}

const own = StyleSheet.create({
  link: { ...CENTERED_ROW, ...PILL, minHeight: 40, paddingHorizontal: 10, gap: 6 },
  small: { ...padding(12, 0), minHeight: 34, gap: 4 },
  grow: { flexGrow: 1, flexShrink: 1 },
  text: font(14, 20, "600"),
  smallText: font(13, 18),
  wrapping: { flexShrink: 1, paddingVertical: 4, textAlign: "center" },
});
