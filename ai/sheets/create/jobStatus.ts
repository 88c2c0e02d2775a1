/**
 * Translates a job's status text into a label, a colour tone and whether the job can be cancelled,
 * and decides whether its draft can be reopened. Both answers compare names through the same
 * helper, so spelling differences are treated alike.
 */
interface JobStatus {
  label: string;
  /** It can still be cancelled. */
  active: boolean;
  tone: "accent" | "muted" | "danger";
}

/**
 * Kept apart from the table because `canReopenDraft` needs both spellings too.
 */
const CANCELED = ["canceled", "cancelled"];

// biome-ignore format: one line for each status
const STATUSES: readonly (readonly [names: string[], JobStatus])[] = [
  [["queued", "pending"], { label: "排队中", active: true, tone: "accent" }],
  [["running", "validating", "finalizing", "processing"], { label: "生成中", active: true, tone: "accent" }],
  [["delivered", "succeeded", "completed", "ready"], { label: "草稿已生成", active: false, tone: "accent" }],
  [["applied"], { label: "已采纳", active: false, tone: "muted" }],
  [CANCELED, { label: "已取消", active: false, tone: "muted" }],
  [["failed", "error"], { label: "失败", active: false, tone: "danger" }],
];

/**
 * Ignores case and outer spaces in `status` only, so the listed names must be lower case.
 */
const isAmong = (names: string[], status: string) => names.includes(status.trim().toLowerCase());

export function formatAiJobStatus(status: string): JobStatus {
  const known = STATUSES.find(([names]) => isAmong(names, status));
  // An unknown status is shown as received and counts as inactive, so it offers no cancelling and
  // causes no polling.
  return known?.[1] ?? { label: status, active: false, tone: "muted" };
}

/**
 * Needs a draft id and a status that is neither cancelled nor applied. A failed or unknown status
 * does not rule it out.
 */
export function canReopenDraft(job: { status: string; draftId: string | null }): boolean {
  return Boolean(job.draftId) && !isAmong([...CANCELED, "applied"], job.status);
}
