/*
 * Draws the row of settings tabs and reports the chosen one to its owner, which holds the
 * selection. A press first gives touch feedback according to the current preferences and then
 * calls onChange. Styles are derived from the frame's palette, and the label's font scaling is
 * capped so that each tab keeps to one line.
 */
import { getAppPreferencesSnapshot } from "@velmora/storage";
import {
  CENTERED,
  font,
  type PresentationFrame,
  perPalette,
  ROW,
  SETTINGS_TABS,
  type SettingsTab,
  Tappable,
} from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import { triggerSelectionFeedback } from "../haptics";

/** Larger labels would be cut on a phone. */
const LARGEST_SCALE = 1.2;

interface TabBarProps {
  frame: PresentationFrame;
  value: SettingsTab;
  onChange: (tab: SettingsTab) => void;
}

/**
 * Each tab carries a transparent border of width 2, and selecting it changes just the color.
 * Adding the border on selection would shift the label.
 */
const stylesOf = perPalette((colors) =>
  StyleSheet.create({
    // Reaches down to the edge of the header band, so that the underline lies on its border.
    bar: { ...ROW, marginTop: -6, marginBottom: -10 },
    tab: { ...CENTERED, flex: 1, minHeight: 44, borderBottomWidth: 2, borderColor: "transparent" },
    selectedTab: { borderColor: colors.brand },
    label: { ...font(13, 18, "500"), color: colors.textSecondary },
    selectedLabel: { fontWeight: "600", color: colors.brand },
  }),
);

export function TabBar({ frame, value, onChange }: TabBarProps) {
  const styles = stylesOf(frame.colors);
  const select = (tab: SettingsTab) => {
    // Preferences are read at the moment of the press and not through a hook, so the bar uses
    // current values without rendering again whenever a preference changes.
    const { hapticsEnabled, motionMode } = getAppPreferencesSnapshot();
    triggerSelectionFeedback(hapticsEnabled, motionMode);
    onChange(tab);
  };
  return (
    <View role="tablist" style={styles.bar}>
      {SETTINGS_TABS.map(({ id, label }) => (
        <Tappable
          key={id}
          frame={frame}
          role="tab"
          label={label}
          aria-selected={id === value}
          testID={`jor-settings-tab-${id}`}
          onPress={() => select(id)}
          style={[styles.tab, id === value && styles.selectedTab]}
        >
          <Text
            numberOfLines={1}
            maxFontSizeMultiplier={LARGEST_SCALE}
            style={[styles.label, id === value && styles.selectedLabel]}
          >
            {label}
          </Text>
        </Tappable>
      ))}
    </View>
  );
}
