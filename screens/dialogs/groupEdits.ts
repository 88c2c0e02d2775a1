import type { DocumentGroup, EngineDocument, GroupRef, SummaryPatch } from "@velmora/format";
import type { AppActions } from "@velmora/model";

export type GroupKind = GroupRef["kind"];

export const GROUP_NAMES: Record<GroupKind, string> = { boundary: "外框", summary: "概要" };

const NONE: readonly DocumentGroup[] = [];

export function groupsOfKind({ groups }: EngineDocument, kind: GroupKind) {
  return (kind === "boundary" ? groups?.boundaries : groups?.summaries) ?? NONE;
}

export function updateGroup(actions: AppActions, { kind, id }: GroupRef, patch: SummaryPatch) {
  return kind === "boundary" ? actions.updateBoundary(id, patch) : actions.updateSummary(id, patch);
}

export function deleteGroup(actions: AppActions, { kind, id }: GroupRef) {
  return kind === "boundary" ? actions.deleteBoundary(id) : actions.deleteSummary(id);
}

/** A boundary's title is kept as typed. A summary needs a text: a blank one gives undefined. */
export function groupTitleOf(kind: GroupKind, typed: string): string | undefined {
  return kind === "boundary" ? typed : typed.trim() || undefined;
}

/** A new summary bears its kind's name until it is given a text, which then replaces it. */
export const hasGivenTitle = (kind: GroupKind, title: string | undefined) =>
  kind === "summary" && title === GROUP_NAMES.summary;

/** Positions among the siblings, both ends included. */
export interface Run {
  start: number;
  end: number;
}

/** An end moved past the other takes that one along. */
export function moveRunEnd({ start, end }: Run, moved: keyof Run, position: number): Run {
  return moved === "start"
    ? { start: position, end: Math.max(end, position) }
    : { start: Math.min(start, position), end: position };
}
