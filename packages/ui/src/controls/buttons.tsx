/*
 * Builds the button shapes on top of Tappable, which handles presses, disabling and the double-tap
 * guard. Each button turns its emphasis or state into a fill, an ink colour and a style list, then
 * spreads its remaining props, frame included, into Tappable. The caller's style comes last in the
 * list, so it overrides the shared ones.
 */
import { memo } from "react";
import { StyleSheet, Text } from "react-native";
import type { UiIconName } from "../icons/glyphs";
import { UiIcon } from "../icons/UiIcon";
import { type ControlProps, Tappable } from "./Tappable";

type Emphasis = "quiet" | "primary" | "accent" | "danger";

/**
 * Maps an emphasis to a colour role, not a colour, so icons follow the theme of the current frame.
 */
const ICON_INK = {
  quiet: "textPrimary",
  primary: "canvas",
  accent: "brand",
  danger: "danger",
} as const;

interface ButtonProps extends ControlProps {
  label: string;
  emphasis?: Emphasis;
  onLongPress?: () => void;
}

interface IconButtonProps extends ButtonProps {
  name: UiIconName;
  size?: number;
  compact?: boolean;
  floating?: boolean;
  hint?: string;
}

export function IconButton({
  name,
  emphasis = "quiet",
  size = 21,
  compact,
  floating,
  hint,
  style,
  ...control
}: IconButtonProps) {
  const { colors, styles } = control.frame;
  const filled = emphasis === "primary";
  // Order matters around the spread: destructive comes before it, so a caller can override the
  // value taken from emphasis, while filled comes after it and always follows emphasis.
  return (
    <Tappable
      destructive={emphasis === "danger"}
      {...control}
      filled={filled}
      accessibilityHint={hint}
      hitSlop={compact || floating ? 5 : 2}
      style={[
        styles.iconButton,
        compact && styles.iconButtonCompact,
        floating && styles.iconButtonFloating,
        filled && styles.primaryButton,
        style,
      ]}
    >
      <UiIcon name={name} size={size} color={colors[ICON_INK[emphasis]]} />
    </Tappable>
  );
}

/**
 * The default for emphasis reads primary, so primary must be destructured first. An explicit
 * emphasis wins: primary with emphasis "danger" gives a danger button.
 */
export function TextButton({
  primary,
  emphasis = primary ? "primary" : "quiet",
  style,
  ...control
}: ButtonProps & { primary?: boolean }) {
  const { styles } = control.frame;
  // Accent is filled here, whereas IconButton leaves it unfilled and only tints the icon.
  const filled = emphasis === "primary" || emphasis === "accent";
  const danger = emphasis === "danger";
  return (
    <Tappable
      destructive={danger}
      {...control}
      filled={filled}
      hitSlop={5}
      style={[
        styles.textButton,
        filled && styles.primaryButton,
        danger && styles.dangerButton,
        style,
      ]}
    >
      <Text
        style={[styles.buttonLabel, filled && styles.primaryLabel, danger && styles.dangerText]}
      >
        {control.label}
      </Text>
    </Tappable>
  );
}

interface HeaderToolButtonProps extends ControlProps {
  icon: UiIconName;
  /** Shown beside the icon. */
  label?: string;
  accessibilityLabel: string;
  active?: boolean;
  primary?: boolean;
}

/**
 * The memo helps only while props stay shallowly equal; a new onPress or style object on each
 * render defeats it.
 */
export const HeaderToolButton = memo(function HeaderToolButton({
  icon,
  label,
  accessibilityLabel,
  active,
  primary,
  style,
  ...control
}: HeaderToolButtonProps) {
  const { colors, styles } = control.frame;
  // Primary wins over active for the ink, although the active styles still apply beneath the
  // primary ones.
  const ink = primary ? "primary" : active ? "accent" : "quiet";
  // The spoken name is accessibilityLabel even when a visible label is shown. An inactive button
  // leaves aria-selected out instead of reporting false.
  return (
    <Tappable
      {...control}
      label={accessibilityLabel}
      filled={primary}
      aria-selected={active || undefined}
      hitSlop={4}
      style={[
        styles.headerToolBtn,
        active && styles.headerToolBtnActive,
        primary && styles.headerToolBtnPrimary,
        !label && own.iconOnly,
        style,
      ]}
    >
      <UiIcon name={icon} size={18} color={colors[ICON_INK[ink]]} />
      {label ? (
        <Text
          numberOfLines={1}
          style={[
            styles.headerToolLabel,
            active && styles.headerToolLabelActive,
            primary && styles.headerToolLabelPrimary,
          ]}
        >
          {label}
        </Text>
      ) : null}
    </Tappable>
  );
});

const own = StyleSheet.create({ iconOnly: { paddingHorizontal: 8 } });
