/*
 * Runs a branch task in one dialog: the user fills in a form, gets a price, and later reviews the
 * draft that came of it. Inputs start from a resumed request if there is one, and go to the action
 * together with the reference sources. Which view shows depends on the model: a branch draft
 * replaces the form with the review. Applying a draft or reverting the last one closes the dialog
 * only on success.
 */
import type { DocumentNode } from "@velmora/format";
import { stripInlineMarkdownText } from "@velmora/markdown";
import type { AiBranchAction, AiDetail } from "@velmora/model";
import {
  Chip,
  ChipRow,
  type PresentationFrame,
  SectionLabel,
  SegmentedControl,
  SheetButton,
  TextField,
  useOwnForm,
} from "@velmora/ui";
import { AiSheet } from "../AiSheet";
import { ReferenceSection } from "../ReferenceSection";
import { QuoteCard, RunningRow } from "../taskParts";
import { type AiSheetProps, draftShownIn, useAiRequest, useResumedRequest } from "../useAiRequest";
import { useReferenceSource } from "../useReferenceSource";
import { BRANCH_WORDING, DETAIL_CHOICES } from "../wording";
import { BranchReview } from "./BranchReview";

/**
 * These names are also those that the action takes, as the inputs are spread into its argument.
 */
interface BranchInputs {
  branchAction: AiBranchAction;
  detail: AiDetail;
  instruction: string;
}

const INITIAL: BranchInputs = { branchAction: "expand", detail: "standard", instruction: "" };

const BRANCH_ACTIONS: readonly { id: AiBranchAction; label: string }[] = [
  { id: "expand", label: "扩展子节点" },
  { id: "compress", label: "提炼压缩" },
  { id: "split", label: "拆分长节点" },
  { id: "reorganize", label: "重新归类" },
  { id: "custom", label: "自定义要求" },
];

/**
 * `onChange` gets only the field that was touched, so the receiver has to merge it into the rest.
 */
interface FieldsProps {
  frame: PresentationFrame;
  inputs: BranchInputs;
  onChange: (patch: Partial<BranchInputs>) => void;
}

function BranchFields({ frame, inputs, onChange }: FieldsProps) {
  return (
    <>
      <SectionLabel frame={frame}>操作方式</SectionLabel>
      <ChipRow>
        {BRANCH_ACTIONS.map(({ id, label }) => (
          <Chip
            key={id}
            frame={frame}
            label={label}
            selected={id === inputs.branchAction}
            onPress={() => onChange({ branchAction: id })}
          />
        ))}
      </ChipRow>
      <SectionLabel frame={frame}>展开粒度</SectionLabel>
      <SegmentedControl
        frame={frame}
        options={DETAIL_CHOICES}
        value={inputs.detail}
        onChange={(detail) => onChange({ detail })}
      />
      <TextField
        multiline
        frame={frame}
        placeholder="补充具体方向或约束（自定义模式必填）"
        value={inputs.instruction}
        onChangeText={(instruction) => onChange({ instruction })}
      />
    </>
  );
}

/** Has one branch reworked, and lets the user choose among the proposed changes. */
export function AiBranchModal(sheet: AiSheetProps & { targetNode: DocumentNode }) {
  const { model, actions, frame, targetNode } = sheet;
  const nodeId = targetNode.id;
  const resumed = useResumedRequest(model, "branch", nodeId);
  // Only these three are picked, so nothing else in the resumed parameters gets into the form and,
  // through the spread, into the next request.
  const { branchAction, detail, instruction } = resumed?.parameters ?? INITIAL;
  const { values: inputs, set } = useOwnForm<BranchInputs>({ branchAction, detail, instruction });
  const request = useAiRequest(sheet, resumed);
  const reference = useReferenceSource(request, resumed?.attachment);
  const task = { request, wording: BRANCH_WORDING };

  const activeDraft = draftShownIn(model);
  // A draft of another task type is left alone here, and the form stays in view.
  const draft = activeDraft?.taskType === "branch" ? activeDraft : null;
  // The draft may be for another branch than the one that the dialog was opened on.
  const drafted = model.document?.nodes.find(({ id }) => id === draft?.targetRootNodeId);
  // The pending quote may belong to another branch. It is then hidden, and the button offers a
  // first quote instead of a new one.
  const quote = request.quote?.nodeId === nodeId ? request.quote : null;
  const idleLabel = quote ? "重新获取点数报价" : "查看点数报价";

  // On `false` the dialog stays open, with the form or the review still in place.
  async function closeAfter(succeeded: Promise<boolean>) {
    if (await succeeded) sheet.onClose();
  }

  // The action is passed as a callback because its sources come from `quoteWith`, not from this
  // component.
  function startBranchQuote() {
    return reference.quoteWith((sources) =>
      actions.runAiBranchAction({ ...inputs, nodeId, sources }),
    );
  }

  const form = (
    <>
      <BranchFields
        frame={frame}
        inputs={inputs}
        onChange={(patch) => {
          // A price holds for the inputs that it was given for, so each edit also drops the
          // pending quote.
          set(patch);
          request.invalidatePendingQuote();
        }}
      />
      <RunningRow {...task} />
      <ReferenceSection {...task} reference={reference} />
      {quote && <QuoteCard {...task} pending={quote} />}
      {model.canRevertLastAi && (
        <SheetButton
          frame={frame}
          icon="reset"
          label="撤回本次 AI 采纳"
          testID="jor-ai-revert-last"
          disabled={request.busy}
          onPress={() => closeAfter(request.runOnce(actions.revertLastAiApply))}
        />
      )}
      <SheetButton
        frame={frame}
        variant={quote ? "secondary" : "primary"}
        icon="ai"
        label={request.busy ? "正在生成…" : idleLabel}
        testID="jor-ai-start-branch"
        disabled={request.occupied}
        onPress={startBranchQuote}
      />
    </>
  );

  // Without a draft `drafted` is undefined, and the subtitle names the branch that the dialog was
  // opened on. A title that is empty once its markdown is stripped falls back to "当前分支". The key
  // on the review gives each draft a new mount, without which the choices made for one draft would
  // carry over to the next.
  return (
    <AiSheet
      {...task}
      sheet={sheet}
      title="AI 分支扩展与整理"
      subtitle={stripInlineMarkdownText((drafted ?? targetNode).title) || "当前分支"}
      wideMaxWidth={560}
      testID="jor-ai-branch-modal"
    >
      {draft ? (
        <BranchReview
          key={draft.draftId}
          request={request}
          draft={draft}
          onDismiss={actions.dismissActiveAiDraft}
          onApply={(...choice) =>
            closeAfter(request.runOnce(() => actions.applyActiveAiDraft(...choice)))
          }
        />
      ) : (
        form
      )}
    </AiSheet>
  );
}
