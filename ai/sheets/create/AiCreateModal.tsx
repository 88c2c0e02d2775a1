/*
 * Takes the user from inputs to a quote for a new map or a talk, and shows the finished draft in
 * place of the tabs. The form starts from a resumed request or from defaults, and a second tab
 * lists recent tasks, from which a draft can be reopened. The credits are refreshed through the
 * model while the sheet is visible and the user is signed in. Adopting a draft clears the form and
 * closes the sheet.
 */
import { type AppModel, needsSignIn } from "@velmora/model";
import { SegmentedControl, useOwnForm } from "@velmora/ui";
import { useEffect, useState } from "react";
import { Keyboard } from "react-native";
import { AiSheet } from "../AiSheet";
import { type AiSheetProps, draftShownIn, useAiRequest, useResumedRequest } from "../useAiRequest";
import { useReferenceSource } from "../useReferenceSource";
import { CREATE_WORDING } from "../wording";
import { CreateForm } from "./CreateForm";
import { DraftCard } from "./DraftCard";
import { BLANK_TEXTS, type CreateInputs, type CreateMode, requestQuote } from "./inputs";
import { JobList } from "./JobList";

interface AiCreateModalProps extends AiSheetProps {
  initialTaskKind?: CreateMode;
  /** Offers no other kind of task. */
  lockTaskKind?: boolean;
  /**
   * Runs after a talk draft is applied. Without it, talk drafts are not shown in this sheet at
   * all.
   */
  onAppliedStage?: () => void;
  /** A draft for an existing map is reviewed in the editor, so this sheet has to go. By default it closes. */
  onReopenedInMap?: () => void;
}

/**
 * The credits go before the hint. A balance of 0 is still shown, as only null means unknown, but
 * held credits of 0 are left out: 120 and 0 give "可用点数：120 点".
 */
function subtitleOf({ cloudAccount, aiState }: AppModel, mode: CreateMode): string {
  const { availableCredits, heldCredits } = aiState;
  if (cloudAccount && availableCredits !== null) {
    return `可用点数：${availableCredits} 点${heldCredits ? ` · 预留中：${heldCredits} 点` : ""}`;
  }
  return mode === "presentation"
    ? "基于当前脑图生成新演说路线，不会直接覆盖已有演说稿"
    : "先查看点数报价并确认，生成后仍可预览再决定是否采纳";
}

function useInputs({ visible, model, initialTaskKind }: AiCreateModalProps) {
  // A presentation is made from the open map.
  const modeAtOpening = model.document ? initialTaskKind : "mindmap";
  const mode = modeAtOpening ?? "mindmap";
  const resumed = useResumedRequest(model, mode);
  // `mode` and `topic` come after the spread so that they win over the resumed parameters.
  const form = useOwnForm<CreateInputs>(
    resumed
      ? { ...resumed.parameters, mode, topic: resumed.topicSummary }
      : { ...BLANK_TEXTS, mode, targetMinutes: 8, purpose: "understand", detail: "standard" },
  );
  const { set } = form;
  // Sets the mode again each time the sheet becomes visible. If the caller named no kind while a
  // map is open, the mode last chosen stays.
  useEffect(() => {
    if (visible && modeAtOpening) set({ mode: modeAtOpening });
  }, [visible, modeAtOpening, set]);
  return { ...form, resumed };
}

function useFreshOverview({ visible, model, actions }: AiSheetProps): void {
  // Undefined while the sign-in has lapsed, so signing in again to the same account changes the
  // value and fetches the overview anew.
  const accountId = needsSignIn(model) ? undefined : model.cloudAccount?.accountId;
  useEffect(() => {
    if (visible && accountId) void actions.refreshAiOverview();
  }, [visible, accountId, actions]);
}

/** Closes the sheet when the user reopens a draft that is shown elsewhere. */
function useReopening({ model, onClose, onReopenedInMap = onClose }: AiCreateModalProps) {
  const { photoSession, activeDraft } = model.aiState;
  const [reopened, setReopened] = useState(false);
  // The returned callback only raises a flag, and this effect acts on the model of the render that
  // follows. The flag is lowered first, so one reopening closes the sheet at most once. A photo
  // session goes before a draft, and a mindmap draft closes nothing, as it is shown here.
  useEffect(() => {
    if (!reopened) return;
    setReopened(false);
    if (photoSession) onClose();
    else if (activeDraft && activeDraft.taskType !== "mindmap") onReopenedInMap();
  }, [reopened, photoSession, activeDraft, onClose, onReopenedInMap]);
  return () => setReopened(true);
}

/** Drafts a new map from a topic, or a presentation of the open map, and lists the recent tasks. */
export function AiCreateModal(sheet: AiCreateModalProps) {
  const { model, actions, frame, lockTaskKind } = sheet;
  const [tab, setTab] = useState<"create" | "jobs">("create");
  const { values: inputs, set, resumed } = useInputs(sheet);
  const request = useAiRequest(sheet, resumed);
  const reference = useReferenceSource(request, resumed?.attachment);
  const onReopened = useReopening(sheet);
  useFreshOverview(sheet);

  const { recentJobs, jobsKnown } = model.aiState;
  // An empty list counts only once the jobs are known: " (0)" then, and no number before.
  const jobCount = jobsKnown || recentJobs.length > 0 ? ` (${recentJobs.length})` : "";
  const activeDraft = draftShownIn(model);
  // A talk is adopted where its stage can open, which is not in the library.
  const isShownHere = { mindmap: true, presentation: Boolean(sheet.onAppliedStage), branch: false };
  const draft = activeDraft && isShownHere[activeDraft.taskType] ? activeDraft : null;
  const tabTitle = tab === "jobs" ? "AI 任务与草稿" : "AI 新建脑图";
  // A draft on show decides the title before the form's mode does.
  const isForTalk = lockTaskKind && (draft?.taskType ?? inputs.mode) === "presentation";

  // A failed run returns early, so the draft, the texts and the reference all stay. The sheet
  // closes before the stage callback runs. `draft` is the one from the render in which the button
  // was pressed, so its type can still be read after the model has moved on.
  async function applyDraft() {
    if (!(await request.run(() => actions.applyActiveAiDraft()))) return;
    set(BLANK_TEXTS);
    reference.forget();
    Keyboard.dismiss();
    sheet.onClose();
    if (draft?.taskType === "presentation") sheet.onAppliedStage?.();
  }

  const tabs = (
    <>
      <SegmentedControl
        frame={frame}
        testIDPrefix="jor-ai-tab-"
        options={[
          { id: "create", label: "新建起草" },
          { id: "jobs", label: `任务与草稿${jobCount}` },
        ]}
        value={tab}
        onChange={(chosen) => {
          // An alert raised under one tab would otherwise stay in view under the other.
          setTab(chosen);
          request.setAlert("");
        }}
      />
      {tab === "jobs" ? (
        <JobList sheet={sheet} request={request} onReopened={onReopened} />
      ) : (
        <CreateForm
          request={request}
          reference={reference}
          inputs={inputs}
          offersModes={model.document !== null && !lockTaskKind}
          onChange={(patch) => {
            // As the quote was priced for the old inputs, an edit drops it.
            set(patch);
            request.invalidatePendingQuote();
          }}
          onStart={() => reference.quoteWith((sources) => requestQuote(actions, inputs, sources))}
        />
      )}
    </>
  );

  // The chosen tab is held in this component, so it is still selected when a dismissed draft gives
  // way to the tabs.
  return (
    <AiSheet
      sheet={sheet}
      request={request}
      wording={CREATE_WORDING}
      title={isForTalk ? "AI 生成演说路线" : tabTitle}
      subtitle={subtitleOf(model, inputs.mode)}
      testID="jor-ai-create-modal"
    >
      {draft ? (
        <DraftCard
          request={request}
          draft={draft}
          topic={inputs.topic}
          onDismiss={actions.dismissActiveAiDraft}
          onApply={applyDraft}
        />
      ) : (
        tabs
      )}
    </AiSheet>
  );
}
