/*
 * Shows the document's title as a button for its menu, with a small glyph beside it for the save
 * state. `HeaderDocument` lays out both, and `SaveGlyph` picks the glyph from the busy flag, the
 * save error, the wording of the save label and finally the sync state. The label itself is not
 * drawn as text; it goes to accessibility services through the title and the status view.
 */
import { ActivityIndicator, StyleSheet, Text, View } from "react-native";
import { resolveSyncStatusVisual } from "../controls/syncStatus";
import { Tappable } from "../controls/Tappable";
import { UiIcon } from "../icons/UiIcon";
import { useLayoutMetrics } from "../theme/useLayoutMetrics";
import type { EditorHeaderProps } from "./headerProps";

/**
 * Steps the title's limit with the window, to leave room for the tools: 719 gives 96, 720 gives
 * 112, 960 gives 140 and 1120 gives 204. Applied only on wide screens.
 */
function titleMaxWidth(windowWidth: number): number {
  if (windowWidth < 720) return 96;
  if (windowWidth < 960) return 112;
  return windowWidth < 1120 ? 140 : 204;
}

// The label may carry a prefix, such as "只读 · ".
const countsAsSaved = (label: string) =>
  label.includes("已保存到本机") || label === "已同步" || label.includes("· 已同步");

/**
 * The order is the priority: work in progress hides an error, and an error hides the sync state.
 */
function SaveGlyph(props: EditorHeaderProps) {
  const { colors } = props.frame;
  if (props.busy) return <ActivityIndicator aria-hidden size={14} color={colors.textSecondary} />;
  if (props.saveError) return <UiIcon name="warning" size={14} color={colors.danger} />;
  // This depends on the wording of the label. "只读 · 已同步" counts as saved, and so does
  // "已保存到本机，同步失败", which lets the cloud error icon through. Any other text shows the pencil, so a
  // reworded label must be matched in `countsAsSaved` too.
  if (!countsAsSaved(props.saveLabel))
    return <UiIcon name="edit" size={14} color={colors.textSecondary} />;
  const { icon, color } = resolveSyncStatusVisual(props);
  return <UiIcon name={icon} size={14} color={color} />;
}

/** The document's title, which opens its menu, and its save state. */
export function HeaderDocument({ compact, ...props }: EditorHeaderProps & { compact: boolean }) {
  const { frame, saveLabel, saveError, busy, editing, onMore } = props;
  const { colors, styles } = frame;
  const { width, isWideScreen } = useLayoutMetrics();
  // `||` and not `??`, so that an empty title also falls back to the placeholder.
  const title = props.title || "未命名文档";
  return (
    <View style={[styles.headerDocument, compact && styles.headerDocumentCompact]}>
      <Tappable
        frame={frame}
        testID="jor-more"
        label={`文档操作，${title}`}
        aria-valuetext={saveLabel}
        disabled={busy || editing}
        hitSlop={isWideScreen ? 4 : undefined}
        onPress={onMore}
        style={styles.headerTitle}
      >
        <Text
          numberOfLines={1}
          style={[
            styles.title,
            styles.headerTitleText,
            own.title,
            isWideScreen && { maxWidth: titleMaxWidth(width) },
          ]}
        >
          {title}
        </Text>
        {!editing && <UiIcon name="chevron-down" size={14} color={colors.textSecondary} />}
      </Tappable>
      <View
        accessible
        role="status"
        aria-label={saveLabel}
        aria-live="polite"
        testID="jor-save-status"
        style={[styles.saveIndicator, saveError && styles.saveStatusPillError]}
      >
        <SaveGlyph {...props} />
      </View>
    </View>
  );
}

const own = StyleSheet.create({ title: { fontSize: 15 } });
