/*
 * Draws what stands under a row's title: a one-line note preview, the first link, and a wrapping
 * line of chips. RowDetails hands its props on whole to Badges, and each part draws nothing when
 * the topic has no content for it. Presses go to the row handlers together with their pageY,
 * because a press soon after a tap at nearly the same height counts as the second tap on the row
 * tapped first. The heights guessed in estimateRowHeight reckon with these same lines until a row
 * is measured.
 */
import type { DocumentNode } from "@velmora/format";
import { readableNodeTextColor } from "@velmora/geometry";
import { Pressable } from "@velmora/platform/Pressable";
import {
  font,
  NativeRichInline,
  PILL,
  type PresentationFrame,
  padding,
  perPalette,
  ROW,
  UiIcon,
} from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import { holding } from "../topic/topicTaps";
import { stripMarkdownSnippet } from "../topic/topicText";
import type { RelationChip } from "./relationChips";
import type { RowHandlers } from "./rowHandlers";

/**
 * Used twice, as props of NativeRichInline and within the relationText style, so that a chip's
 * title and the label after it share one size and line height.
 */
const RELATION_FONT = { fontSize: 12, lineHeight: 16 };

interface RowDetailsProps {
  node: DocumentNode;
  /**
   * Undefined for a topic without relations, as relationChipsByNode makes no entry for it; Badges
   * then falls back to an empty list.
   */
  relations: readonly RelationChip[] | undefined;
  frame: PresentationFrame;
  handlers: RowHandlers;
}

function Badges({ node, relations = [], frame: { colors }, handlers }: RowDetailsProps) {
  const styles = stylesOf(colors);
  const isPrivate = node.stageVisibility === "private";
  // A marker's own text is its React key, so repeats must go: ["a", "b", "a"] gives two chips in
  // the order of first appearance. Missing markers give an empty set.
  const markers = [...new Set(node.markers)];
  // Without this, a topic with nothing to show would still get the container, and its top margin
  // of 4 would make the row taller.
  if (!isPrivate && !node.hasAiData && markers.length + relations.length === 0) return null;
  return (
    <View style={styles.badges}>
      {isPrivate && (
        <View testID={`jor-node-private-${node.id}`} style={styles.chip}>
          <UiIcon name="lock" size={10} color={colors.textSecondary} />
          <Text style={styles.tag}>私密</Text>
        </View>
      )}
      {node.hasAiData && (
        <View testID={`jor-node-ai-badge-${node.id}`} style={styles.chip}>
          <Text style={styles.tag}>AI</Text>
        </View>
      )}
      {markers.map((marker) => (
        <View key={marker} style={styles.chip}>
          <Text numberOfLines={1} style={styles.marker}>
            {marker}
          </Text>
        </View>
      ))}
      {relations.map((chip) => (
        <Pressable
          key={chip.relation.id}
          role="button"
          onPress={({ nativeEvent }) => handlers.onRelationPress(node, nativeEvent.pageY, chip)}
          {...holding(node, handlers.onRowLongPress)}
          style={[styles.chip, styles.relation]}
        >
          <NativeRichInline
            {...RELATION_FONT}
            text={chip.text}
            numberOfLines={1}
            color={colors.brand}
            interactiveLinks={false}
            style={styles.relationText}
          />
          {chip.relation.label ? (
            <Text numberOfLines={1} style={styles.relationText}>
              {`\u00a0· ${chip.relation.label}`}
            </Text>
          ) : null}
        </Pressable>
      ))}
    </View>
  );
}

/** The lines beneath a row's title. Each takes presses only as far as it reaches. */
export function RowDetails(props: RowDetailsProps) {
  const { node, frame, handlers } = props;
  const { colors, styles: shared } = frame;
  const styles = stylesOf(colors);
  const noteText = stripMarkdownSnippet(node);
  // Further links are not shown here. Below, an empty label gives way to the href, so the line has
  // text to press.
  const link = node.links?.[0];
  // The palette's inks may not be legible on a topic's own background.
  const inkOr = (color: string) =>
    readableNodeTextColor(undefined, node.style?.backgroundColor, color);
  // Colours both icons and the link's text. The chips in Badges keep the plain palette colours,
  // since they lie on their own surfaceRaised and not on the topic's background.
  const accent = inkOr(colors.brand);
  return (
    <>
      {noteText ? (
        <Pressable
          testID={`jor-outline-note-${node.id}`}
          role="button"
          aria-label={`查看备注：${noteText}`}
          hitSlop={8}
          onPress={({ nativeEvent }) => handlers.onOpenNote(node, nativeEvent.pageY)}
          {...holding(node, handlers.onRowLongPress)}
          style={[shared.outlineNotePreviewRow, styles.line]}
        >
          <UiIcon name="note" size={12} color={accent} />
          <Text
            numberOfLines={1}
            style={[shared.outlineNotePreview, { color: inkOr(colors.textSecondary) }]}
          >
            {noteText}
          </Text>
        </Pressable>
      ) : null}
      {link && (
        <Pressable
          aria-hidden
          focusable={false}
          onPress={({ nativeEvent }) => handlers.onOpenLink(node, nativeEvent.pageY, link.href)}
          {...holding(node, handlers.onRowLongPress)}
          style={[shared.outlineNotePreviewRow, styles.line]}
        >
          <UiIcon name="external" size={12} color={accent} />
          <Text numberOfLines={1} style={[shared.outlineNotePreview, { color: accent }]}>
            {link.label || link.href}
          </Text>
        </Pressable>
      )}
      <Badges {...props} />
    </>
  );
}

/**
 * In `line`, flex-start keeps a pressable no wider than its content, and maxWidth lets a long text
 * be cut instead of overflowing. `relation` follows `chip` in the style array, so its gap of 0
 * wins: the label brings its own space and dot. Both texts of a chip can shrink, so neither pushes
 * the other out.
 */
const stylesOf = perPalette((colors) =>
  StyleSheet.create({
    line: { alignSelf: "flex-start", maxWidth: "100%" },
    badges: { ...ROW, flexWrap: "wrap", marginTop: 4, gap: 6 },
    chip: {
      ...ROW,
      ...padding(6, 2),
      maxWidth: "100%",
      gap: 3,
      borderRadius: 6,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surfaceRaised,
    },
    tag: { ...font(11, 16, "600"), color: colors.textSecondary },
    marker: { ...font(12, 16), flexShrink: 1, color: colors.textSecondary },
    relation: { ...PILL, paddingHorizontal: 8, gap: 0 },
    relationText: { ...RELATION_FONT, fontWeight: "600", flexShrink: 1, color: colors.brand },
  }),
);
