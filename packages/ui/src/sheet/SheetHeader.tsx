/*
 * Draws the top of a sheet: a title between two actions, and the grabber mark. Without a right
 * action an empty view holds that side open, and a long subtitle may spread into it.
 */
import { StyleSheet, Text, View } from "react-native";
import { TextButton } from "../controls/buttons";
import type { PresentationFrame } from "../theme/frame";

export interface SheetAction {
  label: string;
  testID?: string;
  disabled?: boolean;
  onPress: () => void;
}

interface SheetHeaderProps {
  frame: PresentationFrame;
  title: string;
  subtitle?: string;
  /**
   * Hides the subtitle and removes the minimum height of the empty right side.
   */
  compact?: boolean;
  leftAction: SheetAction;
  rightAction?: SheetAction;
}

export function SheetHeader({
  frame,
  title,
  subtitle,
  compact,
  leftAction,
  rightAction,
}: SheetHeaderProps) {
  const { styles } = frame;
  return (
    <View style={[styles.sheetHeader, compact && styles.sheetHeaderCompact]}>
      <TextButton frame={frame} {...leftAction} />
      <View style={styles.sheetTitleStack}>
        <Text role="heading" numberOfLines={1} style={styles.sheetHeading}>
          {title}
        </Text>
        {subtitle && !compact ? (
          <View style={[own.subtitle, !rightAction && own.intoSlot]}>
            <Text numberOfLines={1} style={[styles.sheetSubheading, own.subtitleText]}>
              {subtitle}
            </Text>
            {!rightAction && <View style={own.slot} />}
          </View>
        ) : null}
      </View>
      {rightAction ? (
        <TextButton frame={frame} emphasis="accent" {...rightAction} />
      ) : (
        <View style={[styles.navSide, compact && own.compactSlot]} />
      )}
    </View>
  );
}

/**
 * The negative margin widens the subtitle's row by 64 and the slot inside takes those 64 back, so
 * a short subtitle stays where it was. With a shrink factor of 100,000 against the text's 1, the
 * slot yields first: a text 30 too wide leaves it about 34 and is not cut. Both styles need this
 * same width.
 */
const EMPTY_SLOT_WIDTH = 64;

const own = StyleSheet.create({
  compactSlot: { minHeight: 0 },
  subtitle: { flexDirection: "row" },
  subtitleText: { flexGrow: 1, flexShrink: 1 },
  // A subtitle is centred while it fits, and takes the empty slot at the right before it is cut.
  intoSlot: { marginRight: -EMPTY_SLOT_WIDTH },
  slot: { width: EMPTY_SLOT_WIDTH, flexShrink: 100_000 },
});

/** The mark on top of a bottom sheet. Dragging it does nothing. */
export function SheetGrabber({ frame: { styles } }: { frame: PresentationFrame }) {
  return (
    <View style={styles.sheetGrabberZone}>
      <View style={styles.sheetGrabber} />
    </View>
  );
}
