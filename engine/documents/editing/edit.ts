import { type DocumentContent, findSheet, type Sheet } from "../content";
import { type Key, META } from "../crdt/Replica";
import type { Library } from "../Library";
import { recordDepartures } from "../privacy";
import { refuse } from "../refuse";
import { neighbourOf } from "./branches";
import { afterEdit, emptyHistory, type Step } from "./history";
import { SheetEditor } from "./SheetEditor";
import { Transaction } from "./Transaction";
import { afterTyping } from "./typing";

function begin(library: Library, id: string, { origins } = emptyHistory()): Transaction {
  const replica = library.replica(id);
  const peers = library.ownPeers.add(replica.doc.peerIdStr);
  return new Transaction(replica, library.content(id).revived, { peers, origins });
}

function stepOf({ changes }: Transaction, before: DocumentContent, sheetId: string): Step {
  return { changes, sheetId, assetIds: before.assets.map(({ id }) => id) };
}

/**
 * Runs `change` on a sheet of any stored document as one commit, which for the open document is
 * also one undo step. The sheet is by default the shown one, or else the first.
 */
export function editSheet<T>(
  library: Library,
  target: { documentId: string; sheetId?: string },
  change: (editor: SheetEditor) => T,
): T {
  const { documentId, sheetId } = target;
  const content = library.content(documentId);
  const open = library.openId === documentId ? library.open() : undefined;
  const sheet = sheetId ? findSheet(content, sheetId) : (open?.sheet ?? content.sheets[0]);

  const transaction = begin(library, documentId, open?.history);
  const editor = new SheetEditor(transaction, content, sheet, open?.history.typings);
  const result = change(editor);
  editor.finish();
  recordDepartures(transaction.replica, content, transaction.changes);

  library.save(documentId);
  if (open && transaction.changes.length > 0) {
    const history = afterEdit(library.open().history, stepOf(transaction, content, sheet.id));
    library.setHistory({ ...history, typings: afterTyping(history.typings, editor.typing) });
  }
  return result;
}

/** The sheet that the step brought back, else the one where it happened. */
function sheetToShow(step: Step, before: DocumentContent, after: DocumentContent) {
  const isNew = ({ id }: Sheet) => !before.sheets.some((sheet) => sheet.id === id);
  return after.sheets.find(isNew) ?? after.sheets.find(({ id }) => id === step.sheetId);
}

/** The first topic that the step touched, or its neighbour when it is gone. */
function topicToSelect({ changes }: Step, before: Sheet | undefined, after: Sheet) {
  const touched = new Set<string>(changes.map(({ key }) => key));
  const firstIn = (sheet?: Sheet) =>
    [...(sheet?.topics.values() ?? [])].find(({ key }) => touched.has(key));
  const gone = firstIn(before);
  return firstIn(after) ?? (gone && neighbourOf(gone, ({ id }) => after.topics.has(id)));
}

function shownKeys({ sheets }: DocumentContent): ReadonlySet<Key> {
  const items = sheets.flatMap((sheet) => [
    sheet,
    ...sheet.topics.values(),
    ...sheet.relations,
    ...sheet.groups,
  ]);
  return new Set([META, ...items.map(({ key }) => key)]);
}

const NOTHING_LEFT = { undo: "没有可以撤销的操作。", redo: "没有可以重做的操作。" };

/** Takes back the newest step of one stack and puts its reverse on the other. */
export function travel(library: Library, direction: "undo" | "redo"): { nodeId?: string } {
  const { id, content, history } = library.open();
  const stacks = { undo: [...history.undo], redo: [...history.redo] };
  const transaction = begin(library, id, history);

  const shown = shownKeys(content);
  const passedOver: Step[] = [];
  const takeBack = () => {
    const step = stacks[direction].pop();
    const isSeen = step?.changes.some(
      (change) => shown.has(change.key) || transaction.bringsBack(change),
    );
    // A step that only concerns what somebody else has deleted is passed over: they may bring that back.
    if (step && isSeen) transaction.revert(step.changes);
    else if (step) passedOver.unshift(step);
    return step;
  };

  let step = takeBack() ?? refuse("COMMAND_REJECTED", NOTHING_LEFT[direction]);
  // A step that collaborators have wholly written over has nothing left to take back.
  while (transaction.changes.length === 0) {
    const older = takeBack();
    if (!older) break;
    step = older;
  }
  if (transaction.changes.length > 0) {
    stacks[direction === "undo" ? "redo" : "undo"].push(stepOf(transaction, content, step.sheetId));
    // Some may be about a branch that this step has just brought back, and come next.
    stacks[direction].push(...passedOver);
  }
  recordDepartures(transaction.replica, content, transaction.changes);
  library.save(id);
  library.setHistory({ ...library.open().history, ...stacks });

  const sheet = sheetToShow(step, content, library.content(id));
  if (!sheet) return {};
  library.show(id, sheet.id);
  const before = content.sheets.find(({ key }) => key === sheet.key);
  return { nodeId: topicToSelect(step, before, sheet)?.id };
}
