/*
 * Draws two full-width rows for a yes-or-no value, one with a sliding switch and one with a tick
 * box. Both are controlled: `toggleRow` turns `value` and `onChange` into the props of the
 * `Tappable`, and `ToggleTexts` draws the label and description. The rows differ in their role and
 * in the indicator, which follows the texts in a switch and precedes them in a check row.
 */
import { StyleSheet, Text, View } from "react-native";
import { type ControlProps, Tappable } from "../controls/Tappable";
import { UiIcon } from "../icons/UiIcon";
import { perPalette } from "../theme/frame";
import { CENTERED, circle, FILL_ROW, font, PILL, padding, ROW } from "../theme/parts";

/**
 * The thumb moves by alignment alone: `trackOn` aligns it to the end of the track, so it jumps
 * across without animation.
 */
const toggleStyles = perPalette((colors) =>
  StyleSheet.create({
    // The pressed fill reaches a little past the text on both sides.
    row: {
      ...ROW,
      ...padding(6, 4),
      marginHorizontal: -6,
      minHeight: 44,
      borderRadius: 10,
      gap: 10,
    },
    texts: FILL_ROW,
    label: { ...font(14, 21), color: colors.textPrimary },
    track: { ...PILL, width: 44, padding: 3, backgroundColor: colors.surfacePressed },
    trackOn: { alignItems: "flex-end", backgroundColor: colors.brand },
    thumb: { ...circle(20), backgroundColor: colors.textSecondary },
    thumbOn: { backgroundColor: colors.canvas },
    box: {
      ...CENTERED,
      width: 20,
      height: 20,
      borderRadius: 6,
      borderWidth: 1.5,
      borderColor: colors.textSecondary,
    },
  }),
);

/**
 * `onPress` is left out because `toggleRow` makes its own from `onChange`.
 */
interface ToggleProps extends Omit<ControlProps, "onPress"> {
  label: string;
  description?: string;
  value: boolean;
  /**
   * Receives the value wanted next, not the present one.
   */
  onChange: (value: boolean) => void;
}

function ToggleTexts({ frame, label, description }: ToggleProps) {
  const styles = toggleStyles(frame.colors);
  return (
    <View style={styles.texts}>
      <Text style={styles.label}>{label}</Text>
      {description ? <Text style={frame.styles.caption}>{description}</Text> : null}
    </View>
  );
}

/**
 * A plain function that returns props to spread, not a component. It passes on just the props
 * named here, so a further control prop must be added to reach the `Tappable`.
 */
function toggleRow({ frame, label, value, onChange, disabled, testID, style }: ToggleProps) {
  // Negates the value of this render: from false it asks for true, and asks for true again if the
  // parent has not taken it.
  const onPress = () => onChange(!value);
  return {
    frame,
    label,
    disabled,
    testID,
    onPress,
    "aria-checked": value,
    style: [toggleStyles(frame.colors).row, style],
  };
}

/** A whole row that acts as a switch. `stateLabel` says the state in words beside it. */
export function SwitchRow({ stateLabel, ...props }: ToggleProps & { stateLabel?: string }) {
  const { frame, value } = props;
  const styles = toggleStyles(frame.colors);
  return (
    <Tappable role="switch" {...toggleRow(props)}>
      <ToggleTexts {...props} />
      {stateLabel ? <Text style={frame.styles.caption}>{stateLabel}</Text> : null}
      <View style={[styles.track, value && styles.trackOn]}>
        <View style={[styles.thumb, value && styles.thumbOn]} />
      </View>
    </Tappable>
  );
}

export function CheckRow(props: ToggleProps) {
  // When checked, the primary button style lies over the box and the tick is drawn in the canvas
  // colour to stand out on it.
  const { frame, value } = props;
  return (
    <Tappable role="checkbox" {...toggleRow(props)}>
      <View style={[toggleStyles(frame.colors).box, value && frame.styles.primaryButton]}>
        {value && <UiIcon name="check" size={15} color={frame.colors.canvas} />}
      </View>
      <ToggleTexts {...props} />
    </Tappable>
  );
}
