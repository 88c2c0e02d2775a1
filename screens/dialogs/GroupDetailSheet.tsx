/*
 * Shows the settings of one boundary or summary and sends each edit back to the document. The
 * outer component finds the group's record at every render, and the inner one builds the controls
 * around it. Shape, colour, range and removal go through the operation runner, whose busy flag
 * makes those controls wait. The title lives in a draft and has its own commit function, which
 * does not go through runOp. In a readonly document only the title field remains, and it cannot be
 * edited.
 */
import type { DocumentGroup, EngineDocument, GroupRef, SummaryPatch } from "@velmora/format";
import { formatGroupRangeLabel } from "@velmora/geometry";
import { stripInlineMarkdownText } from "@velmora/markdown";
import { Card, SectionLabel, SheetButton, SheetShell, useOperationRunner } from "@velmora/ui";
import type { DialogProps } from "./dialogProps";
import { FieldWithButton } from "./FieldWithButton";
import type { FieldDrafts } from "./fieldDrafts";
import { GroupRangeCard } from "./GroupRangeCard";
import { BoundaryShapeChips, GroupColorSwatches } from "./groupControls";
import {
  deleteGroup,
  GROUP_NAMES,
  groupsOfKind,
  groupTitleOf,
  hasGivenTitle,
  updateGroup,
} from "./groupEdits";
import { useFieldDraft } from "./useFieldDraft";

interface GroupDetailSheetProps extends DialogProps {
  group: GroupRef;
  document: EngineDocument;
  readonly: boolean;
  fieldDrafts: FieldDrafts;
}

const TITLE_FIELD = {
  boundary: { label: "外框标题（选填）", placeholder: "外框标签或分类说明" },
  summary: { label: "概要说明文字", placeholder: "输入概要文字" },
};

export function GroupDetailSheet(props: GroupDetailSheetProps) {
  const { document, group } = props;
  // The reference carries a kind and an id, and the id is looked up among groups of that kind
  // only.
  const record = groupsOfKind(document, group.kind).find(({ id }) => id === group.id);
  // A group that is no longer in the document draws nothing. The key remounts the inner sheet for
  // another id, so busy state and error text do not pass from one group to the next.
  return record ? <GroupSheet key={record.id} {...props} record={record} /> : null;
}

function GroupSheet({
  group,
  record,
  document,
  actions,
  readonly,
  fieldDrafts,
  ...shell
}: GroupDetailSheetProps & { record: DocumentGroup }) {
  const { frame } = shell;
  const { kind } = group;
  const { busy, error, setError, report, runOp } = useOperationRunner();
  // An absent title counts as empty text, here and in the comparison inside commitTitle.
  const title = useFieldDraft(fieldDrafts, group, record.title ?? "", commitTitle);
  const update = (patch: SummaryPatch) => runOp(() => updateGroup(actions, group, patch));
  const control = { frame, group: record, waiting: busy };

  // Not held back by a running operation: the field may be on its way out.
  async function commitTitle(typed: string) {
    // False means that nothing was sent: the document is readonly, or the text was refused.
    if (readonly) return false;
    const text = groupTitleOf(kind, typed);
    // An accepted text also clears the message that an earlier refusal left behind.
    setError(text === undefined ? "概要文字不能为空。" : "");
    if (text === undefined) return false;
    // A text that comes out equal to the stored title counts as done without an update.
    return text === (record.title ?? "") || report(updateGroup(actions, group, { title: text }));
  }

  async function remove() {
    // The draft is dropped first, while the group it belongs to still exists.
    title.discard();
    // The sheet closes only if the removal succeeded.
    if (await runOp(() => deleteGroup(actions, group))) shell.onClose();
  }

  const saveButton = {
    label: "保存",
    variant: "primary" as const,
    testID: "jor-group-detail-save-title",
    waiting: busy,
    onPress: title.send,
  };
  // The explicit undefined for onSubmitEditing overrides FieldWithButton's default, so that
  // default does not press the save button on return.
  return (
    <SheetShell
      {...shell}
      title={kind === "boundary" ? "外框设置" : "概要设置"}
      subtitle={`覆盖范围：${formatGroupRangeLabel(document.nodes, record, stripInlineMarkdownText)}`}
      widePresentation="popover"
      wideMaxWidth={440}
      testID="jor-group-detail-modal"
      messages={{ error }}
    >
      <Card frame={frame}>
        <SectionLabel frame={frame}>{TITLE_FIELD[kind].label}</SectionLabel>
        <FieldWithButton
          {...title.input}
          frame={frame}
          testID="jor-group-detail-title"
          placeholder={TITLE_FIELD[kind].placeholder}
          editable={!readonly}
          selectTextOnFocus={hasGivenTitle(kind, record.title)}
          onSubmitEditing={undefined}
          button={readonly ? undefined : saveButton}
        />
      </Card>
      {!readonly && (
        <>
          {kind === "boundary" && (
            <Card frame={frame}>
              <SectionLabel frame={frame}>外框形态</SectionLabel>
              <BoundaryShapeChips
                {...control}
                testIDPrefix="jor-group-shape-"
                onChange={(shape) => runOp(() => actions.updateBoundary(group.id, { shape }))}
              />
            </Card>
          )}
          <Card frame={frame}>
            <SectionLabel frame={frame}>颜色标记</SectionLabel>
            <GroupColorSwatches
              {...control}
              kind={kind}
              testIDPrefix="jor-group-color-"
              onChange={(color) => update({ color })}
            />
          </Card>
          <GroupRangeCard {...control} nodes={document.nodes} onChange={update} />
          <SheetButton
            frame={frame}
            variant="danger"
            label={`移除此${GROUP_NAMES[kind]}`}
            testID="jor-group-detail-delete"
            waiting={busy}
            onPress={remove}
          />
        </>
      )}
    </SheetShell>
  );
}
