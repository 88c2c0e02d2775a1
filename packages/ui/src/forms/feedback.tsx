/*
 * Draws the feedback of a form: a toned message, a waiting row and a progress bar. The components
 * are stateless, and the message and the waiting row vanish when their text is empty, so callers
 * can pass a state string without a condition around it. Colours come from the tone helpers, and
 * each component also sets roles or live regions so that screen readers hear what is shown.
 */
import { ActivityIndicator, StyleSheet, Text, View } from "react-native";
import { UiIcon } from "../icons/UiIcon";
import { sheetStyles } from "../sheet/sheetStyles";
import type { PresentationFrame } from "../theme/frame";
import { FILL_ROW, font, HAIRLINE, PILL, padding } from "../theme/parts";
import { type Tone, toneColor, toneWash } from "./tones";

interface FeedbackProps {
  frame: PresentationFrame;
  testID?: string;
}

interface MessageProps extends FeedbackProps {
  /** Nothing is drawn while this is empty. */
  text: string | null | undefined;
}

/** Tells the outcome of an operation, or with another tone a warning or a hint. */
export function NoticeLine({
  frame: { colors },
  text,
  tone = "accent",
  testID,
}: MessageProps & { tone?: Tone }) {
  if (!text) return null;
  const color = toneColor(colors, tone);
  // Only "danger" interrupts a screen reader. The other tones wait for a pause in speech, even
  // "warning", which shares the icon.
  const alert = tone === "danger";
  return (
    <View
      accessible
      role={alert ? "alert" : "status"}
      aria-live={alert ? "assertive" : "polite"}
      testID={testID}
      style={[own.message, toneWash(colors, tone)]}
    >
      {(alert || tone === "warning") && (
        <View style={own.messageIcon}>
          <UiIcon name="warning" size={16} color={color} />
        </View>
      )}
      <Text style={[own.messageText, { color }]}>{text}</Text>
    </View>
  );
}

/** Tells why an operation failed. */
export function AlertLine(props: MessageProps) {
  // `tone` stands after the spread, so nothing in `props` can replace it.
  return <NoticeLine {...props} tone="danger" />;
}

/** A spinner beside what is being waited for. */
export function BusyRow({ frame, text, testID }: MessageProps) {
  if (!text) return null;
  return (
    <View aria-live="polite" testID={testID} style={sheetStyles.busyRow}>
      <ActivityIndicator size="small" color={frame.colors.brand} />
      <Text style={[frame.styles.secondary, FILL_ROW]}>{text}</Text>
    </View>
  );
}

interface ProgressBarProps extends FeedbackProps {
  /** From 0 to 1. */
  value: number;
  /**
   * Spoken by screen readers and not drawn.
   */
  label: string;
  tone?: Tone;
}

export function ProgressBar({
  frame: { colors },
  value,
  label,
  tone = "accent",
  testID,
}: ProgressBarProps) {
  // `value || 0` turns NaN into 0, which the clamp alone would let through to the width as "NaN%".
  // So 0.456 gives 46, 1.7 gives 100 and -0.2 gives 0.
  const percent = Math.round(Math.min(1, Math.max(0, value || 0)) * 100);
  return (
    <View
      accessible
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percent}
      testID={testID}
      style={[own.bar, { backgroundColor: colors.surfaceHover }]}
    >
      <View style={[own.bar, { width: `${percent}%`, backgroundColor: toneColor(colors, tone) }]} />
    </View>
  );
}

/**
 * `bar` shapes both the track and the fill inside it, and its hidden overflow clips the fill to
 * the rounded ends of the track.
 */
const own = StyleSheet.create({
  message: {
    ...padding(12, 9),
    flexDirection: "row",
    gap: 8,
    borderRadius: 10,
    borderWidth: HAIRLINE,
  },
  messageIcon: { paddingTop: 2 },
  messageText: { ...FILL_ROW, ...font(13, 20) },
  bar: { ...PILL, height: 6, overflow: "hidden" },
});
