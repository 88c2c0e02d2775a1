/*
 * Shows a finished draft before it is adopted: title, price, size, warnings and the first lines of
 * its content. The draft is first reduced to a plain outline, which hides the difference between
 * scenes and map nodes from the rendering. The two buttons only call back to the owner, and both
 * are blocked while the request is busy.
 */
import { stripInlineMarkdownText } from "@velmora/markdown";
import type { ActiveAiDraft } from "@velmora/model";
import {
  ButtonRow,
  Card,
  Description,
  font,
  padding,
  perPalette,
  SheetButton,
  surfaces,
} from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import { sceneLayoutLabelZh } from "@/stage/scene/labels";
import type { AiRequest } from "../useAiRequest";
import { Warnings } from "../Warnings";

/**
 * Limits the rows but not the stated size: a map of 14 nodes reads "共 14 个节点" above 10 rows.
 */
const MAX_ROWS = 10;

/**
 * The keys `scene`, `centre` and `topic` must match the values of `look` in `Outline`, as a row
 * finds its style by that name.
 */
const stylesOf = perPalette((colors) =>
  StyleSheet.create({
    rows: { ...surfaces(colors).inset, ...padding(12, 10), borderRadius: 10, gap: 4 },
    scene: { ...font(14, 21), color: colors.textPrimary },
    centre: { ...font(15, 22, "600"), color: colors.textPrimary },
    topic: { ...font(14, 21), paddingLeft: 12, color: colors.textSecondary },
  }),
);

interface Outline {
  fallbackTitle: string;
  size: string;
  rows: { id: string; text: string; look: "scene" | "centre" | "topic" }[];
}

/**
 * For a presentation the count falls back to `groups` when there is no stage preview, but rows
 * come from the preview alone. Such a draft states its size and shows no list. Scenes take their
 * position as id, which is enough for a list that is not reordered.
 */
function outlineOf({ taskType, stagePreview, groups, previewNodes = [] }: ActiveAiDraft): Outline {
  if (taskType === "presentation") {
    return {
      fallbackTitle: "AI 演说路线",
      size: `共 ${(stagePreview?.scenes ?? groups).length} 幕`,
      rows: (stagePreview?.scenes ?? []).slice(0, MAX_ROWS).map(({ title, layout }, index) => ({
        id: String(index),
        text: `${index + 1}. ${title}（${sceneLayoutLabelZh(layout)}）`,
        look: "scene",
      })),
    };
  }
  return {
    fallbackTitle: "新建脑图",
    size: `共 ${previewNodes.length} 个节点`,
    rows: previewNodes.slice(0, MAX_ROWS).map(({ id, parentId, title }) => {
      // Titles may carry inline Markdown, which a plain `Text` would show as raw marks.
      const text = stripInlineMarkdownText(title);
      // A node without a parent is a centre; the others get a bullet and an indent, whatever their
      // depth.
      return parentId ? { id, text: `· ${text}`, look: "topic" } : { id, text, look: "centre" };
    }),
  };
}

interface DraftCardProps {
  request: AiRequest;
  draft: ActiveAiDraft;
  /** Names a draft that has no title. */
  topic: string;
  onDismiss: () => void;
  onApply: () => void;
}

export function DraftCard({ request, draft, topic, onDismiss, onApply }: DraftCardProps) {
  const { frame, busy } = request;
  const styles = stylesOf(frame.colors);
  const { fallbackTitle, size, rows } = outlineOf(draft);
  return (
    <Card frame={frame} icon="ai" title={`草稿就绪：${draft.title || topic || fallbackTitle}`}>
      <Description frame={frame}>
        本次消耗：{draft.pricePoints} 点 · {size}
      </Description>
      <Warnings frame={frame} texts={draft.warnings} />
      {rows.length > 0 && (
        <View style={styles.rows}>
          {rows.map(({ id, text, look }) => (
            <Text key={id} numberOfLines={1} style={styles[look]}>
              {text}
            </Text>
          ))}
        </View>
      )}
      <ButtonRow>
        <SheetButton
          frame={frame}
          destructive
          label="放弃草稿"
          testID="jor-ai-dismiss-draft"
          disabled={busy}
          onPress={onDismiss}
        />
        <SheetButton
          grow
          frame={frame}
          variant="primary"
          label={busy ? "正在应用…" : "采纳并打开"}
          testID="jor-ai-apply-draft"
          busy={busy}
          onPress={onApply}
        />
      </ButtonRow>
    </Card>
  );
}
