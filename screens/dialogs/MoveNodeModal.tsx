/*
 * Lets the user pick a new parent for one branch or for a batch of them. The outer component
 * settles what is moving and mounts the sheet only while there is something to move. The sheet
 * works out the permitted targets from the document, narrows them by the search text and sends the
 * pressed target's id to the action for one node or for a batch. It closes only after the move
 * succeeded.
 */
import type { DocumentNode, EngineDocument } from "@velmora/format";
import { stripInlineMarkdownText } from "@velmora/markdown";
import {
  AlertLine,
  EmptyBox,
  font,
  SheetHeader,
  SheetPanel,
  sheetStyles,
  surfaces,
  Tappable,
  TextField,
  useCompactHeight,
  useOperationRunner,
} from "@velmora/ui";
import { useMemo, useState } from "react";
import { FlatList, StyleSheet, Text, View } from "react-native";
import type { DialogProps } from "./dialogProps";
import { moveTargets, searchTitles } from "./targets";

interface MoveNodeModalProps extends DialogProps {
  node: DocumentNode | null | undefined;
  /** With at least one id, these are moved in place of `node`. */
  batchNodeIds?: readonly string[];
  document: EngineDocument;
  onMovedBatch?: () => void;
}

export function MoveNodeModal({ node, batchNodeIds, ...props }: MoveNodeModalProps) {
  // An empty batch has length 0 and falls back to node. With neither, the sheet is unmounted,
  // which also drops its search text.
  const moving = batchNodeIds?.length ? batchNodeIds : node;
  return moving ? <MoveSheet {...props} moving={moving} /> : null;
}

interface MoveSheetProps extends Omit<MoveNodeModalProps, "node" | "batchNodeIds"> {
  moving: DocumentNode | readonly string[];
}

function MoveSheet({ moving, document, actions, onMovedBatch, ...panel }: MoveSheetProps) {
  const { frame, onClose } = panel;
  const { nodes, rootId } = document;
  const { busy, error, runOp } = useOperationRunner();
  const [search, setSearch] = useState("");
  // An array has no id property, so this test tells a node from a batch. Below, an undefined
  // single means a batch.
  const single = "id" in moving ? moving : undefined;
  // The Set drops repeated ids: ["a", "a", "b"] becomes ["a", "b"], so the count in the subtitle
  // and the ids sent agree. Without the memo, a new array on each render would make the target
  // list be computed again.
  const nodeIds = useMemo(() => ("id" in moving ? [moving.id] : [...new Set(moving)]), [moving]);
  // A single node's present parent is left out, since moving there would not give it a new parent.
  // In a batch the filter compares with undefined and removes nothing, because the branches may
  // have different parents.
  const allTargets = useMemo(
    () => moveTargets(nodes, nodeIds).filter(({ id }) => id !== single?.parentId),
    [nodes, nodeIds, single],
  );
  const targets = useMemo(() => searchTitles(allTargets, search), [allTargets, search]);

  async function moveTo(parentId: string) {
    const moved = await runOp(() =>
      single
        ? actions.moveNodeToParent(single.id, parentId)
        : actions.batchNodes({ nodeIds, operation: { kind: "move", parentId } }),
    );
    if (!moved) return;
    // Runs before onClose, and neither for a single node nor after a failed move.
    if (!single) onMovedBatch?.();
    onClose();
  }

  return (
    <SheetPanel {...panel} wideMaxWidth={480} label="移动分支" testID="jor-move-node-modal">
      <SheetHeader
        frame={frame}
        title={single ? "移动分支到其他父节点" : "批量移动到其他父节点"}
        subtitle={
          single
            ? stripInlineMarkdownText(single.title) || "当前分支"
            : `已选 ${nodeIds.length} 个分支`
        }
        compact={useCompactHeight()}
        leftAction={{ label: "关闭", testID: "jor-move-node-modal-close", onPress: onClose }}
      />
      <View style={[sheetStyles.body, styles.search]}>
        <AlertLine frame={frame} text={error} />
        <TextField
          frame={frame}
          placeholder="搜索目标父节点…"
          value={search}
          onChangeText={setSearch}
        />
      </View>
      <FlatList
        data={targets}
        initialNumToRender={16}
        keyboardShouldPersistTaps="handled"
        style={styles.list}
        contentContainerStyle={[sheetStyles.body, styles.targets]}
        ListEmptyComponent={<EmptyBox frame={frame} icon="search" message="没有可移入的节点" />}
        renderItem={({ item: { id, title } }) => (
          <Tappable
            frame={frame}
            testID={`jor-move-target-${id}`}
            waiting={busy}
            onPress={() => moveTo(id)}
            style={[sheetStyles.card, surfaces(frame.colors).softCard]}
          >
            <Text numberOfLines={2} style={[styles.title, { color: frame.colors.textPrimary }]}>
              {stripInlineMarkdownText(title) || "无标题节点"}
              {id === rootId && "（中心主题）"}
            </Text>
          </Tappable>
        )}
      />
    </SheetPanel>
  );
}

const styles = StyleSheet.create({
  search: { paddingBottom: 6 },
  // A height of its own, so that the sheet does not jump with every letter of the search.
  list: { height: 440, flexGrow: 0, flexShrink: 1 },
  targets: { paddingTop: 6, gap: 8 },
  title: font(15, 21, "500"),
});
