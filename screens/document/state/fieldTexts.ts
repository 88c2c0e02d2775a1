import type { EngineDocument } from "@velmora/format";
import { editableTitle } from "@velmora/markdown";
import type { FieldText } from "@velmora/storage";
import { groupsOfKind, groupTitleOf } from "../../dialogs/groupEdits";
import type { NodesById } from "./nodeIndex";

interface Shown {
  document: EngineDocument;
  nodesById: NodesById;
}

/** What the open sheet has in the draft's place. Nothing when it lacks the topic or the group. */
export function storedTextOf({ kind, id }: FieldText, shown: Shown): string | undefined {
  if (kind === "boundary" || kind === "summary") {
    const group = groupsOfKind(shown.document, kind).find((one) => one.id === id);
    return group && (group.title ?? "");
  }
  const node = shown.nodesById.get(id);
  if (!node) return undefined;
  if (kind === "speakerNote") return node.stagePrivateNote ?? "";
  return kind === "topic" ? editableTitle(node.title) : "";
}

/** Whether dropping the draft would lose any words. */
export function isWorthOffering(draft: FieldText, shown: Shown): boolean {
  const text = draft.kind === "summary" ? groupTitleOf("summary", draft.text) : draft.text;
  return Boolean(text?.trim()) && text !== storedTextOf(draft, shown);
}
