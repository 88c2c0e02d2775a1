/*
 * Draws small pressable choices: free-standing chips, a row to hold them, and a bar of segments of
 * which one is current. None of them keeps the selection. It comes in through props, a press goes
 * out through a callback, and the look changes only once the caller passes the new value back.
 * Chips and segments both wrap `ChoiceFace` in a `Tappable` and take their colours from
 * `choiceStyles`, so a change to either shows in both.
 */
import type { ReactNode } from "react";
import { ScrollView, StyleSheet, Text, type TextStyle, View } from "react-native";
import { type ControlProps, Tappable } from "../controls/Tappable";
import type { UiIconName } from "../icons/glyphs";
import { UiIcon } from "../icons/UiIcon";
import { sheetStyles } from "../sheet/sheetStyles";
import { type PresentationFrame, perPalette } from "../theme/frame";
import { CENTERED_ROW, surfaces } from "../theme/parts";

/**
 * The transparent border of `segment` already takes up its one unit of width, so a later style
 * that merely colours the border does not shift the text.
 */
const choiceStyles = perPalette((colors) =>
  StyleSheet.create({
    surface: surfaces(colors).card,
    selected: surfaces(colors).active,
    content: { ...CENTERED_ROW, maxWidth: "100%", gap: 5 },
    segment: { borderWidth: 1, borderColor: "transparent", paddingHorizontal: 4 },
    text: {
      ...sheetStyles.segmentText,
      flexShrink: 1,
      fontWeight: "500",
      color: colors.textSecondary,
    },
    selectedText: { fontWeight: "600", color: colors.brand },
  }),
);

interface Choice {
  label: string;
  /** Spoken in place of the label. */
  accessibilityLabel?: string;
  icon?: UiIconName;
  /**
   * Applied last, so it wins over the selected look: a `color` given here stays on a selected
   * choice, while the icon still turns to the brand colour.
   */
  textStyle?: TextStyle;
}

/**
 * Returns a fragment without a View of its own, so the row layout and the gap between icon and
 * text come from the `content` style of the control around it.
 */
function ChoiceFace({
  frame: { colors },
  label,
  icon,
  textStyle,
  selected,
}: Choice & { frame: PresentationFrame; selected?: boolean }) {
  const styles = choiceStyles(colors);
  return (
    <>
      {icon && (
        <UiIcon name={icon} size={15} color={selected ? colors.brand : colors.textSecondary} />
      )}
      <Text numberOfLines={1} style={[styles.text, selected && styles.selectedText, textStyle]}>
        {label}
      </Text>
    </>
  );
}

export function Chip({
  label,
  accessibilityLabel = label,
  icon,
  textStyle,
  selected,
  style,
  ...control
}: ControlProps & Choice & { selected?: boolean; role?: "tab" | "checkbox" }) {
  // `frame` is left inside `control`, so that spreading `control` below hands it to `Tappable` as
  // well.
  const styles = choiceStyles(control.frame.colors);
  return (
    <Tappable
      {...control}
      label={accessibilityLabel}
      {...{ [control.role === "checkbox" ? "aria-checked" : "aria-selected"]: selected }}
      hitSlop={4}
      style={[
        sheetStyles.filterChip,
        styles.content,
        selected ? styles.selected : styles.surface,
        style,
      ]}
    >
      <ChoiceFace
        frame={control.frame}
        label={label}
        icon={icon}
        textStyle={textStyle}
        selected={selected}
      />
    </Tappable>
  );
}

/** Chips that wrap onto further lines or, with `scroll`, stay on one line that scrolls sideways. */
export function ChipRow({ scroll, children }: { scroll?: boolean; children: ReactNode }) {
  // The two layouts are different elements, so switching `scroll` on a mounted row makes React
  // mount the chips anew and lose their local state.
  if (!scroll) return <View style={sheetStyles.branchPreviewRow}>{children}</View>;
  // With "handled", a tap on a chip while the keyboard is open reaches the chip instead of being
  // spent on closing the keyboard.
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      style={UNSTRETCHED}
      contentContainerStyle={sheetStyles.filterRow}
    >
      {children}
    </ScrollView>
  );
}

/**
 * A ScrollView grows and shrinks by default. Without this the row would take up spare height in a
 * column.
 */
const UNSTRETCHED = { flexGrow: 0, flexShrink: 0 };

interface SegmentedControlProps<Id extends string> {
  frame: PresentationFrame;
  /**
   * Ids must be unique, since they serve as React keys and decide which segment is selected.
   */
  options: readonly (Choice & { id: Id; testID?: string; disabled?: boolean })[];
  /**
   * With undefined, or an id that is not among the options, no segment is selected.
   */
  value: Id | undefined;
  /**
   * Also called when the current segment is pressed again, as the press handler does not compare
   * ids.
   */
  onChange: (id: Id) => void;
  /** Each segment's test identifier is this followed by its id, unless it has its own. */
  testIDPrefix?: string;
  /**
   * Disables the whole bar. An option's own `disabled` adds to this and cannot lift it.
   */
  disabled?: boolean;
}

/** One choice among a few, or the tabs of a sheet. */
export function SegmentedControl<Id extends string>({
  frame,
  options,
  value,
  onChange,
  testIDPrefix,
  disabled,
}: SegmentedControlProps<Id>) {
  const styles = choiceStyles(frame.colors);
  return (
    <View role="tablist" style={[sheetStyles.segmented, styles.surface]}>
      {options.map(({ id, ...option }) => (
        <Tappable
          key={id}
          frame={frame}
          role="tab"
          label={option.accessibilityLabel ?? option.label}
          aria-selected={id === value}
          testID={option.testID ?? (testIDPrefix && testIDPrefix + id)}
          disabled={disabled || option.disabled}
          onPress={() => onChange(id)}
          style={[
            sheetStyles.segmentBtn,
            styles.content,
            styles.segment,
            id === value && styles.selected,
          ]}
        >
          <ChoiceFace {...option} frame={frame} selected={id === value} />
        </Tappable>
      ))}
    </View>
  );
}
