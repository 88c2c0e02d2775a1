/*
 * Draws a sheet's tree as a scrolling list and fills the place of rows left out with empty space.
 * The tree is flattened into rows when the document or the collapsed branches change. The scroller
 * takes the scene and gives back the window of rows to draw, their offsets and which of them are
 * being measured. Row heights, scrolling and content size are reported back to it. The selected
 * and the edited row are passed along with the window, to be drawn as pinned rows.
 */
import { type TreeRow, visibleTree } from "@velmora/geometry";
import { groupCollaboratorsByNode } from "@velmora/model";
import { useLatched } from "@velmora/ui";
import { memo, type ReactNode, useEffect, useMemo, useState } from "react";
import { ScrollView, StyleSheet, useWindowDimensions, View } from "react-native";
import type { DocumentViewInputs } from "../documentViewInputs";
import { useLatest } from "../useLatest";
import { useViewSize } from "../useViewSize";
import { FIELD_INSET, INDENT, OutlineRowItem } from "./OutlineRowItem";
import { listInsets, rowMargins } from "./outlineScroller";
import { relationChipsByNode } from "./relationChips";
import { createRowHandlers } from "./rowHandlers";
import { drawnRows } from "./rowWindow";
import { useOutlineScroller } from "./useOutlineScroller";

const SIDE_INSET = 14;
const COLUMN_WIDTH = 780;
/** What the most indented row keeps for its margins, its collapse button and a few characters. */
const LEAST_ROW_WIDTH = 219;
const LEAST_FIELD_HEIGHT = 46;

/**
 * Gives -1 without an ID and for a topic hidden in a collapsed branch; no row has that index, so
 * nothing is marked for it.
 */
function useRowIndex(rows: readonly TreeRow[], nodeId: string | null | undefined): number {
  return useMemo(
    () => (nodeId ? rows.findIndex(({ node }) => node.id === nodeId) : -1),
    [rows, nodeId],
  );
}

interface DrawnRow {
  index: number;
  id: string;
  measuring: boolean;
  content: ReactNode;
}

/**
 * Lays spacers where rows are left out. Pinned rows stand in the same list as the others, so that
 * the field of an edited row lives on when it is scrolled away.
 */
function withSpacers(rows: readonly DrawnRow[], offsets: Float64Array) {
  // The first row whose height is not yet accounted for.
  let filled = 0;
  const spacerBefore = (index: number) => {
    // `offsets` holds the tops of the rows and, last, the end of the list. With tops at 0, 50, 90
    // and 140 and the end at 200, drawing rows 0 and 2 leaves spacers of 90 - 50 = 40 and 200 -
    // 140 = 60. Rows must come in ascending order, or the difference turns negative and the spacer
    // is dropped.
    const height = (offsets[index] ?? 0) - (offsets[filled] ?? 0);
    filled = index + 1;
    return height > 0 && <View key={`before ${index}`} style={{ height }} />;
  };
  // A row being measured leaves `filled` alone, so the next spacer covers its place too. The key
  // is the row's ID, so the same view lives on when the row moves into the flow.
  const items = rows.flatMap(({ index, id, measuring, content }) => [
    !measuring && spacerBefore(index),
    <View key={id} style={measuring && [styles.outsideFlow, { top: offsets[index] }]}>
      {content}
    </View>,
  ]);
  return [...items, spacerBefore(offsets.length - 1)];
}

/** One sheet as an indented list. */
export const OutlineView = memo(function OutlineView(inputs: DocumentViewInputs) {
  const {
    frame,
    busy,
    editing,
    composedElsewhere,
    setEditing,
    nodeInputRef,
    collapsedIds,
    collaborators,
  } = inputs;
  const { topClearance = 0, bottomClearance = 0, rightClearance = 0 } = inputs;
  const { nodes, rootId, relations } = inputs.document;
  const latest = useLatest(inputs);
  // Created once, from `latest` and not from the inputs themselves: the rows get the same object
  // at each render, which lets their memo hold.
  const [handlers] = useState(() => createRowHandlers(latest));
  const [size, onLayoutSize] = useViewSize();
  const screen = useWindowDimensions();

  const list = useMemo(
    () => ({
      ...visibleTree(nodes, rootId, collapsedIds),
      related: relationChipsByNode(nodes, relations),
    }),
    [nodes, rootId, collapsedIds, relations],
  );
  const peers = useMemo(() => groupCollaboratorsByNode(collaborators), [collaborators]);
  const selectedIndex = useRowIndex(list.rows, inputs.selectedId);
  const editedIndex = useRowIndex(list.rows, editing?.id);
  const restingClearance = useLatched(inputs.typing ? null : topClearance);
  const scene = {
    list,
    selectedIndex,
    viewHeight: size?.height ?? 0,
    restingClearance: Math.max(topClearance, restingClearance ?? 0),
    topClearance,
    bottomClearance,
  };
  const { scroller, scrollView, rowWindow, shift } = useOutlineScroller(scene, editing);
  useEffect(() => {
    latest().onLocateReady(() => {
      scroller.showSelection();
      return true;
    });
    return () => latest().onLocateReady(null);
  }, [latest, scroller]);

  const width = Math.max(240, (size ?? screen).width - rightClearance);
  // A width of 390 gives (390 - 219) / 18, so 9 steps; the least width of 240 gives 1, and the
  // column's full width 31.
  const maxDepthSteps = Math.floor((Math.min(width, COLUMN_WIDTH) - LEAST_ROW_WIDTH) / INDENT);
  const { topMargin, bottomMargin } = rowMargins(scene);
  // The inset counts twice, above and below the field. A view of 600 with margins of 80 and 120
  // leaves 600 - 200 - 18 = 382.
  const roomForField = scene.viewHeight - topMargin - bottomMargin - 2 * FIELD_INSET;
  const maxHeight = Math.max(LEAST_FIELD_HEIGHT, roomForField);
  const field = { setEditing, composedElsewhere, frame, busy, nodeInputRef, maxHeight };
  // An index without a row, such as -1 for no selection, yields an empty array, which `flatMap`
  // drops.
  const drawRow = (index: number): DrawnRow | [] => {
    const row = list.rows[index];
    if (!row) return [];
    const { id, assetIds = [] } = row.node;
    const content = (
      <OutlineRowItem
        node={row.node}
        depth={row.depth}
        maxDepthSteps={maxDepthSteps}
        hasChildren={list.childCounts.has(id)}
        isCollapsed={collapsedIds.has(id)}
        hiddenCount={list.hiddenCounts.get(id) ?? 0}
        selected={index === selectedIndex}
        isHighlighted={inputs.highlightedNodeIds?.has(id) ?? false}
        isMultiSelected={inputs.multiSelectIds?.has(id) ?? false}
        imageUri={assetIds[0] && inputs.assetDataUris?.[assetIds[0]]}
        relations={list.related.get(id)}
        peers={peers.get(id)}
        editor={id === editing?.id ? { ...field, editing } : undefined}
        frame={frame}
        handlers={handlers}
        onRowLayout={scroller.onRowLayout}
      />
    );
    return { index, id, measuring: scroller.isMeasuring(id), content };
  };
  const indices = drawnRows(list.rows.length, rowWindow, [selectedIndex, editedIndex]);

  return (
    <ScrollView
      ref={scrollView}
      testID="jor-outline"
      style={frame.styles.flex}
      contentContainerStyle={{
        ...listInsets(scene),
        paddingLeft: SIDE_INSET,
        paddingRight: SIDE_INSET + rightClearance,
      }}
      keyboardShouldPersistTaps="handled"
      scrollEventThrottle={16}
      onLayout={({ nativeEvent }) => onLayoutSize(nativeEvent.layout)}
      onContentSizeChange={scroller.contentResized}
      onScroll={({ nativeEvent }) => scroller.scrolled(nativeEvent.contentOffset.y)}
    >
      <View aria-disabled={busy} collapsable={false} style={[styles.column, { marginTop: shift }]}>
        {withSpacers(indices.flatMap(drawRow), scroller.offsetsOf(list))}
      </View>
    </ScrollView>
  );
});

/**
 * Taken out of the flow, a row being measured still has the column's full width, so its text wraps
 * as it will in place.
 */
const styles = StyleSheet.create({
  column: { width: "100%", maxWidth: COLUMN_WIDTH, alignSelf: "center" },
  outsideFlow: { position: "absolute", left: 0, right: 0 },
});
