/*
 * Draws the pressable controls of the stage in the palette that is passed as theme. StageButton
 * and StageIconButton both render StageTap, which handles the press, the accessibility state and
 * the pressed look. They add the content and work out the colours from the theme and from whether
 * the control is selected or disabled.
 */
import type { StageThemePalette } from "@velmora/format";
import { Pressable } from "@velmora/platform/Pressable";
import {
  CENTERED_ROW,
  circle,
  font,
  PILL,
  reportPress,
  UiIcon,
  type UiIconName,
  useDoubleTapGuard,
} from "@velmora/ui";
import type { ReactNode } from "react";
import {
  ActivityIndicator,
  type PressableProps,
  type StyleProp,
  StyleSheet,
  Text,
  View,
  type ViewStyle,
} from "react-native";
import { dangerWash, outlined, stageStyles } from "./themeStyles";

/** Fill, outline and ink of each look. */
function looksOf(theme: StageThemePalette) {
  // The constant assertion makes each entry a tuple of three, which StageButton takes apart by
  // position. A key added here becomes a permitted look.
  return {
    plain: [theme.surfaceAlt, theme.border, theme.ink],
    quiet: ["transparent", "transparent", theme.ink],
    primary: [theme.accent, theme.accent, theme.primaryInk],
    tinted: [theme.accentSoft, theme.accent, theme.accent],
    warning: [theme.surfaceAlt, theme.warning, theme.warning],
    destructive: [dangerWash(0.1), theme.danger, theme.danger],
    danger: [theme.danger, theme.danger, "#FFFFFF"],
    disabled: [theme.disabledBg, theme.border, theme.disabledFg],
  } as const;
}

export interface StageTapProps {
  theme: StageThemePalette;
  /**
   * The result is ignored, so a promise from an asynchronous handler is not awaited.
   */
  onPress(): unknown;
  accessibilityLabel?: string;
  role?: PressableProps["role"];
  selected?: boolean;
  disabled?: boolean;
  hitSlop?: number;
  testID?: string;
  style?: StyleProp<ViewStyle>;
}

/** The base of every control that is drawn in the stage's palette. */
export function StageTap({
  theme,
  onPress,
  accessibilityLabel,
  selected,
  role = "button",
  style,
  ...props
}: StageTapProps & { children?: ReactNode }) {
  // A switch tells assistive technology that it is checked, any other role that it is selected.
  // Without a selected prop the attribute stays undefined.
  const state = role === "switch" ? { "aria-checked": selected } : { "aria-selected": selected };
  return (
    <Pressable
      {...props}
      {...state}
      role={role}
      aria-label={accessibilityLabel}
      onPress={() => {
        // The press is reported first, so it is reported even if the handler throws.
        reportPress();
        onPress();
      }}
      style={({ pressed }) => [style, pressed && stageStyles(theme).pressed]}
    />
  );
}

export interface StageButtonProps extends StageTapProps {
  label?: string;
  icon?: UiIconName;
  /** The colour of a dot before the label. */
  dot?: string;
  /** A selected button is "primary" unless this says otherwise. */
  look?: keyof ReturnType<typeof looksOf>;
  spinning?: boolean;
  maxLabelWidth?: number;
}

export function StageButton({
  label,
  icon,
  dot,
  look,
  spinning,
  maxLabelWidth,
  style,
  ...props
}: StageButtonProps) {
  // Read from props instead of being taken out of them, so that they still reach StageTap through
  // the spread.
  const { theme, selected, disabled } = props;
  // Disabled goes before look, and look before selected: a selected button with the look "tinted"
  // stays tinted, and turns to "disabled" once it is disabled.
  const [fill, outline, color] =
    looksOf(theme)[disabled ? "disabled" : (look ?? (selected ? "primary" : "plain"))];
  // Hooks can't be called conditionally, so each button calls this one and the argument tells
  // whether its look is a dangerous one. The result comes last in the style list and so wins over
  // the caller's style.
  const guard = useDoubleTapGuard(look === "destructive" || look === "danger");
  return (
    <StageTap {...props} style={[styles.pill, outlined(fill, outline), style, guard]}>
      {spinning && <ActivityIndicator size="small" color={color} />}
      {icon && <UiIcon name={icon} size={16} color={color} />}
      {dot ? <View style={[styles.dot, outlined(dot, selected ? color : dot)]} /> : null}
      {label ? (
        <Text numberOfLines={1} style={[styles.label, { color, maxWidth: maxLabelWidth }]}>
          {label}
        </Text>
      ) : null}
    </StageTap>
  );
}

/**
 * The label is required here, because an icon has no text that could name the control to a screen
 * reader.
 */
export function StageIconButton({
  icon,
  style,
  ...props
}: StageTapProps & { icon: UiIconName; accessibilityLabel: string }) {
  const { theme, selected, disabled } = props;
  const { round, chosen } = stageStyles(theme);
  return (
    <StageTap {...props} style={[round, selected && chosen, disabled && styles.faded, style]}>
      <UiIcon name={icon} size={20} color={selected ? theme.accent : theme.muted} />
    </StageTap>
  );
}

/**
 * The minimum of 44 each way keeps a button with only a small icon easy to hit. The label may
 * shrink, so a long one is cut off within the pill, and tabular digits keep a changing number from
 * shifting the layout.
 */
const styles = StyleSheet.create({
  pill: {
    ...CENTERED_ROW,
    ...PILL,
    minHeight: 44,
    minWidth: 44,
    maxWidth: "100%",
    paddingHorizontal: 14,
    gap: 6,
  },
  label: { ...font(13, 18, "600"), flexShrink: 1, fontVariant: ["tabular-nums"] },
  dot: circle(11),
  faded: { opacity: 0.45 },
});
