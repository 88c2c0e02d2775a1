/*
 * Draws a row of equally wide tabs and reports a press through onChange. The chosen tab belongs to
 * the parent: a press changes nothing here until the parent passes the new value back.
 */
import {
  CENTERED,
  font,
  type PresentationFrame,
  perPalette,
  surfaces,
  Tappable,
} from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import type { InspectorTab } from "./inspectorProps";
import type { TestId } from "./testIds";

/**
 * The order here is the order on screen. Each id serves as React key, as part of the test id and
 * as the value given to onChange, so it must stay unique.
 */
const INSPECTOR_TABS: readonly { id: InspectorTab; label: string }[] = [
  { id: "content", label: "内容" },
  { id: "style", label: "样式与结构" },
  { id: "stage", label: "演说" },
];

interface InspectorTabsProps {
  frame: PresentationFrame;
  value: InspectorTab;
  testId: TestId;
  onChange: (tab: InspectorTab) => void;
}

export function InspectorTabs({ frame, value, testId, onChange }: InspectorTabsProps) {
  const styles = stylesOf(frame.colors);
  return (
    <View role="tablist" style={styles.bar}>
      {INSPECTOR_TABS.map(({ id, label }) => (
        <Tappable
          key={id}
          frame={frame}
          role="tab"
          aria-selected={id === value}
          testID={testId(`jor-inspector-tab-${id}`)}
          onPress={() => onChange(id)}
          style={[styles.tab, id === value && styles.chosenTab]}
        >
          <Text style={[styles.label, id === value && styles.chosenLabel]}>{label}</Text>
        </Tappable>
      ))}
    </View>
  );
}

/**
 * Every tab has the bottom border of 2, transparent until chosen. Choosing a tab therefore changes
 * colours and weight but not its height.
 */
const stylesOf = perPalette((colors) =>
  StyleSheet.create({
    bar: { ...surfaces(colors).separator, flexDirection: "row" },
    tab: { ...CENTERED, flex: 1, minHeight: 42, borderBottomWidth: 2, borderColor: "transparent" },
    chosenTab: { borderColor: colors.brand },
    label: { ...font(14, 20, "500"), color: colors.textSecondary },
    chosenLabel: { fontWeight: "600", color: colors.brand },
  }),
);
