/*
 * Draws one list item as a marker with the item's text beside it. A task's marker can be pressed
 * if the context has a handler, which receives the line index; the new state comes back through
 * props. Blocks nested under the item are left to the caller.
 */
import type { MarkdownList, MarkdownListItem } from "@velmora/markdown";
import { Pressable } from "@velmora/platform/Pressable";
import { StyleSheet, Text, View } from "react-native";
import { type BlockContext, BlockText } from "./BlockText";

interface ListItemRowProps {
  list: MarkdownList;
  item: MarkdownListItem;
  position: number;
  depth: number;
  context: BlockContext;
}

/**
 * A task shows its box even in an ordered list. Numbers run from the list's start: start 3 and
 * position 2 give "5.".
 */
function markerOf({ list, item, position }: ListItemRowProps): string {
  if (item.checked !== null) return item.checked ? "☑" : "☐";
  return list.ordered ? `${list.start + position}.` : "•";
}

function Marker(props: ListItemRowProps) {
  const { list, item, context } = props;
  const { accent, fontSize, lineHeight, onToggleTask } = context;
  // Null means that the item is no task, while false is an open one, so the test has to be against
  // null.
  const tickable = item.checked !== null && onToggleTask;
  const fontWeight = tickable || list.ordered ? "600" : "500";
  const marker = (
    <Text
      style={[
        styles.marker,
        { color: accent, fontSize, lineHeight, fontWeight, minWidth: fontSize },
      ]}
    >
      {markerOf(props)}
    </Text>
  );
  if (!tickable) return marker;
  return (
    <Pressable
      role="checkbox"
      aria-checked={item.checked === true}
      aria-label={`切换待办状态（第 ${item.lineIndex + 1} 行）`}
      hitSlop={8}
      onPress={() => onToggleTask(item.lineIndex)}
    >
      {marker}
    </Pressable>
  );
}

export function ListItemRow(props: ListItemRowProps) {
  const { item, depth, context } = props;
  // Indentation stops growing at depth 3: 2, 16, 30, then 44 for that level and deeper.
  return (
    <View style={[styles.row, { paddingLeft: 2 + 14 * Math.min(3, depth) }]}>
      <Marker {...props} />
      <View style={styles.content}>
        <BlockText
          nodes={item.children}
          context={context}
          color={item.checked ? context.muted : context.text}
          style={item.checked ? styles.done : undefined}
        />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "flex-start", gap: 6 },
  marker: { textAlign: "center" },
  content: { flexGrow: 1, flexShrink: 1 },
  done: { textDecorationLine: "line-through" },
});
