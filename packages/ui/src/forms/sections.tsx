/*
 * Supplies the static building blocks of a sheet: cards, labels, explanations, tags, button rows
 * and the box for an empty list. They hold no state and handle no presses; buttons come in as
 * children or as a card's `accessory`. Layout comes from the shared sheet styles, while colours
 * are added at render from the frame's palette and an optional tone.
 */
import type { ReactNode } from "react";
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from "react-native";
import type { UiIconName } from "../icons/glyphs";
import { UiIcon } from "../icons/UiIcon";
import { sheetStyles } from "../sheet/sheetStyles";
import type { PresentationFrame } from "../theme/frame";
import { type Tone, toneColor, toneWash } from "./tones";

interface SectionProps {
  frame: PresentationFrame;
  testID?: string;
  children?: ReactNode;
}

interface CardProps extends SectionProps {
  /**
   * Without it, or with an empty one, the whole header is left out, so `icon` and `accessory` do
   * not show either.
   */
  title?: string;
  /** For a card that must be announced when it appears. */
  titleRole?: "alert";
  icon?: UiIconName;
  /** Stands at the right of the title: a tag or a small button. */
  accessory?: ReactNode;
  /** Colours the border and the icon. */
  tone?: Tone;
  style?: StyleProp<ViewStyle>;
}

/**
 * The title's text takes the tone's colour for "danger" alone. With "warning" the border and icon
 * change and the title stays in the primary text colour.
 */
export function Card({
  frame: { colors },
  title,
  titleRole,
  icon,
  accessory,
  tone,
  style,
  testID,
  children,
}: CardProps) {
  // Leaving `tone` out is not the same as passing "accent": both give a brand-coloured icon, but
  // only the explicit tone colours the border too.
  const accent = toneColor(colors, tone ?? "accent");
  const look = { backgroundColor: colors.surface, borderColor: tone ? accent : colors.border };
  return (
    <View testID={testID} style={[sheetStyles.card, look, style]}>
      {title ? (
        <View style={sheetStyles.cardHeader}>
          {icon && <UiIcon name={icon} size={18} color={accent} />}
          <Text
            role={titleRole}
            style={[
              sheetStyles.cardTitle,
              { color: tone === "danger" ? accent : colors.textPrimary },
            ]}
          >
            {title}
          </Text>
          {accessory}
        </View>
      ) : null}
      {children}
    </View>
  );
}

/**
 * The children land inside a Text, so they should be strings or inline text, not views. The same
 * holds for `Description` and `Tag`.
 */
export function SectionLabel({ frame, testID, children }: SectionProps) {
  return (
    <Text testID={testID} style={[sheetStyles.label, { color: frame.colors.textSecondary }]}>
      {children}
    </Text>
  );
}

/** A paragraph of explanation. */
export function Description({
  frame,
  tone = "muted",
  testID,
  children,
}: SectionProps & { tone?: Tone }) {
  return (
    <Text testID={testID} style={[sheetStyles.cardDesc, { color: toneColor(frame.colors, tone) }]}>
      {children}
    </Text>
  );
}

/**
 * Text, outline and fill all derive from the one tone. The text is cut to a single line, which
 * keeps a long tag from growing in height.
 */
export function Tag({
  frame: { colors },
  tone = "accent",
  testID,
  children,
}: SectionProps & { tone?: Tone }) {
  return (
    <View testID={testID} style={[sheetStyles.tag, toneWash(colors, tone)]}>
      <Text numberOfLines={1} style={[sheetStyles.tagText, { color: toneColor(colors, tone) }]}>
        {children}
      </Text>
    </View>
  );
}

/** Buttons side by side, wrapping where they do not fit. */
export function ButtonRow({ children }: { children: ReactNode }) {
  return <View style={[sheetStyles.inlineBtns, own.wrapping]}>{children}</View>;
}

interface EmptyBoxProps extends SectionProps {
  icon?: UiIconName;
  title?: string;
  message?: string;
}

/** What stands in place of a list that has nothing in it. */
export function EmptyBox({
  frame: { colors, styles },
  icon,
  title,
  message,
  testID,
  children,
}: EmptyBoxProps) {
  // `title` and `message` are tested with a ternary because `&&` would pass an empty string on as
  // a child of the View, and React Native wants strings inside a Text. Children come last, which
  // suits a button below the message.
  return (
    <View testID={testID} style={sheetStyles.emptyBox}>
      {icon && <UiIcon name={icon} size={28} color={colors.textSecondary} />}
      {title ? <Text style={[styles.rowTitle, own.centered]}>{title}</Text> : null}
      {message ? <Text style={styles.emptyMessage}>{message}</Text> : null}
      {children}
    </View>
  );
}

const own = StyleSheet.create({
  wrapping: { flexWrap: "wrap" },
  centered: { textAlign: "center" },
});
