/*
 * Draws one line of the outline: the guides of its indent, a gutter with the collapse button or a
 * dot, and then either the topic's content or its text field. The row keeps no state of its own:
 * what it shows comes in as props, taps go out through `handlers`, and its measured height through
 * `onRowLayout`. It is memoised, so a caller that passes fresh objects or functions makes it draw
 * again.
 */
import type { DocumentNode } from "@velmora/format";
import type { PresenceRecord } from "@velmora/model";
import { holderRole } from "@velmora/platform/mapSurface";
import { Pressable } from "@velmora/platform/Pressable";
import { DesignTokens } from "@velmora/tokens";
import { CENTERED, HAIRLINE, IconButton, type PresentationFrame, perPalette } from "@velmora/ui";
import { memo } from "react";
import { StyleSheet, Text, View } from "react-native";
import { NodeInput, type NodeInputProps } from "../topic/NodeInput";
import { holding } from "../topic/topicTaps";
import { spokenTitle } from "../topic/topicText";
import { RowDetails } from "./RowDetails";
import { RowTitle } from "./RowTitle";
import type { RelationChip } from "./relationChips";
import type { RowHandlers } from "./rowHandlers";

/**
 * Shared with the list, which divides the free width by it to find how many steps fit.
 */
export const INDENT = 18;
/** Above and below the field of an edited row. */
export const FIELD_INSET = 9;
/** Under the middle of the parent's collapse button. */
const GUIDE_OFFSET = 26;

interface OutlineRowItemProps {
  node: DocumentNode;
  depth: number;
  /**
   * The most steps a row is indented, so that deep rows keep a usable width.
   */
  maxDepthSteps: number;
  hasChildren: boolean;
  isCollapsed: boolean;
  hiddenCount: number;
  selected: boolean;
  isHighlighted: boolean;
  isMultiSelected: boolean;
  imageUri: string | undefined;
  relations: readonly RelationChip[] | undefined;
  peers: readonly PresenceRecord[] | undefined;
  /** Given while the topic is being edited. */
  editor: NodeInputProps | undefined;
  frame: PresentationFrame;
  handlers: RowHandlers;
  /**
   * Gets the height of the whole row on layout, also while the topic is being edited.
   */
  onRowLayout: (nodeId: string, height: number) => void;
}

/**
 * Stands beside the content and the field alike, so the collapse button remains within reach
 * during editing.
 */
function Gutter({
  node,
  hasChildren,
  isCollapsed,
  selected,
  frame,
  handlers,
}: OutlineRowItemProps) {
  const { outlineLeafGutter, outlineLeafDot, outlineLeafDotSelected } = frame.styles;
  return (
    <View style={outlineLeafGutter}>
      {hasChildren ? (
        <IconButton
          frame={frame}
          testID={`jor-collapse-${node.id}`}
          name={isCollapsed ? "chevron-right" : "chevron-down"}
          label={isCollapsed ? "展开分支" : "折叠分支"}
          size={17}
          onPress={() => handlers.onToggleCollapse(node)}
        />
      ) : (
        <View style={[outlineLeafDot, selected && outlineLeafDotSelected]} />
      )}
    </View>
  );
}

/**
 * The topic as it appears outside editing. A leaf leaves `aria-expanded` undefined, since false
 * would announce it as a collapsed branch. The node's own fill comes last among the styles and
 * brings padding that keeps the text off the edge of the colour.
 */
function Content(row: OutlineRowItemProps) {
  const { node, depth, selected, hiddenCount, frame, handlers } = row;
  const styles = stylesOf(frame.colors);
  return (
    <Pressable
      testID={`jor-node-${node.id}`}
      role={holderRole}
      aria-label={`${depth + 1}级，${spokenTitle(node)}`}
      aria-selected={selected}
      aria-expanded={row.hasChildren ? !row.isCollapsed : undefined}
      accessibilityHint={selected ? "再次点按直接编辑文本，长按更多操作" : "点按选择，长按更多操作"}
      onPress={({ nativeEvent }) => handlers.onRowPress(node, nativeEvent.pageY)}
      {...holding(node, handlers.onRowLongPress)}
      style={({ pressed }) => [
        frame.styles.outlineRow,
        styles.content,
        pressed && frame.styles.controlPressed,
        node.style?.backgroundColor
          ? [styles.filled, { backgroundColor: node.style.backgroundColor }]
          : null,
      ]}
    >
      <View style={frame.styles.outlineBody}>
        <RowTitle
          node={node}
          depth={depth}
          imageUri={row.imageUri}
          peers={row.peers}
          frame={frame}
        />
        <RowDetails node={node} relations={row.relations} frame={frame} handlers={handlers} />
      </View>
      {hiddenCount > 0 && (
        <View style={frame.styles.outlineCountPill}>
          <Text style={frame.styles.outlineCountText}>+{hiddenCount}</Text>
        </View>
      )}
      {row.isMultiSelected && <View style={styles.multiSelected} />}
    </Pressable>
  );
}

/**
 * Both forms of the row carry the same test ID, but one at a time is mounted: once `editor` is
 * given, the field replaces the pressable content, and a tap there no longer reaches `onRowPress`.
 */
export const OutlineRowItem = memo(function OutlineRowItem(row: OutlineRowItemProps) {
  const { node, editor, frame } = row;
  const styles = stylesOf(frame.colors);
  // With depth 12 and room for 9 steps the row is indented by 9 * 18 = 162, though it is still
  // announced as level 13.
  const steps = Math.min(row.depth, row.maxDepthSteps);
  // Three steps give guides at 26, 44 and 62. The values differ, so they can serve as keys.
  const guides = Array.from({ length: steps }, (_, step) => INDENT * step + GUIDE_OFFSET);
  return (
    <View
      onLayout={({ nativeEvent }) => row.onRowLayout(node.id, nativeEvent.layout.height)}
      style={{ paddingLeft: INDENT * steps }}
    >
      {guides.map((left) => (
        <View key={left} style={[styles.guide, { left }]} />
      ))}
      <View
        style={[
          frame.styles.outlineLine,
          row.isHighlighted && styles.highlighted,
          row.selected && frame.styles.outlineLineSelected,
        ]}
      >
        <Gutter {...row} />
        {editor ? (
          <View testID={`jor-node-${node.id}`} style={[frame.styles.outlineRow, styles.editor]}>
            <NodeInput {...editor} />
          </View>
        ) : (
          <Content {...row} />
        )}
      </View>
    </View>
  );
});

const borderRadius = DesignTokens.radius.control;

/**
 * The guides span the full height of their row, so those of adjoining rows meet in one line. They
 * and the frame of a picked row let touches through to the controls beneath.
 */
const stylesOf = perPalette((colors) =>
  StyleSheet.create({
    guide: {
      position: "absolute",
      top: 0,
      bottom: 0,
      width: HAIRLINE,
      backgroundColor: colors.border,
      pointerEvents: "none",
    },
    highlighted: { backgroundColor: colors.selected },
    content: { borderRadius },
    filled: { paddingLeft: 10 },
    editor: { ...CENTERED, flexDirection: "column", paddingVertical: FIELD_INSET },
    // Laid over the row, so that picking it does not change its height.
    multiSelected: {
      position: "absolute",
      inset: 0,
      left: -4,
      borderRadius,
      borderWidth: 1.5,
      borderColor: colors.brand,
      pointerEvents: "none",
    },
  }),
);
