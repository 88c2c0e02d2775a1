/*
 * Draws the first line of a row: a picture or its placeholder, the title, and dots for the
 * collaborators present. RowTitle passes its props whole to Thumbnail and PresenceDots, which
 * return null when there is nothing to draw, so the title moves up to the edge. The title's look
 * comes from the row's depth, the topic's own style and the palette.
 */
import type { DocumentNode } from "@velmora/format";
import { FONT_WEIGHTS, titleColor } from "@velmora/geometry";
import { collaboratorColor, type PresenceRecord } from "@velmora/model";
import { Picture } from "@velmora/platform/Picture";
import { isDarkColors } from "@velmora/tokens";
import {
  CENTERED,
  circle,
  font,
  NativeRichInline,
  type PresentationFrame,
  perPalette,
  ROW,
  UiIcon,
} from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import { shownTitle } from "../topic/topicText";

/**
 * With five peers, three dots and "+2" are drawn; with exactly three there is no count.
 */
const SHOWN_PEERS = 3;

interface RowTitleProps {
  node: DocumentNode;
  /**
   * 0 for a root and 1 for its branches; deeper rows share one text style.
   */
  depth: number;
  /** The data of the topic's first image, once it is on the device. */
  imageUri: string | undefined;
  peers: readonly PresenceRecord[] | undefined;
  frame: PresentationFrame;
}

/**
 * The data wins if it is there. A topic that has assets but no data yet gets an icon, and one with
 * a missing or empty asset list gets nothing.
 */
function Thumbnail({ node, imageUri, frame: { colors } }: RowTitleProps) {
  const styles = stylesOf(colors);
  if (imageUri) return <Picture uri={imageUri} fit="cover" style={styles.thumbnail} />;
  if (!node.assetIds?.length) return null;
  return (
    <View style={styles.pendingImage}>
      <UiIcon name="image" size={14} color={colors.brand} />
    </View>
  );
}

/**
 * Dots are keyed by session, so two peers with the same colour still get one each. The view takes
 * no touches, and a tap on it reaches the row.
 */
function PresenceDots({ node, peers, frame: { colors } }: RowTitleProps) {
  if (!peers) return null;
  const styles = stylesOf(colors);
  const dark = isDarkColors(colors);
  return (
    <View testID={`jor-outline-presence-${node.id}`} aria-hidden style={styles.presence}>
      {peers.slice(0, SHOWN_PEERS).map(({ sessionId, colorIndex }) => (
        <View
          key={sessionId}
          style={[styles.dot, { backgroundColor: collaboratorColor(colorIndex, dark) }]}
        />
      ))}
      {peers.length > SHOWN_PEERS && <Text style={styles.more}>+{peers.length - SHOWN_PEERS}</Text>}
    </View>
  );
}

export function RowTitle(props: RowTitleProps) {
  const { node, depth, frame } = props;
  const { outlineRootText, outlineBranchText, outlineText } = frame.styles;
  const styles = stylesOf(frame.colors);
  // Depth 2 and beyond index past the end of the array, and the undefined found there falls back
  // to outlineText.
  const level = [outlineRootText, outlineBranchText][depth] ?? outlineText;
  const { canvas: surface, selected, textPrimary: text } = frame.colors;
  const color = titleColor(node, { surface, selected, text });
  return (
    <View style={styles.line}>
      <Thumbnail {...props} />
      <NativeRichInline
        text={shownTitle(node)}
        style={[level, styles.title, { color }, node.style?.fontWeight === "bold" && styles.bold]}
        color={color}
        fontSize={level.fontSize}
        lineHeight={level.lineHeight}
        interactiveLinks={false}
        accessible={false}
      />
      <PresenceDots {...props} />
    </View>
  );
}

/**
 * `title` may shrink, so a long one gives way to the picture and the dots. `bold` is last in the
 * style array and thus overrides the weight of the level. Tabular digits keep the peer count from
 * changing width between numbers of equal length.
 */
const stylesOf = perPalette((colors) =>
  StyleSheet.create({
    line: { ...ROW, gap: 8 },
    title: { flexShrink: 1 },
    bold: { fontWeight: FONT_WEIGHTS.bold },
    thumbnail: { width: 28, height: 28, borderRadius: 6 },
    pendingImage: {
      ...CENTERED,
      width: 24,
      height: 24,
      borderRadius: 6,
      backgroundColor: colors.surfaceRaised,
    },
    presence: { ...ROW, gap: 3, pointerEvents: "none" },
    dot: circle(8),
    more: { ...font(11, 15, "600"), color: colors.textSecondary, fontVariant: ["tabular-nums"] },
  }),
);
