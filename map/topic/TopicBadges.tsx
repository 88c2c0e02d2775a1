/*
 * Builds the row of small chips under a topic's title: private and AI tags, the note's line, a
 * sign for pending images, the first link and a few markers. `TopicBadges` decides which of them
 * apply and draws nothing when none does. The note and link chips are pressable in their own
 * right, so they call their own context handlers and repeat the topic's long press. The others are
 * plain views, and a press on them is left to the topic around them.
 */
import type { DocumentNode, NodeLink } from "@velmora/format";
import { shortLinkLabel } from "@velmora/geometry";
import { Pressable } from "@velmora/platform/Pressable";
import { font, padding, UiIcon } from "@velmora/ui";
import { StyleSheet, Text, type TextProps, View } from "react-native";
import type { TopicContext } from "./topicContext";
import { holding } from "./topicTaps";
import { stripMarkdownSnippet } from "./topicText";

const SHOWN_MARKERS = 2;

interface ChipProps {
  context: TopicContext;
  /** The colour of the topic's title. */
  color: string;
}

/** A translucent wash suits any surface that a theme or the user may give a topic. */
function washOf({ paint, frame }: TopicContext, { style }: DocumentNode) {
  // A document theme or a fill of the node's own rules out the app's raised surface colour, which
  // is matched to the app's palette only.
  const ownColors = paint.hasDocumentTheme || style?.backgroundColor;
  return { backgroundColor: ownColors ? "rgba(128, 148, 138, 0.16)" : frame.colors.surfaceRaised };
}

/**
 * The caller's `style` comes last in the list, so it can override both the shared snippet style
 * and the title colour.
 */
function ChipText({ context, color, style, children }: ChipProps & TextProps) {
  return (
    <Text numberOfLines={1} style={[context.frame.styles.mapNoteSnippet, { color }, style]}>
      {children}
    </Text>
  );
}

/**
 * `line` is taken out of the props, and `chip` keeps just the context and colour that `ChipText`
 * needs. The same line is spoken in the label, so it must not be empty.
 */
function NoteChip({ node, line, ...chip }: ChipProps & { node: DocumentNode; line: string }) {
  return (
    <Pressable
      testID={`jor-node-note-chip-${node.id}`}
      role="button"
      aria-label={`查看备注：${line}`}
      hitSlop={8}
      onPress={() => chip.context.onOpenNote(node)}
      {...holding(node, chip.context.onNodeLongPress)}
      style={[chip.context.frame.styles.mapNoteChip, styles.note]}
    >
      <Text style={[styles.noteLabel, { color: chip.color }]}>备注</Text>
      <ChipText {...chip} style={styles.faint}>
        {line}
      </ChipText>
    </Pressable>
  );
}

/**
 * Pressing opens the one link it was given, and the rest are only counted. It is hidden from
 * accessibility services and takes no focus.
 */
function LinkChip({ node, link, ...chip }: ChipProps & { node: DocumentNode; link: NodeLink }) {
  const { context, color } = chip;
  // Three links give 2, shown as "+2" after the label. The fallback of 1 makes a missing list
  // count as no further links.
  const further = (node.links?.length ?? 1) - 1;
  return (
    <Pressable
      aria-hidden
      focusable={false}
      onPress={() => context.onOpenLink(node, link.href)}
      {...holding(node, context.onNodeLongPress)}
      style={[context.frame.styles.mapNoteChip, styles.link, washOf(context, node)]}
    >
      <UiIcon name="external" size={10} color={color} />
      <ChipText {...chip}>{shortLinkLabel(link) + (further > 0 ? ` +${further}` : "")}</ChipText>
    </Pressable>
  );
}

interface TopicBadgesProps extends ChipProps {
  node: DocumentNode;
  /** The topic has images, and none of them is on the device yet. */
  imagesPending: boolean;
}

/** The wrapping row of chips beneath a topic's title. */
export function TopicBadges({ node, imagesPending, ...chip }: TopicBadgesProps) {
  const { id, hasAiData, style } = node;
  const isPrivate = node.stageVisibility === "private";
  // Any note that is not blank yields some text here, so a truthy `line` also means that there is
  // a note to open.
  const line = stripMarkdownSnippet(node);
  const link = node.links?.[0];
  // The list is cut to two before repeats are dropped, so ["a", "a", "b"] shows a single "a". The
  // values must be unique because each one serves as a React key below.
  const markers = [...new Set(node.markers?.slice(0, SHOWN_MARKERS))];
  // Returning null keeps an empty row, with whatever spacing its style has, from adding to the
  // height that is measured for the topic.
  if (!(isPrivate || hasAiData || line || imagesPending || link || markers.length > 0)) return null;

  const { frame, paint } = chip.context;
  const { mapMetaRow, mapNoteChip } = frame.styles;
  const tag = [mapNoteChip, styles.tag, washOf(chip.context, node)];
  // The accent is chosen to be read on the canvas and on leaves, not on any fill.
  const filled =
    style?.backgroundColor || (paint.hasDocumentTheme && chip.color !== paint.nodeText);
  // Colours the link chip and the image icon. On a filled topic they follow the title's colour,
  // elsewhere the selection colour of the theme.
  const accent = filled ? chip.color : paint.nodeSelectedBorder;
  return (
    <View style={[mapMetaRow, styles.row]}>
      {isPrivate && (
        <View testID={`jor-node-private-${id}`} style={tag}>
          <UiIcon name="lock" size={10} color={chip.color} />
          <ChipText {...chip} style={styles.tagText}>
            私密
          </ChipText>
        </View>
      )}
      {hasAiData && (
        <View testID={`jor-node-ai-badge-${id}`} style={tag}>
          <ChipText {...chip} style={styles.tagText}>
            AI
          </ChipText>
        </View>
      )}
      {line ? <NoteChip {...chip} node={node} line={line} /> : null}
      {imagesPending && (
        <View aria-hidden style={mapNoteChip}>
          <UiIcon name="image" size={12} color={accent} />
          <ChipText {...chip} style={styles.faint}>
            图片
          </ChipText>
        </View>
      )}
      {link && <LinkChip {...chip} color={accent} node={node} link={link} />}
      {markers.map((marker) => (
        <View key={marker} aria-hidden style={mapNoteChip}>
          <ChipText {...chip} style={styles.marker}>
            {marker}
          </ChipText>
        </View>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexWrap: "wrap", rowGap: 4 },
  tag: { ...padding(5, 1), borderRadius: 5 },
  tagText: { opacity: 0.78, fontWeight: "600" },
  note: { minHeight: 20, gap: 5 },
  noteLabel: { ...font(12, 17, "600"), flexShrink: 0, opacity: 0.72 },
  faint: { opacity: 0.72 },
  link: { ...padding(6, 2), borderRadius: 6 },
  marker: { opacity: 0.78 },
});
