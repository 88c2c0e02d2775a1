import {
  AI_EXTENSION,
  type AiPlanRequest,
  type AiPreview,
  type StagePayload,
  sha256Hex,
  utf8Bytes,
} from "@velmora/format";
import { isTextField } from "../documents/crdt/fields";
import type { TopicData } from "../documents/crdt/items";
import type { Key, Replica } from "../documents/crdt/Replica";
import { topicDataOf } from "../documents/crdt/readSheet";
import { editSheet } from "../documents/editing/edit";
import type { SheetEditor } from "../documents/editing/SheetEditor";
import type { Change, Transaction } from "../documents/editing/Transaction";
import type { Library } from "../documents/Library";
import { isMarkedPrivate } from "../documents/privacy";
import { refuse } from "../documents/refuse";

export type Choices = Omit<AiPlanRequest, "draft" | "deviceId">;

export interface Result {
  nodeId?: string;
  referenceBranchNodeId?: string;
  stagePayload?: StagePayload;
}

export interface Applied extends Result {
  /** `serialized` is the presentation as it is saved by then. */
  revert(serialized: string | undefined): Result;
}

/** What a draft would do to the library as it is now. Making a plan changes nothing. */
export interface Plan {
  preview: AiPreview;
  apply(application: { applicationId: string; serialized?: string }): Applied;
}

export const digestOf = (...parts: unknown[]) => sha256Hex(utf8Bytes(JSON.stringify(parts)));

/** Quotations stay out of it: sharing a map must not share its reference source. */
export const aiMark = (applicationId: string) => ({ applicationId });

export function aiTopic(title: string, note: string, applicationId: string): TopicData {
  return {
    title,
    ...(note && { note: { format: "markdown", text: note } }),
    extensions: { [AI_EXTENSION]: aiMark(applicationId) },
  };
}

/** Whether moving the topic back would take it out from under a private one, and so publish it. */
function wouldExpose(replica: Replica, change: Change): boolean {
  if ("field" in change) return false;
  const isMarked = (key: Key) => isMarkedPrivate(topicDataOf(replica.fields(key)));
  const isPrivate = (key: Key) => replica.lineOf(key).some(isMarked);
  return isPrivate(change.key) && !isMarked(change.key) && !isPrivate(change.from.parent);
}

function takeBack(transaction: Transaction, changes: readonly Change[]): void {
  const isFormat = (change: Change) => "field" in change && change.field === "noteFormat";
  const keptNotes = new Set<string>();
  for (const change of [...changes].reverse()) {
    if (isFormat(change) || wouldExpose(transaction.replica, change)) continue;
    if (!("field" in change && isTextField(change.field))) {
      transaction.revert([change]);
      continue;
    }
    // A text that was edited since is the user's. Merging would mix the old wording into it.
    const { key, field, before, after } = change;
    const isUntouched = transaction.replica.fields(key)[field] === after;
    if (isUntouched) transaction.update(key, { [field]: before });
    else if (field === "note") keptNotes.add(key);
  }
  // A note that stays also keeps the format in which it was edited.
  transaction.revert(changes.filter((change) => isFormat(change) && !keptNotes.has(change.key)));
}

/** Makes the change as one step, and keeps its writes so that a later step can take back just those. */
export function editRevertibly(
  library: Library,
  target: { documentId: string; sheetId: string },
  change: (editor: SheetEditor) => Result,
): Applied {
  const { bootstrapId } = library.content(target.documentId);
  const { result, transaction } = editSheet(library, target, (editor) => ({
    result: change(editor),
    transaction: editor.transaction,
  }));
  const { changes } = transaction;
  return {
    ...result,
    revert() {
      if (library.content(target.documentId).bootstrapId !== bootstrapId) {
        refuse("CANCEL_NOT_SAFE", "这份脑图已被另一份版本替换，无法撤回之前的 AI 改动。");
      }
      editSheet(library, target, (editor) => takeBack(editor.transaction, changes));
      return {};
    },
  };
}
