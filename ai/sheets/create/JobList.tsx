/*
 * Lists recent AI tasks and lets the user reopen a draft, compare it with its photos or cancel a
 * task. What a card offers follows from the job's status and draft id, and its operations go
 * through `request.run`, which handles their outcome. While the sheet is visible and some job is
 * active, the list refreshes itself on a timer. Job data comes from `model.aiState`; the cards
 * keep only the progress flags of their own buttons.
 */
import type { AiJobSummary } from "@velmora/model";
import { ButtonRow, Card, Description, EmptyBox, SheetButton, Tag } from "@velmora/ui";
import { useEffect, useState } from "react";
import { dotted } from "@/stage/scene/labels";
import type { AiRequest, AiSheetProps } from "../useAiRequest";
import { canReopenDraft, formatAiJobStatus } from "./jobStatus";

const KIND_LABELS = { mindmap: "整图起草", branch: "分支扩展", presentation: "演示草稿" };
/**
 * Also the wait before the first refresh, as `setInterval` does not fire at once.
 */
const REFRESH_MS = 5000;

interface JobListProps {
  sheet: AiSheetProps;
  request: AiRequest;
  onReopened: () => void;
}

function JobCard({ sheet, request, job, onReopened }: JobListProps & { job: AiJobSummary }) {
  const { frame, actions } = sheet;
  const { id, taskType } = job;
  // Local to the card, so cancelling one job leaves the cancel buttons of the others usable.
  const [cancelling, setCancelling] = useState(false);
  const [loadingPhotos, setLoadingPhotos] = useState(false);
  const { label, tone, active } = formatAiJobStatus(job.status);
  // Independent of `active`: a failed job that has a draft id can still be reopened, and a job may
  // offer both reopening and cancelling.
  const reopens = canReopenDraft(job);
  const button = { frame, small: true };

  // Shared by both ways of opening a draft. `onReopened` is called only when `run` resolves to
  // true, so a failed attempt leaves the user on the list.
  async function open(operation: typeof actions.openAiJobDraft) {
    if (await request.run(() => operation(id))) onReopened();
  }

  // The flag gives this button its own loading label, and spans the whole attempt, including the
  // `onReopened` call on success.
  async function openPhotos() {
    setLoadingPhotos(true);
    await open(actions.openPhotoDraftReview);
    setLoadingPhotos(false);
  }

  // Its button checks `cancelling` but not `request.busy`, unlike the other two, because a job
  // must stay cancellable while a request is running.
  async function cancel() {
    setCancelling(true);
    await request.run(() => actions.cancelAiJob(id));
    setCancelling(false);
  }

  return (
    <Card
      frame={frame}
      title={job.title || "AI 起草任务"}
      testID={`jor-ai-job-${id}`}
      accessory={
        <Tag frame={frame} tone={tone}>
          {label}
        </Tag>
      }
    >
      <Description frame={frame}>
        {dotted(KIND_LABELS[taskType], `${job.pricePoints} 点`, job.stage)}
      </Description>
      {job.errorMessage ? (
        <Description frame={frame} tone="danger">
          {job.errorMessage}
        </Description>
      ) : null}
      {(reopens || active) && (
        <ButtonRow>
          {reopens && (
            <SheetButton
              {...button}
              label="恢复草稿预览"
              testID={`jor-ai-job-open-${id}`}
              disabled={request.busy}
              onPress={() => open(actions.openAiJobDraft)}
            />
          )}
          {reopens && taskType === "mindmap" && (
            <SheetButton
              {...button}
              icon="image"
              label={loadingPhotos ? "正在加载原图…" : "原图对照"}
              testID={`jor-ai-job-photo-review-${id}`}
              disabled={request.busy || loadingPhotos}
              onPress={openPhotos}
            />
          )}
          {active && (
            <SheetButton
              {...button}
              variant="danger"
              label={cancelling ? "取消中…" : "取消任务"}
              testID={`jor-ai-job-cancel-${id}`}
              disabled={cancelling}
              onPress={cancel}
            />
          )}
        </ButtonRow>
      )}
    </Card>
  );
}

/** After a restart nobody waits for a task any more, so the list itself asks how it goes on. */
function useRunningJobs({ visible, model, actions }: AiSheetProps): void {
  // Reduced to a boolean so that a refresh delivering a new job array does not restart the timer.
  // The effect runs again when the answer changes, for example when the last active job ends, and
  // its cleanup then stops the polling.
  const areRunning = model.aiState.recentJobs.some(
    ({ status }) => formatAiJobStatus(status).active,
  );
  useEffect(() => {
    if (!visible || !areRunning) return;
    const timer = setInterval(() => void actions.refreshAiOverview(), REFRESH_MS);
    return () => clearInterval(timer);
  }, [visible, areRunning, actions]);
}

export function JobList(props: JobListProps) {
  const { frame, model } = props.sheet;
  useRunningJobs(props.sheet);
  const { recentJobs, jobsKnown } = model.aiState;
  // Jobs already held are shown even if `jobsKnown` is false; that flag only chooses between the
  // two empty messages.
  if (recentJobs.length > 0) {
    return recentJobs.map((job) => <JobCard key={job.id} {...props} job={job} />);
  }
  // An empty list proves nothing until the jobs have been read, so the user is not told that there
  // are none.
  if (!jobsKnown) {
    return (
      <EmptyBox
        frame={frame}
        icon="clock"
        title="尚未读取到近期任务"
        message="连上云端服务后，任务与草稿会显示在这里，已生成的草稿不会丢失。"
      />
    );
  }
  return (
    <EmptyBox
      frame={frame}
      icon="clock"
      title="暂无近期 AI 起草任务"
      message="发起的整图起草或分支扩展任务会记录在此，中途关闭面板也可随时回来恢复草稿或取消排队。"
    />
  );
}
