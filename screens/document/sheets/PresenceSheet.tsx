/*
 * Lists the people present in the open document, each with a name and the topic being viewed. The
 * records come from the model, while the open flag lives in the editor's state; the header button
 * and the panel's own closing both reset that flag.
 */
import { stripInlineMarkdownText } from "@velmora/markdown";
import type { PresenceRecord } from "@velmora/model";
import { circle, FILL_ROW, padding, ROW, SheetHeader, SheetPanel, TextButton } from "@velmora/ui";
import { ScrollView, StyleSheet, Text, View } from "react-native";
import { CollaboratorAvatar } from "../chrome/PresenceBar";
import { revealNode } from "../commands/selection";
import type { EditorProps } from "../editorProps";

/**
 * When stripping the markup leaves nothing of a topic's title, the row shows a fixed text for an
 * untitled topic.
 */
function CollaboratorRow({
  editor,
  now,
  frame,
  collaborator,
}: EditorProps & { collaborator: PresenceRecord }) {
  // A record without a topic id and one whose topic is not in this document both end as undefined:
  // the row then names the document in general and has no jump button.
  const node = collaborator.nodeId ? now.nodesById.get(collaborator.nodeId) : undefined;
  return (
    <View style={styles.row}>
      <CollaboratorAvatar frame={frame} collaborator={collaborator} style={styles.avatar} />
      <View style={FILL_ROW}>
        <Text numberOfLines={1} style={frame.styles.rowTitle}>
          {collaborator.displayName}
        </Text>
        <Text numberOfLines={1} style={frame.styles.caption}>
          {node
            ? `正在查看：${stripInlineMarkdownText(node.title) || "无标题"}`
            : "正在查看当前文档"}
        </Text>
      </View>
      {node && (
        <TextButton
          frame={frame}
          emphasis="accent"
          label="定位"
          testID={`jor-collab-jump-${collaborator.sessionId}`}
          onPress={() => {
            // `set` renews the snapshot before it returns, so `revealNode` already starts with
            // this flag off.
            editor.set({ presenceSheetOpen: false });
            revealNode(editor, node.id);
          }}
        />
      )}
    </View>
  );
}

export function PresenceSheet(props: EditorProps) {
  const { editor, now, frame } = props;
  // A model without collaborators counts as an empty list, and the subtitle then says 0.
  const { collaborators = [] } = now.model;
  const close = () => editor.set({ presenceSheetOpen: false });
  return (
    <SheetPanel
      visible={now.presenceSheetOpen}
      frame={frame}
      reducedMotion={now.reducedMotion}
      widePresentation="popover"
      wideMaxWidth={380}
      label="在线协作者"
      testID="jor-collab-presence-sheet"
      onClose={close}
    >
      <SheetHeader
        frame={frame}
        title="在线协作者"
        subtitle={`${collaborators.length} 位正在浏览或编辑当前文档`}
        leftAction={{ label: "关闭", testID: "jor-collab-sheet-close", onPress: close }}
      />
      <ScrollView style={styles.list}>
        {collaborators.map((collaborator) => (
          <CollaboratorRow key={collaborator.sessionId} {...props} collaborator={collaborator} />
        ))}
      </ScrollView>
    </SheetPanel>
  );
}

/**
 * The list grows with its rows up to a height of 320 and scrolls beyond that.
 */
const styles = StyleSheet.create({
  list: { maxHeight: 320 },
  row: { ...ROW, ...padding(18, 9), gap: 12 },
  avatar: circle(36),
});
