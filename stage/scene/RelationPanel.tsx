/*
 * Lists the relations of a scene as rows of two titles joined by an arrow. It keeps no state and
 * derives the rows anew on each render; `SceneBody` puts it below the blocks in the relation
 * layout.
 */
import { relationItemsOf, type StageScene, type StageThemePalette } from "@velmora/format";
import { FILL_ROW, font, padding, ROW, UiIcon } from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import { StageTitle } from "../controls/StageTitle";
import { outlined, perTheme, stageStyles } from "../controls/themeStyles";

export function RelationPanel({ theme, scene }: { theme: StageThemePalette; scene: StageScene }) {
  const items = relationItemsOf(scene);
  // Without relations the whole panel goes, heading included, instead of showing a count of 0.
  if (items.length === 0) return null;
  const shared = stageStyles(theme);
  const styles = stylesOf(theme);
  // Draws either end of a row, so that both titles look alike. The caller replaces an empty title
  // with a placeholder.
  const end = (title: string) => (
    <View style={FILL_ROW}>
      <StageTitle text={title} style={styles.end} />
    </View>
  );
  // A label sits inside the arrow, so A gives ── A ──▶, and without one a short arrow remains. The
  // relation ids serve as row keys and must differ within a scene.
  return (
    <View style={[shared.inset, shared.stack]}>
      <View style={shared.row}>
        <UiIcon name="relation" size={15} color={theme.accent} />
        <Text style={[shared.label, shared.accent]}>{`关联对照 (${items.length})`}</Text>
      </View>
      {items.map(({ id, fromTitle, toTitle, label }) => (
        <View key={id} style={styles.pair}>
          {end(fromTitle || "起点节点")}
          <Text style={styles.connector}>{label ? `── ${label} ──▶` : "───▶"}</Text>
          {end(toTitle || "目标节点")}
        </View>
      ))}
    </View>
  );
}

/**
 * The connector may take half the row at most, so a long label wraps instead of pushing the titles
 * out.
 */
const stylesOf = perTheme((theme) =>
  StyleSheet.create({
    pair: {
      ...ROW,
      ...padding(12, 10),
      ...outlined(theme.surface, theme.border),
      borderRadius: 10,
      gap: 8,
    },
    end: { ...font(14, 21, "600"), textAlign: "center", color: theme.ink },
    connector: {
      ...font(12, 18, "600"),
      maxWidth: "50%",
      textAlign: "center",
      color: theme.accent,
    },
  }),
);
