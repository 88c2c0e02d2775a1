/*
 * Lets the user search the nodes of the document and pick one, either to insert it or to rebind a
 * block to it. The outer component handles opening, closing and the title, and the inner one owns
 * the search text and the list. They are joined by a counter used as React key, which gives each
 * opening a fresh search. The pick goes to onSelectNode, and the caller decides what it means from
 * the mode it set.
 */
import type { DocumentNode, EngineDocument, StagePayload } from "@velmora/format";
import { stripInlineMarkdownText, summarizeNoteForBadge } from "@velmora/markdown";
import { UiIcon } from "@velmora/ui";
import { useMemo, useState } from "react";
import { FlatList, StyleSheet, Text } from "react-native";
import { StageInput } from "../controls/StageInput";
import { StageSheetFrame, type StageSheetProps } from "../controls/StageSheetFrame";
import { stageStyles } from "../controls/themeStyles";
import { dotted } from "../scene/labels";
import { ListRow } from "./ListRow";

interface StageSourcePickerSheetProps extends StageSheetProps {
  /**
   * Null means closed.
   */
  mode: "insert" | "rebind" | null;
  document?: EngineDocument | null;
  stage: StagePayload;
  busy: boolean;
  /**
   * The title is the node's own text with its Markdown, and it may be empty; the list's
   * placeholder for untitled nodes is not passed on.
   */
  onSelectNode(nodeId: string, title: string): void;
}

export function StageSourcePickerSheet(props: StageSourcePickerSheetProps) {
  const { mode } = props;
  // The title stays while the sheet slides away. Each opening gets a new, empty search.
  const [shown, setShown] = useState({ mode, title: "", opening: 0 });
  // Runs during render and settles after one extra pass, because mode then equals shown.mode.
  // Going from null to insert raises opening from 0 to 1. Closing changes only mode, so the key
  // stays 1 and the list keeps its search while sliding out. The next opening makes it 2, which
  // mounts a new NodeSearch.
  if (mode !== shown.mode) {
    const title = mode === "rebind" ? "重新绑定源脑图节点" : "从导图节点插入内容块";
    setShown(mode ? { mode, title, opening: shown.opening + 1 } : { ...shown, mode });
  }
  return (
    <StageSheetFrame
      {...props}
      visible={mode !== null}
      title={shown.title}
      closeLabel="关闭节点选择"
      heightShare={0.82}
      testID="jor-stage-source-picker-sheet"
    >
      <NodeSearch key={shown.opening} {...props} />
    </StageSheetFrame>
  );
}

/**
 * Ignores case and outer spaces, so "  Plan " finds "planning". Titles are compared without their
 * inline Markdown, notes as they are stored, and a missing note simply does not match. A blank
 * search returns the same array.
 */
function matching(nodes: DocumentNode[], search: string): DocumentNode[] {
  const wanted = search.trim().toLocaleLowerCase();
  if (!wanted) return nodes;
  return nodes.filter(({ title, note }) =>
    [stripInlineMarkdownText(title), note].some((text) =>
      text?.toLocaleLowerCase().includes(wanted),
    ),
  );
}

function NodeSearch({ theme, document, stage, busy, onSelectNode }: StageSourcePickerSheetProps) {
  const [search, setSearch] = useState("");
  const nodes = document?.nodes;
  const found = useMemo(() => matching(nodes ?? [], search), [nodes, search]);
  // Built from all nodes rather than the found ones, so a result can still name its parent when
  // the search has filtered that parent out.
  const titles = useMemo(() => new Map(nodes?.map(({ id, title }) => [id, title])), [nodes]);
  const { inset, hint, centered } = stageStyles(theme);

  function renderNode({ id, title, note, noteFormat, parentId }: DocumentNode) {
    const parentTitle = parentId && titles.get(parentId);
    return (
      <ListRow
        theme={theme}
        title={title || "（无标题节点）"}
        detail={dotted(
          parentTitle && `上级：${stripInlineMarkdownText(parentTitle)}`,
          note && summarizeNoteForBadge(note, noteFormat),
        )}
        trailing={<UiIcon name="add" size={18} color={theme.accent} />}
        testID={`jor-stage-source-node-${id}`}
        disabled={busy}
        onPress={() => onSelectNode(id, title)}
      />
    );
  }

  return (
    <>
      <StageInput
        theme={theme}
        testID="jor-stage-source-search"
        placeholder={`在「${stage.title || "当前导图"}」中搜索节点或笔记…`}
        value={search}
        onChangeText={setSearch}
      />
      <FlatList
        data={found}
        renderItem={({ item }) => renderNode(item)}
        ListEmptyComponent={<Text style={[inset, hint, centered]}>未找到匹配的导图节点</Text>}
        keyboardShouldPersistTaps="handled"
        style={styles.list}
        contentContainerStyle={styles.rows}
      />
    </>
  );
}

/**
 * With flexGrow 0 a short list takes only the height of its rows, and a long one scrolls from 340
 * on.
 */
const styles = StyleSheet.create({ list: { maxHeight: 340, flexGrow: 0 }, rows: { gap: 8 } });
