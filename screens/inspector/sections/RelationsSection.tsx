/*
 * Lists the relations that start or end at the inspected node, with controls to follow, reverse,
 * relabel or delete each, and a form to create another. The form's values and the label being
 * edited come in as props, so this code only reads them and calls their setters. Whatever leaves
 * the inspector, such as jumping to the other end or drawing a line on the canvas, passes through
 * commitFirst; edits to a relation are sent directly.
 */
import type { DocumentRelation } from "@velmora/format";
import { stripInlineMarkdownText } from "@velmora/markdown";
import { Card, font, Tappable } from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import { dialogStyles } from "../../dialogs/dialogStyles";
import { FieldWithButton } from "../../dialogs/FieldWithButton";
import { NewRelationForm } from "./NewRelationForm";
import type { RelationsProps } from "./relationForm";
import { Section, SmallButton } from "./Section";

export function RelationsSection(props: RelationsProps) {
  const { frame, node, document, readonly, testId, newRelation } = props;
  const { creating } = newRelation.values;
  // Both directions count, so one relation is listed at either of its ends. A document without
  // relations gives an empty list.
  const relations = (document.relations ?? []).filter(
    ({ from, to }) => from === node.id || to === node.id,
  );
  // Made for each render but shown only when the document can be edited. The second button opens
  // and closes the form by flipping the creating flag.
  const buttons = (
    <>
      <SmallButton
        frame={frame}
        label="画布连线"
        testID={testId("jor-node-relation-canvas-connect")}
        onPress={() => props.commitFirst(() => props.onStartCanvasConnect(node.id))}
      />
      <SmallButton
        frame={frame}
        label={creating ? "收起" : "+ 新建"}
        testID={testId("jor-node-relation-toggle")}
        onPress={() => newRelation.set({ creating: !creating })}
      />
    </>
  );
  return (
    <Section
      frame={frame}
      title={`跨分支关系线 (${relations.length})`}
      buttons={!readonly && buttons}
    >
      {relations.map((relation) => (
        <Card key={relation.id} frame={frame} style={dialogStyles.inspectorCard}>
          <OtherEnd {...props} relation={relation} />
          {!readonly && <RelationControls {...props} relation={relation} />}
        </Card>
      ))}
      {creating && !readonly && <NewRelationForm {...props} />}
    </Section>
  );
}

interface RelationProps extends RelationsProps {
  relation: DocumentRelation;
}

/**
 * Shows the relation as seen from the inspected node. For a relation from A to B, A's inspector
 * reads → B and B's reads ← A.
 */
function OtherEnd({ frame, node, document, relation, ...host }: RelationProps) {
  const outgoing = relation.from === node.id;
  const otherId = outgoing ? relation.to : relation.from;
  // The fallback text covers a node that is not found as well as a title that is empty once its
  // Markdown is stripped.
  const title =
    stripInlineMarkdownText(document.nodes.find(({ id }) => id === otherId)?.title ?? "") ||
    "关联节点";
  // Selects the other node and then closes the sheet; run through commitFirst, so that pending
  // edits are saved before the selection changes.
  const goThere = () => {
    host.onSelectNodeById(otherId);
    host.onCloseSheet();
  };
  return (
    <Tappable frame={frame} hitSlop={6} onPress={() => host.commitFirst(goThere)}>
      <Text numberOfLines={1} style={[styles.otherEnd, { color: frame.colors.brand }]}>
        {`${outgoing ? "→" : "←"} ${title}${relation.label ? ` · ${relation.label}` : ""}`}
      </Text>
    </Tappable>
  );
}

function RelationControls({ frame, actions, relation, testId, send, ...props }: RelationProps) {
  const { id } = relation;
  // One shared piece of state for all the cards. The label field opens only under the relation
  // whose id matches relabelling, so a single label is edited at a time.
  const { relabelling, toggle, type, save } = props.relationLabel;

  return (
    <>
      <View style={styles.buttons}>
        <SmallButton
          frame={frame}
          label="反转"
          accessibilityLabel="反转关系方向"
          onPress={() => send(actions.reverseRelation(id))}
        />
        {relation.curve && (
          <SmallButton
            frame={frame}
            label="重置曲线"
            accessibilityLabel="重置关系曲线"
            testID={testId(`jor-inspector-rel-reset-curve-${id}`)}
            onPress={() => send(actions.setRelationCurve(id, null))}
          />
        )}
        <SmallButton frame={frame} label="标签" onPress={() => toggle(relation)} />
        <SmallButton
          frame={frame}
          variant="danger"
          label="删除"
          onPress={() => send(actions.deleteRelation(id))}
          style={styles.last}
        />
      </View>
      {relabelling?.id === id && (
        <FieldWithButton
          frame={frame}
          placeholder="关系标签…"
          value={relabelling.label}
          onChangeText={type}
          button={{ label: "保存", onPress: save }}
        />
      )}
    </>
  );
}

/**
 * The buttons wrap on a narrow screen, and the automatic left margin pushes the delete button to
 * the far end, away from the others.
 */
const styles = StyleSheet.create({
  otherEnd: font(14, 20, "600"),
  buttons: { flexDirection: "row", flexWrap: "wrap", gap: 6 },
  last: { marginLeft: "auto" },
});
