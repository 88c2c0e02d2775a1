/*
 * Shows one relation between two topics, with jumps to both ends and, unless readonly, controls
 * for its label, direction, curve and deletion. The label is edited as a draft kept in
 * fieldDrafts, which gets two ways to save: commitLabel, given to the draft itself, and
 * saveAndClose, used by the save button. The other editing buttons share closingButton, so each
 * closes the sheet only after its operation succeeded.
 */
import type { DocumentRelation, EngineDocument } from "@velmora/format";
import { stripInlineMarkdownText } from "@velmora/markdown";
import type { Outcome } from "@velmora/model";
import {
  ButtonRow,
  Card,
  Chip,
  SectionLabel,
  SheetButton,
  SheetShell,
  useOperationRunner,
} from "@velmora/ui";
import { View } from "react-native";
import type { DialogProps } from "./dialogProps";
import { dialogStyles } from "./dialogStyles";
import { FieldWithButton } from "./FieldWithButton";
import type { FieldDrafts } from "./fieldDrafts";
import { useFieldDraft } from "./useFieldDraft";

interface RelationDetailSheetProps extends DialogProps {
  relation: DocumentRelation;
  document: EngineDocument;
  readonly: boolean;
  fieldDrafts: FieldDrafts;
  onJumpToNode: (nodeId: string) => void;
}

export function RelationDetailSheet({
  relation,
  document,
  actions,
  readonly,
  fieldDrafts,
  onJumpToNode,
  ...shell
}: RelationDetailSheetProps) {
  const { frame, onClose } = shell;
  // A relation without a label counts as "", so an empty field equals what is stored and
  // commitLabel has nothing to send.
  const { id, from, to, label: stored = "" } = relation;
  const { busy, error, report, runOp } = useOperationRunner();
  const label = useFieldDraft(fieldDrafts, { kind: "relation", id }, stored, commitLabel);

  // Not held back by a running operation: the field may be on its way out.
  async function commitLabel(typed: string) {
    const text = typed.trim();
    // Nothing is sent when readonly, which answers false, or when the trimmed text is already
    // stored, which answers true: with "依赖" stored, " 依赖 " makes no call. Otherwise the answer
    // comes from report.
    return !readonly && (text === stored || report(actions.setRelationLabel(id, text)));
  }

  // Unlike commitLabel, this goes through runOp and so takes part in the busy state. It also sends
  // an unchanged label, so that pressing save closes the sheet in that case too. The result is
  // returned to the draft that called it.
  async function saveAndClose(typed: string) {
    const saved = await runOp(() => actions.setRelationLabel(id, typed.trim()));
    if (saved) onClose();
    return saved;
  }

  // A node that is not found, or a title with nothing left after stripping, gives "". Each caller
  // then puts in its own fallback, such as 起点 in the subtitle or 节点 on a chip.
  const titleOf = (nodeId: string) =>
    stripInlineMarkdownText(document.nodes.find((node) => node.id === nodeId)?.title ?? "");
  // Jumping is no operation on the document: the chip does not wait for a running one, is offered
  // in readonly too, and closes the sheet without awaiting anything.
  const jump = (nodeId: string, prefix: string, testID: string) => (
    <Chip
      frame={frame}
      icon="locate"
      label={prefix + (titleOf(nodeId) || "节点")}
      testID={testID}
      style={dialogStyles.fill}
      onPress={() => {
        onJumpToNode(nodeId);
        onClose();
      }}
    />
  );
  // The props that a button needs to run one operation and then close. After a failure the sheet
  // stays open, where the shell can show the error.
  const closingButton = (operation: () => Outcome) => ({
    waiting: busy,
    onPress: async () => {
      if (await runOp(operation)) onClose();
    },
  });
  const rowButton = { frame, small: true, grow: true };

  return (
    <SheetShell
      {...shell}
      title="跨分支关系线"
      subtitle={`${titleOf(from) || "起点"} → ${titleOf(to) || "终点"}`}
      widePresentation="popover"
      wideMaxWidth={420}
      testID="jor-relation-detail-modal"
      messages={{ error }}
    >
      <Card frame={frame}>
        <SectionLabel frame={frame}>快速定位关联节点</SectionLabel>
        <View style={dialogStyles.row}>
          {jump(from, "起点：", "jor-rel-jump-from")}
          {jump(to, "终点：", "jor-rel-jump-to")}
        </View>
      </Card>
      {!readonly && (
        <Card frame={frame}>
          <SectionLabel frame={frame}>关系说明文字</SectionLabel>
          <FieldWithButton
            frame={frame}
            testID="jor-rel-detail-label-input"
            placeholder="留空则显示无标签连接"
            value={label.input.value}
            onChangeText={label.input.onChangeText}
            button={{
              label: "保存",
              variant: "primary",
              testID: "jor-rel-detail-save-label",
              waiting: busy,
              onPress: () => label.send(saveAndClose),
            }}
          />
          <ButtonRow>
            <SheetButton
              {...rowButton}
              {...closingButton(() => actions.reverseRelation(id))}
              label="反转方向 (↔)"
              testID="jor-rel-detail-reverse"
            />
            {relation.curve && (
              <SheetButton
                {...rowButton}
                {...closingButton(() => actions.setRelationCurve(id, null))}
                label="重置曲线"
                testID="jor-rel-reset-curve"
              />
            )}
            <SheetButton
              {...rowButton}
              {...closingButton(() => {
                // The draft goes first, so that no typed label is left to be saved for a relation
                // that is being deleted.
                label.discard();
                return actions.deleteRelation(id);
              })}
              variant="danger"
              label="删除关系线"
              testID="jor-rel-detail-delete"
            />
          </ButtonRow>
        </Card>
      )}
    </SheetShell>
  );
}
