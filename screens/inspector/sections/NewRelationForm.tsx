/*
 * Lets the user search the document for a topic, choose it and describe the relation that will
 * lead to it. All typed values and the submit function come from the caller through newRelation;
 * the only state held here is how many chips have been drawn. Typing in the search narrows the
 * candidates, a chip sets the target, and the connect button stays disabled until there is one.
 */
import type { DocumentNode } from "@velmora/format";
import { stripInlineMarkdownText } from "@velmora/markdown";
import { Card, Chip, ChipRow, Description, type PresentationFrame, TextField } from "@velmora/ui";
import { useMemo, useState } from "react";
import { type NativeScrollEvent, ScrollView, StyleSheet } from "react-native";
import { dialogStyles } from "../../dialogs/dialogStyles";
import { FieldWithButton } from "../../dialogs/FieldWithButton";
import { searchTitles } from "../../dialogs/targets";
import type { TestId } from "../testIds";
import type { RelationsProps } from "./relationForm";

export function NewRelationForm({ frame, node, document, newRelation, testId }: RelationsProps) {
  const { values, set, send } = newRelation;
  const { search, targetId, description } = values;
  // Filtering runs again only when the nodes, the inspected node or the search text change, not
  // for each letter of the description. The node itself is left out, so it cannot be offered as
  // its own target.
  const candidates = useMemo(
    () => searchTitles(document.nodes, search).filter(({ id }) => id !== node.id),
    [document.nodes, node.id, search],
  );

  return (
    <Card frame={frame} style={dialogStyles.inspectorCard}>
      <TextField
        frame={frame}
        placeholder="搜索全图目标节点…"
        value={search}
        onChangeText={(text) => set({ search: text })}
      />
      <TargetChips
        key={search}
        frame={frame}
        candidates={candidates}
        chosenId={targetId}
        testId={testId}
        onChoose={(id) => set({ targetId: id })}
      />
      <FieldWithButton
        frame={frame}
        placeholder="关系说明（如：前置依赖）"
        value={description}
        onChangeText={(text) => set({ description: text })}
        button={{
          label: "连接",
          variant: "primary",
          testID: testId("jor-rel-confirm-create"),
          disabled: !targetId,
          onPress: send,
        }}
      />
    </Card>
  );
}

interface TargetChipsProps {
  frame: PresentationFrame;
  candidates: readonly DocumentNode[];
  chosenId: string | undefined;
  testId: TestId;
  onChoose: (nodeId: string) => void;
}

/**
 * Chips added per step; a large document would otherwise draw one for each topic at once.
 */
const PAGE = 40;

/** Draws one page of chips, and the next whenever the end comes near. */
function TargetChips({ frame, candidates, chosenId, testId, onChoose }: TargetChipsProps) {
  // Starts again at one page for each new search, because the parent uses the search text as the
  // key and so mounts the list anew.
  const [count, setCount] = useState(PAGE);
  if (candidates.length === 0) return <Description frame={frame}>没有可连接的节点</Description>;

  function onScroll({ contentOffset, contentSize, layoutMeasurement }: NativeScrollEvent) {
    // True once no more than one visible height is left below the view. With 160 visible and 600
    // of content, that is from an offset of 280 on, since 280 + 2 × 160 = 600.
    const nearEnd = contentOffset.y + 2 * layoutMeasurement.height >= contentSize.height;
    // The count may pass the number of candidates: for 100 it goes 40, 80, 120. The slice simply
    // ends at 100, and the comparison then stops further growth.
    if (nearEnd && count < candidates.length) setCount(count + PAGE);
  }

  return (
    <ScrollView
      nestedScrollEnabled
      keyboardShouldPersistTaps="handled"
      scrollEventThrottle={100}
      onScroll={({ nativeEvent }) => onScroll(nativeEvent)}
      style={styles.area}
      contentContainerStyle={styles.chips}
    >
      <ChipRow>
        {candidates.slice(0, count).map(({ id, title }) => (
          <Chip
            key={id}
            frame={frame}
            label={stripInlineMarkdownText(title) || "无标题"}
            testID={testId(`jor-rel-target-${id}`)}
            selected={id === chosenId}
            onPress={() => onChoose(id)}
          />
        ))}
      </ChipRow>
    </ScrollView>
  );
}

/**
 * The height limit is what makes the chips scroll within the card, and so what the paging relies
 * on.
 */
const styles = StyleSheet.create({ area: { maxHeight: 160 }, chips: { padding: 2 } });
