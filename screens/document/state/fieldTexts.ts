import { type EngineDocument, findById } from "@velmora/format";
import { editableTitle } from "@velmora/markdown";
import type { FieldText } from "@velmora/storage";
import { groupsOfKind, groupTitleOf } from "../../dialogs/groupEdits";
import type { NodesById } from "./nodeIndex";

interface Shown {
  document: EngineDocument;
  nodesById: NodesById;
}

/** What the open sheet has in the draft's place. Nothing when it lacks what the draft is for. */
export function storedTextOf({ kind, id }: FieldText, shown: Shown): string | undefined {
  if (kind === "boundary" || kind === "summary") {
    const group = findById(groupsOfKind(shown.document, kind), id);
    return group && (group.title ?? "");
  }
  if (kind === "relation") {
    const relation = findById(shown.document.relations, id);
    return relation && (relation.label ?? "");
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
