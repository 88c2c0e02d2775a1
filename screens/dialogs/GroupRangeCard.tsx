/*
 * Lets the user choose which run of siblings a group covers, with one strip of chips for each end.
 * The group's two node ids become positions among the siblings, a pressed chip supplies a new
 * position, and the ids at the ends of the resulting run go to the owner. Nothing is kept here:
 * the marked chips move once the owner passes the changed group back.
 */
import type { DocumentGroup, DocumentNode } from "@velmora/format";
import { siblingsOfParent } from "@velmora/geometry";
import { stripInlineMarkdownText } from "@velmora/markdown";
import { Card, Chip, type PresentationFrame, SectionLabel } from "@velmora/ui";
import { useMemo, useRef } from "react";
import { FlatList, StyleSheet, Text } from "react-native";
import { moveRunEnd, type Run } from "./groupEdits";

interface GroupRangeCardProps {
  frame: PresentationFrame;
  nodes: readonly DocumentNode[];
  group: DocumentGroup;
  waiting: boolean;
  onChange: (range: Pick<DocumentGroup, "startNodeId" | "endNodeId">) => void;
}

/** Chooses the first and the last sibling that a group covers. Absent where there is no choice. */
export function GroupRangeCard({ frame, nodes, group, waiting, onChange }: GroupRangeCardProps) {
  const siblings = useMemo(() => siblingsOfParent(nodes, group.parentId), [nodes, group.parentId]);
  const ends = [group.startNodeId, group.endNodeId].map((id) =>
    siblings.findIndex((node) => node.id === id),
  );
  // The stored ends may come in either order: positions 4 and 2 give a run from 2 to 4. An id that
  // is not among the siblings gives -1, which the minimum picks up, and the card stays away.
  const run = { start: Math.min(...ends), end: Math.max(...ends) };
  if (siblings.length < 2 || run.start < 0) return null;

  function applyRange({ start, end }: Run) {
    // A position outside the list yields undefined, and then no change is reported.
    const [first, last] = [siblings[start], siblings[end]];
    if (first && last) onChange({ startNodeId: first.id, endNodeId: last.id });
  }

  const strip = (end: keyof Run) => (
    <SiblingStrip
      frame={frame}
      siblings={siblings}
      chosen={run[end]}
      waiting={waiting}
      testIDPrefix={`jor-group-${end}-`}
      onChoose={(position) => applyRange(moveRunEnd(run, end, position))}
    />
  );
  return (
    <Card frame={frame}>
      <SectionLabel frame={frame}>覆盖同级分支范围</SectionLabel>
      <Text style={frame.styles.caption}>起始节点</Text>
      {strip("start")}
      <Text style={frame.styles.caption}>结束节点</Text>
      {strip("end")}
    </Card>
  );
}

interface SiblingStripProps {
  frame: PresentationFrame;
  siblings: DocumentNode[];
  chosen: number;
  waiting: boolean;
  testIDPrefix: string;
  onChoose: (position: number) => void;
}

// Equal widths let the strip open at the chosen chip without drawing all those before it.
const CHIP_WIDTH = 108;
/**
 * The distance from one chip's left edge to the next: 108 and a gap of 8 make 116, so the chip at
 * index 2 starts at 232.
 */
const PITCH = CHIP_WIDTH + 8;

function SiblingStrip({ siblings, chosen, testIDPrefix, onChoose, ...chip }: SiblingStripProps) {
  const list = useRef<FlatList<DocumentNode>>(null);
  // Leaves one chip in view before the chosen one: index 5 scrolls to 4 × 116 = 464, and index 0
  // stays at 0. It runs on layout, so choosing a chip does not itself move the strip.
  const showChosen = () =>
    list.current?.scrollToOffset({ offset: Math.max(0, chosen - 1) * PITCH, animated: false });
  return (
    <FlatList
      ref={list}
      horizontal
      data={siblings}
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      onLayout={showChosen}
      getItemLayout={(_, index) => ({ index, length: PITCH, offset: index * PITCH })}
      renderItem={({ item, index }) => (
        <Chip
          {...chip}
          label={stripInlineMarkdownText(item.title).trim() || "未命名"}
          testID={testIDPrefix + item.id}
          selected={index === chosen}
          onPress={() => onChoose(index)}
          style={styles.chip}
        />
      )}
    />
  );
}

/**
 * Width and right margin must add up to PITCH, because getItemLayout and showChosen reckon offsets
 * from it without measuring.
 */
const styles = StyleSheet.create({
  chip: {
    width: CHIP_WIDTH,
    marginRight: PITCH - CHIP_WIDTH,
    marginVertical: 4,
    paddingHorizontal: 10,
  },
});
