import { Text, View } from "react-native";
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
          <Text numberOfLines={1} style={styles.sheetSubheading}>
            {subtitle}
          </Text>
        ) : null}
      </View>
      {rightAction ? (
        <TextButton frame={frame} emphasis="accent" {...rightAction} />
      ) : (
        <View style={[styles.navSide, compact && COMPACT_SLOT]} />
      )}
    </View>
  );
}

const COMPACT_SLOT = { minHeight: 0 };

/** The mark on top of a bottom sheet. Dragging it does nothing. */
export function SheetGrabber({ frame: { styles } }: { frame: PresentationFrame }) {
  return (
    <View style={styles.sheetGrabberZone}>
      <View style={styles.sheetGrabber} />
    </View>
  );
}
