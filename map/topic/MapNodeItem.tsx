/*
 * Draws one topic of the map as an absolutely placed box holding either its content or, during an
 * edit, the text field. The layout values and state arrive as single props, from which `topicBox`
 * works out the look of the box. Rings for the theme, the selection and a drop target are laid
 * over it, and the collaborators' initials come last. Presses go out through the handlers in the
 * shared context, which get the node itself.
 */
import type { DocumentNode } from "@velmora/format";
import {
  type LayoutRect,
  MAX_TITLE_WIDTH,
  TOPIC_INSET,
  type TopicBox,
  type TopicPlace,
  type TopicState,
  topicBox,
  topicTitleLook,
} from "@velmora/geometry";
import type { PresenceRecord } from "@velmora/model";
import { holderRole } from "@velmora/platform/mapSurface";
import { Pressable } from "@velmora/platform/Pressable";
import { CENTERED } from "@velmora/ui";
import { memo, useMemo } from "react";
import { StyleSheet, View } from "react-native";
import { NodeInput, type NodeInputProps } from "./NodeInput";
import { TopicContent } from "./TopicContent";
import { TopicPresence } from "./TopicPresence";
import type { TopicContext } from "./topicContext";
import { holding } from "./topicTaps";
import { spokenTitle } from "./topicText";

/** Plain values rather than a position: a new projection then redraws only the topics it changed. */
interface MapNodeItemProps extends LayoutRect, Omit<TopicState, "isEditing"> {
  node: DocumentNode;
  depth: number;
  tableCell: boolean | undefined;
  tableHeader: boolean | undefined;
  signature: string;
  isCollapsed: boolean;
  hiddenCount: number;
  assetDataUris: Readonly<Record<string, string>> | undefined;
  collaboratorsOnNode: readonly PresenceRecord[] | undefined;
  /** Given while the topic is being edited. */
  editor: NodeInputProps | undefined;
  context: TopicContext;
}

interface RingProps {
  /** From the box's outer edge. */
  inset: number;
  box: TopicBox;
  borderWidth: number;
  borderRadius: number;
  borderColor: string;
}

/**
 * An absolute child is placed from the inner side of its parent's border, so the border width is
 * taken off to measure from the outer edge. With a border of 2, an inset of 0 becomes -2 and the
 * ring lies exactly on the box's outline.
 */
function Ring({ inset, box, ...line }: RingProps) {
  return <View style={[styles.ring, line, { inset: inset - box.borderWidth }]} />;
}

/**
 * The rings are independent of each other and may show together, later ones on top. They are
 * overlays and not borders of the box, so selecting a topic takes no room from its content. A
 * topic being dragged drops its selection ring.
 */
function Rings({ box, item }: { box: TopicBox; item: MapNodeItemProps }) {
  const { innerRing, borderRadius, borderColor } = box;
  const { paint, frame } = item.context;
  return (
    <>
      {innerRing && <Ring {...innerRing} box={box} borderWidth={1} borderColor={borderColor} />}
      {item.isSelected && !item.isDraggingSource && (
        <Ring
          inset={0}
          box={box}
          borderWidth={1.5}
          borderRadius={borderRadius}
          borderColor={paint.nodeSelectedBorder}
        />
      )}
      {item.isDropInside && (
        <Ring
          inset={-4}
          box={box}
          borderWidth={2.5}
          borderRadius={borderRadius + 3}
          borderColor={frame.colors.brand}
        />
      )}
    </>
  );
}

/** In a wide cell the field keeps to the middle, which is all that a phone shows of it. */
const fieldSides = (width: number) => ({
  paddingHorizontal: TOPIC_INSET.horizontal - 1 + Math.max(0, (width - MAX_TITLE_WIDTH) / 2),
});

/** One topic of the map. Its box fills the place that it was given, so connectors meet its middle. */
export const MapNodeItem = memo(function MapNodeItem(item: MapNodeItemProps) {
  const { node, depth, x, y, width, height, editor, assetDataUris, context } = item;
  const { frame, paint } = context;
  const place: TopicPlace = { node, depth, meta: item };
  // One image with its data at hand is enough. Ids that have no entry yet do not count, so the
  // look of the box can change when the first one arrives.
  const hasImages = node.assetIds?.some((id) => assetDataUris?.[id]) ?? false;
  const box = topicBox(place, paint, frame.colors, { ...item, isEditing: !!editor, hasImages });
  // `innerRing` describes a separate view, so it is taken out before the rest is spread into the
  // style of the box.
  const { innerRing, ...look } = box;
  const label = useMemo(() => spokenTitle(node), [node]);
  const peers = item.collaboratorsOnNode;

  // Spread onto the box only while there is no editor. During an edit the box has neither press
  // nor long press, and it is not accessible itself, since an accessible parent would hide the
  // field within it from a screen reader.
  const asButton = {
    role: holderRole,
    "aria-label": label,
    "aria-selected": item.isSelected,
    "aria-expanded": !item.isCollapsed,
    accessibilityHint: "点按选择，双击编辑，长按拖动或打开菜单",
    onPress: () => context.onNodePress(node),
    ...holding(node, context.onNodeLongPress),
  };
  // An edited topic gets a fixed height, within which the field must fit, while others get a
  // minimum and may grow with their content. The negative margin cancels the border, so content
  // laid out at the full `width` covers the box from edge to edge.
  return (
    <Pressable
      testID={`jor-node-${node.id}`}
      {...(editor ? { accessible: false, focusable: false } : asButton)}
      style={({ pressed }) => [
        styles.box,
        { ...look, left: x, top: y, width },
        editor ? [styles.editing, fieldSides(width), { height }] : { minHeight: height },
        pressed && !editor && !item.isSelected && styles.pressed,
        item.isDraggingSource && styles.lifted,
      ]}
    >
      {editor ? (
        <NodeInput
          {...editor}
          textColor={topicTitleLook(node, depth, paint).color}
          fontWeight={node.style?.fontWeight}
        />
      ) : (
        <View style={{ margin: -box.borderWidth }}>
          <TopicContent
            node={node}
            depth={depth}
            width={width}
            signature={item.signature}
            hiddenCount={item.hiddenCount}
            assetDataUris={assetDataUris}
            context={context}
          />
        </View>
      )}
      <Rings box={box} item={item} />
      {peers && <TopicPresence nodeId={node.id} peers={peers} colors={frame.colors} />}
    </Pressable>
  );
});

const styles = StyleSheet.create({
  box: { ...CENTERED, position: "absolute" },
  editing: { zIndex: 1, paddingVertical: 4 },
  pressed: { opacity: 0.88 },
  lifted: { opacity: 0.42 },
  ring: { position: "absolute", pointerEvents: "none" },
});
