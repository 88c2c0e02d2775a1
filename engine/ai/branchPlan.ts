/*
 * Works out which groups of a branch draft fit the document as it stands, describes the outcome,
 * and performs it on the real sheet. The groups are rehearsed on a `BranchTrial` first, and those
 * that fail are skipped or refuse the whole draft. The remaining operations, in the draft's order,
 * feed the hash, the preview and the later edit alike. Planning only reads, and the document is
 * edited when the returned `apply` is called.
 */
import {
  AI_EXTENSION,
  type AiChangeGroup,
  type AiDraftOf,
  type AiOperation,
} from "@velmora/format";
import { findSheet, findTopic } from "../documents/content";
import type { SheetEditor } from "../documents/editing/SheetEditor";
import type { Library } from "../documents/Library";
import { refuse } from "../documents/refuse";
import { BranchTrial } from "./BranchTrial";
import { contextNodesOf, isSameNode } from "./context";
import { aiMark, aiTopic, type Choices, digestOf, editRevertibly, type Plan } from "./plan";

const isDestructive = ({ operations }: AiChangeGroup) =>
  operations.some(({ type }) => type === "remove");

/**
 * Tries the candidates in order. Leaving one out can break those that were tried before it, so the
 * trial starts again until all that remain pass. `faults` says why each of the others is out.
 */
function tryGroups(start: BranchTrial, candidates: AiChangeGroup[], all: AiChangeGroup[]) {
  const faults = new Map<AiChangeGroup, string>();
  // A dependency on an id that the draft does not hold binds nothing.
  const isMissing = (id: string) =>
    all.some((group) => group.id === id && (faults.has(group) || !candidates.includes(group)));
  // A round that does not return has added at least one fault, so three candidates take at most
  // four rounds.
  for (;;) {
    const groups = candidates.filter((group) => !faults.has(group));
    let trial = start;
    for (const group of groups) {
      // A dependency need not come earlier in the list. If it fails later in this round, the next
      // one catches the group that needs it. One that was not selected counts as missing from the
      // start.
      const next = group.dependsOn.some(isMissing)
        ? "依赖的其他分组未被采纳"
        : trial.after(group.operations);
      if (typeof next === "string") faults.set(group, next);
      else trial = next;
    }
    if (!groups.some((group) => faults.has(group))) return { groups, trial, faults };
  }
}

function candidatesOf(groups: AiChangeGroup[], selectedIds: string[] | undefined) {
  const ids = new Set(groups.map(({ id }) => id));
  // Dependencies and selections name groups by id, so a repeated id would leave open which one is
  // meant.
  if (ids.size < groups.length) refuse("DUPLICATE_ID", "AI 草稿中有重复的分组，无法使用。");
  if (selectedIds?.some((id) => !ids.has(id))) {
    refuse("COMMAND_REJECTED", "所选的建议分组不在这份草稿中。");
  }
  // No selection means all groups. An empty one means none, which `planBranch` then refuses.
  return groups.filter(({ id }) => selectedIds?.includes(id) ?? true);
}

function perform(editor: SheetEditor, operations: AiOperation[], applicationId: string): void {
  // The draft's ids for new topics are its own: applying it twice must not repeat them.
  const added = new Map<string, string>();
  // Ids that the draft did not introduce are those of existing topics and pass through unchanged.
  const idOf = (id: string) => added.get(id) ?? id;
  for (const operation of operations) {
    const id = idOf(operation.id);
    if (operation.type === "add") {
      const topic = aiTopic(operation.title, operation.note, applicationId);
      // The editor's id is recorded at once, since the next operation may already move something
      // below this topic.
      added.set(operation.id, editor.add(idOf(operation.parentId), topic, operation.index));
    } else if (operation.type === "update") {
      const { title, note } = operation;
      if (title !== undefined) editor.update(id, { title });
      // The format is written only along with a note that has text.
      if (note !== undefined) editor.update(id, { note, ...(note && { noteFormat: "markdown" }) });
      editor.setExtension(id, AI_EXTENSION, aiMark(applicationId));
    } else if (operation.type === "move") {
      editor.rehang(id, idOf(operation.parentId), operation.index);
    } else {
      editor.remove(id);
    }
  }
}

export function planBranch(library: Library, draft: AiDraftOf<"branch">, choices: Choices): Plan {
  const { documentId, sheetId, rootNodeId, nodes: seen } = draft.quote.request.context;
  const sheet = findSheet(library.content(documentId), sheetId);
  const root = findTopic(sheet, rootNodeId);
  const { selectedGroupIds, confirmRemovals } = choices;
  const { groups, trial, faults } = tryGroups(
    BranchTrial.of(root, seen, sheet.topics.keys()),
    candidatesOf(draft.payload.groups, selectedGroupIds),
    draft.payload.groups,
  );

  // Faults are kept in the order they were found, so the complaint names a failed group before
  // those that failed because of it.
  const [complaint] = Array.from(
    faults,
    ([{ title }, fault]) => `「${title}」${fault}，无法应用。`,
  );
  // Without a selection, faulty groups are skipped as long as one is left. With a selection, one
  // fault among several chosen groups is enough to refuse them all.
  if (groups.length === 0 || (selectedGroupIds && complaint)) {
    refuse("COMMAND_REJECTED", complaint ?? "没有可以应用的建议分组。");
  }
  const checkRemovals = () => {
    if (confirmRemovals || !groups.some(isDestructive)) return;
    refuse("COMMAND_REJECTED", "所选改动包含节点删减，请先勾选确认后再应用。");
  };
  // Groups chosen by name need the consent already for the preview. Otherwise it is asked for only
  // on applying, and the preview can still mark the destructive groups.
  if (selectedGroupIds) checkRemovals();

  // The hash covers these operations and not the text of the branch. An edit that leaves the same
  // groups standing keeps it valid, while one that knocks a group out changes it.
  const operations = groups.flatMap((group) => group.operations);
  const now = contextNodesOf(root);
  // The length has to be compared too, since `every` alone would not notice topics that are gone
  // from the end of the branch.
  const isUnchanged =
    now.length === seen.length && now.every((node, at) => isSameNode(node, seen[at]));
  return {
    preview: {
      taskType: "branch",
      title: draft.title || undefined,
      planHash: digestOf(draft.id, documentId, sheetId, rootNodeId, operations),
      targetDocumentId: documentId,
      targetSheetId: sheetId,
      targetRootNodeId: rootNodeId,
      groups: groups.map((group) => ({
        id: group.id,
        title: group.title,
        opCount: group.operations.length,
        reason: group.reason,
        destructive: isDestructive(group),
      })),
      previewNodes: trial.publicNodes(),
      warnings: [
        ...(isUnchanged ? [] : ["这个分支在生成之后有过修改，请核对建议是否仍然适用。"]),
        ...Array.from(faults, ([{ title }, fault]) => `「${title}」${fault}，已跳过。`),
      ],
    },
    apply({ applicationId }) {
      // Comes before anything is shown or edited, so a refusal leaves the library as it was.
      checkRemovals();
      library.show(documentId, sheetId);
      return editRevertibly(library, { documentId, sheetId }, (editor) => {
        perform(editor, operations, applicationId);
        return { nodeId: rootNodeId };
      });
    },
  };
}
