/*
 * Lays out what a topic shows when it is not being edited: the title with its count of hidden
 * topics, the chips below, and the images on one side. Assets are first matched to their data, and
 * the result settles the image layout, the padding and whether the chips announce pending images.
 * Once laid out, the content reports its height through `onNodeMeasure`, together with the
 * signature that it was drawn for. The receiver can thus tell which content a height belongs to.
 */
import { DEFAULT_IMAGE_LAYOUT, type DocumentNode, type NodeImageLayout } from "@velmora/format";
import { TOPIC_INSET, topicTitleLook } from "@velmora/geometry";
import { Picture } from "@velmora/platform/Picture";
import { Pressable } from "@velmora/platform/Pressable";
import { CENTERED, CENTERED_ROW, FILL_ROW, NativeRichInline } from "@velmora/ui";
import { memo } from "react";
import { StyleSheet, Text, View } from "react-native";
import { TopicBadges } from "./TopicBadges";
import type { TopicContext } from "./topicContext";
import { shownTitle } from "./topicText";

/**
 * The text is the first child and the images are the second, so a plain "column" puts the images
 * at the bottom. The reversed directions move them to the top or the left without changing the
 * order of the children.
 */
const IMAGE_FLOW = {
  bottom: "column",
  top: "column-reverse",
  left: "row-reverse",
  right: "row",
} as const;

interface TopicContentProps {
  node: DocumentNode;
  depth: number;
  width: number;
  /** Handed back with the measured height. */
  signature: string;
  hiddenCount: number;
  assetDataUris: Readonly<Record<string, string>> | undefined;
  context: TopicContext;
}

/**
 * Rendered only for a count above zero. It is a pressable inside the topic's own, so a press on it
 * toggles the branch and does not select the topic. When collapsing is not allowed it still shows
 * the count, but is disabled.
 */
function CountPill(props: Pick<TopicContentProps, "node" | "hiddenCount" | "context">) {
  const { node, hiddenCount, context } = props;
  const { frame, paint } = context;
  const look = { backgroundColor: paint.nodeSurface, borderColor: paint.nodeSelectedBorder };
  return (
    <Pressable
      testID={`jor-node-collapse-${node.id}`}
      role="button"
      aria-label={`展开 ${hiddenCount} 个子节点`}
      hitSlop={10}
      disabled={!context.canCollapse}
      onPress={() => context.onToggleCollapse(node)}
      style={({ pressed }) => [
        frame.styles.outlineCountPill,
        look,
        pressed && frame.styles.controlPressed,
      ]}
    >
      <Text style={[frame.styles.outlineCountText, { color: paint.nodeSelectedBorder }]}>
        +{hiddenCount}
      </Text>
    </Pressable>
  );
}

/**
 * Images take no touches, so a press on them reaches the topic. Each is fitted whole into a square
 * of `size`, whatever its proportions.
 */
function Images({ images, size }: { images: { id: string; uri: string }[]; size: number }) {
  const square = { width: size, height: size };
  return (
    <View aria-hidden style={styles.images}>
      {images.map(({ id, uri }) => (
        <Picture key={id} uri={uri} fit="contain" style={[styles.image, square]} />
      ))}
    </View>
  );
}

/**
 * Insets add to the topic's normal padding, and a side left out counts as 0: { left: 6 } makes
 * only the left padding 6 larger.
 */
function spacingFor({ top = 0, right = 0, bottom = 0, left = 0 }: NodeImageLayout["insets"] = {}) {
  const { horizontal, vertical } = TOPIC_INSET;
  return {
    paddingTop: vertical + top,
    paddingRight: horizontal + right,
    paddingBottom: vertical + bottom,
    paddingLeft: horizontal + left,
  };
}

/**
 * A topic's title, chips and images, at their natural height. It is as wide as the whole box, so
 * that neither a thicker border nor a move of the box lays the text out again.
 */
export const TopicContent = memo(function TopicContent(props: TopicContentProps) {
  const { node, depth, width, signature, hiddenCount, assetDataUris, context } = props;
  const assetIds = node.assetIds ?? [];
  // Assets without data are left out and the others keep their order. With three ids and data for
  // the first and third, two images are drawn and nothing is marked as pending.
  const images = assetIds.flatMap((id) => {
    const uri = assetDataUris?.[id];
    return uri ? { id, uri } : [];
  });
  // The node's own layout applies only once there is an image to show. Until then the default
  // holds, so no side is set apart for images that cannot be drawn.
  const { position, size, insets } =
    (images.length > 0 && node.imageLayout) || DEFAULT_IMAGE_LAYOUT;
  const beside = position === "left" || position === "right";
  // The chips take this title colour too, so text and chips change together.
  const title = topicTitleLook(node, depth, context.paint);

  return (
    <View
      // Layout is reported only when it changes, but new content needs a report either way.
      key={signature}
      onLayout={(event) =>
        context.onNodeMeasure(node.id, signature, event.nativeEvent.layout.height)
      }
      style={[styles.content, { width, flexDirection: IMAGE_FLOW[position] }, spacingFor(insets)]}
    >
      <View style={beside ? styles.textBeside : styles.text}>
        <View style={styles.titleRow}>
          <NativeRichInline
            text={shownTitle(node)}
            style={[context.frame.styles.mapText, styles.title, title]}
            color={title.color}
            fontSize={title.fontSize}
            lineHeight={title.lineHeight}
            textAlign="center"
            interactiveLinks={false}
            accessible={false}
            pointerEvents="none"
          />
          {hiddenCount > 0 && <CountPill node={node} hiddenCount={hiddenCount} context={context} />}
        </View>
        <TopicBadges
          node={node}
          color={title.color}
          imagesPending={assetIds.length > 0 && images.length === 0}
          context={context}
        />
      </View>
      {images.length > 0 && <Images images={images} size={size} />}
    </View>
  );
});

const styles = StyleSheet.create({
  content: { ...CENTERED, gap: 5 },
  text: { alignSelf: "stretch" },
  textBeside: FILL_ROW,
  titleRow: { ...CENTERED_ROW, gap: 6 },
  title: { flexShrink: 1 },
  images: { ...CENTERED_ROW, flexWrap: "wrap", maxWidth: "100%", gap: 4, pointerEvents: "none" },
  image: { borderRadius: 4, backgroundColor: "#FFFFFF" },
});
