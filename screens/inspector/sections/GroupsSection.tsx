/*
 * Adds boundaries and summaries around the inspected node and edits those that already cover it.
 * New groups start out spanning just this node, while the cards below show each group whose range
 * reaches it, boundaries first and summaries after. One card component serves both kinds: a
 * reference of kind and id tells the shared edit helpers which group is meant. Titles pass through
 * a field draft before they are sent, whereas shape, colour and removal are sent at once.
 */
import type { DocumentGroup } from "@velmora/format";
import { formatGroupRangeLabel, groupsCoveringNode } from "@velmora/geometry";
import { stripInlineMarkdownText } from "@velmora/markdown";
import { Card, Chip, ChipRow, sheetStyles, TextField } from "@velmora/ui";
import { useMemo } from "react";
import { StyleSheet, Text, View } from "react-native";
import { dialogStyles } from "../../dialogs/dialogStyles";
import { BoundaryShapeChips, GroupColorSwatches } from "../../dialogs/groupControls";
import {
  deleteGroup,
  GROUP_NAMES,
  type GroupKind,
  groupsOfKind,
  groupTitleOf,
  hasGivenTitle,
  updateGroup,
} from "../../dialogs/groupEdits";
import { useFieldDraft } from "../../dialogs/useFieldDraft";
import { type Inspection, Section, SmallButton } from "./Section";

export function GroupsSection(props: Inspection) {
  const { frame, node, document, actions, testId, send } = props;
  const { id, parentId } = node;
  // Start and end are the same node, so a new group covers this one alone; its range can be
  // changed later from the card.
  const range = { startNodeId: id, endNodeId: id };

  // Refuses a second group of the same kind on exactly this node. A wider group that merely covers
  // the node does not count, so with a boundary from A to C, one on B alone can still be added.
  function create(kind: GroupKind) {
    const exists = groupsOfKind(document, kind).some(
      (group) => group.startNodeId === id && group.endNodeId === id,
    );
    if (exists) return props.showError(kind === "boundary" ? "该范围已有外框" : "该范围已有概要");
    // A summary needs a parent, and its chip is drawn only when there is one; the check here also
    // narrows the type of parentId. A boundary may go without and then stores null.
    void send(
      kind === "summary" && parentId
        ? actions.createSummary({ ...range, parentId, title: "概要" })
        : actions.createBoundary({ ...range, parentId: parentId ?? null, shape: "rounded" }),
    );
  }

  return (
    <Section frame={frame} title="外框与概要" testID={testId("jor-groups-section")}>
      <ChipRow>
        <Chip
          frame={frame}
          label="+ 添加外框"
          testID={testId("jor-create-boundary-btn")}
          onPress={() => create("boundary")}
        />
        {parentId && (
          <Chip
            frame={frame}
            label="+ 添加概要"
            testID={testId("jor-create-summary-btn")}
            onPress={() => create("summary")}
          />
        )}
      </ChipRow>
      <CoveringGroups {...props} kind="boundary" />
      <CoveringGroups {...props} kind="summary" />
    </Section>
  );
}

interface GroupsProps extends Inspection {
  kind: GroupKind;
}

function CoveringGroups(props: GroupsProps) {
  const { document, node, kind } = props;
  const groups = groupsOfKind(document, kind);
  // The search through the nodes is repeated only when the nodes, the groups or the inspected node
  // change.
  const covering = useMemo(
    () => groupsCoveringNode(document.nodes, groups, node.id),
    [document.nodes, groups, node.id],
  );
  return covering.map((group) => <GroupCard key={group.id} {...props} group={group} />);
}

function GroupCard({
  frame,
  actions,
  kind,
  group,
  send,
  ...props
}: GroupsProps & { group: DocumentGroup }) {
  // Kind and id together name the group, for the edit helpers as well as for the draft of its
  // title.
  const ref = { kind, id: group.id };
  // A group without a title is compared and edited as empty text.
  const stored = group.title ?? "";
  // The draft calls saveTitle with the typed text; the function is hoisted, so it can be passed
  // before its declaration.
  const title = useFieldDraft(props.fieldDrafts, ref, stored, saveTitle);

  async function saveTitle(typed: string) {
    // When groupTitleOf gives nothing for the typed text, the stored title stands in, and the next
    // line then finds nothing to save.
    const text = groupTitleOf(kind, typed) ?? stored;
    // An unchanged title counts as saved without sending anything; otherwise the result of the
    // write is the answer.
    return text === stored || send(updateGroup(actions, ref, { title: text }));
  }

  function remove() {
    // The draft goes first, so that no typed title is left waiting to be saved to a group that is
    // being deleted.
    title.discard();
    void send(deleteGroup(actions, ref));
  }

  return (
    <Card frame={frame} style={dialogStyles.inspectorCard}>
      <Text numberOfLines={1} style={[sheetStyles.label, { color: frame.colors.textSecondary }]}>
        {`${GROUP_NAMES[kind]} · ${formatGroupRangeLabel(props.document.nodes, group, stripInlineMarkdownText)}`}
      </Text>
      <TextField
        {...title.input}
        frame={frame}
        placeholder={kind === "boundary" ? "外框标题（选填）" : "概要文字"}
        selectTextOnFocus={hasGivenTitle(kind, group.title)}
        returnKeyType="done"
      />
      {kind === "boundary" && (
        <BoundaryShapeChips
          frame={frame}
          group={group}
          onChange={(shape) => send(actions.updateBoundary(group.id, { shape }))}
        />
      )}
      <GroupColorSwatches
        frame={frame}
        kind={kind}
        group={group}
        onChange={(color) => send(updateGroup(actions, ref, { color }))}
      />
      <View style={styles.buttons}>
        <SmallButton
          frame={frame}
          label="调整范围"
          testID={props.testId(`jor-inspector-group-detail-${group.id}`)}
          onPress={() => props.onOpenGroupDetail(ref)}
        />
        <SmallButton
          frame={frame}
          variant="danger"
          label={`移除${GROUP_NAMES[kind]}`}
          onPress={remove}
        />
      </View>
    </Card>
  );
}

const styles = StyleSheet.create({
  buttons: { flexDirection: "row", justifyContent: "space-between", marginTop: 2 },
});
