import type { StageRelationItem, StageThemePalette } from "@velmora/format";
import { FILL_ROW, font, padding, ROW, UiIcon } from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import { outlined, perTheme, stageStyles } from "../controls/themeStyles";

export function RelationPanel({
  theme,
  items,
}: {
  theme: StageThemePalette;
  items: StageRelationItem[];
}) {
  if (items.length === 0) return null;
  const shared = stageStyles(theme);
  const styles = stylesOf(theme);
  return (
    <View style={[shared.inset, shared.stack]}>
      <View style={shared.row}>
        <UiIcon name="relation" size={15} color={theme.accent} />
        <Text style={[shared.label, shared.accent]}>{`关联对照 (${items.length})`}</Text>
      </View>
      {items.map(({ id, fromTitle, toTitle, label }) => (
        <View key={id} style={styles.pair}>
          <Text style={styles.end}>{fromTitle || "起点节点"}</Text>
          <Text style={styles.connector}>{label ? `── ${label} ──▶` : "───▶"}</Text>
          <Text style={styles.end}>{toTitle || "目标节点"}</Text>
        </View>
      ))}
    </View>
  );
}

const stylesOf = perTheme((theme) =>
  StyleSheet.create({
    pair: {
      ...ROW,
      ...padding(12, 10),
      ...outlined(theme.surface, theme.border),
      borderRadius: 10,
      gap: 8,
    },
    end: { ...FILL_ROW, ...font(14, 21, "600"), textAlign: "center", color: theme.ink },
    connector: {
      ...font(12, 18, "600"),
      maxWidth: "50%",
      textAlign: "center",
      color: theme.accent,
    },
  }),
);
