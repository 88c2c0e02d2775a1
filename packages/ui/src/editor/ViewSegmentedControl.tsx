/*
 * Switches between the map and the outline with two segments. The segment of the current view is
 * an inert, hidden-from-accessibility `View`, and the other is a button that asks the parent to
 * toggle. The parent owns `view`, so nothing changes here until it passes the new value.
 */
import { StyleSheet, Text, View } from "react-native";
import { Tappable } from "../controls/Tappable";
import { UiIcon } from "../icons/UiIcon";
import type { PresentationFrame } from "../theme/frame";
import { ROW } from "../theme/parts";

/**
 * Each id serves as the value of `view`, the React key and the icon name. `as const` keeps the ids
 * literal so that they fit those types.
 */
const SEGMENTS = [
  { id: "map", text: "脑图", label: "切换到脑图", testID: "jor-view-map" },
  { id: "outline", text: "大纲", label: "切换到大纲", testID: "jor-view-outline" },
] as const;

export interface ViewSwitchProps {
  frame: PresentationFrame;
  view: "map" | "outline";
  busy?: boolean;
  /**
   * Takes no target, which works because with two views the only pressable segment is the other
   * one. A third segment would need the id passed along.
   */
  onToggleView: () => void;
}

interface ViewSegmentedControlProps extends ViewSwitchProps {
  iconOnly?: boolean;
  /** Without a frame of its own, for use inside an island. */
  inline?: boolean;
}

export function ViewSegmentedControl({
  frame,
  view,
  busy,
  iconOnly,
  inline,
  onToggleView,
}: ViewSegmentedControlProps) {
  const { colors, styles } = frame;
  const shape = [styles.viewSegment, iconOnly && styles.viewSegmentIconOnly];
  return (
    <View style={inline ? own.inline : styles.viewSegmented}>
      {SEGMENTS.map(({ id, text, label, testID }) => {
        // Only the idle segment carries its `testID`: in the map view, `jor-view-outline` can be
        // found and `jor-view-map` cannot.
        const current = id === view;
        const face = iconOnly ? (
          <UiIcon name={id} size={16} color={current ? colors.brand : colors.textSecondary} />
        ) : (
          <Text style={[styles.viewSegmentText, current && styles.viewSegmentTextActive]}>
            {text}
          </Text>
        );
        return current ? (
          <View key={id} aria-hidden style={[shape, styles.viewSegmentActive]}>
            {face}
          </View>
        ) : (
          <Tappable
            key={id}
            frame={frame}
            label={label}
            testID={testID}
            disabled={busy}
            hitSlop={6}
            onPress={onToggleView}
            style={[shape, own.idle]}
          >
            {face}
          </Tappable>
        );
      })}
    </View>
  );
}

const own = StyleSheet.create({
  inline: ROW,
  // As wide as the outlined segment, so that nothing shifts when they swap.
  idle: { borderWidth: 1, borderColor: "transparent" },
});
