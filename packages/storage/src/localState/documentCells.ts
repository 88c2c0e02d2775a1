import { createCaptureDraft } from "./captureDraft";
import { createCutBranch } from "./cutBranch";
import { createEditorDraftJournal } from "./draftJournal";
import { createFieldJournal, createStageTextJournal } from "./fieldJournals";
import type { LocalCell, Ownership } from "./localCell";
import { DEVICE_OWNER, getTextOwner, type TextOwner } from "./textOwner";
import { createDocumentViewState } from "./viewState";

/** One cell per document for the life of the process, so each key has a single writer. */
function perDocument<Cell>(create: (documentId: string) => Cell) {
  const cells = new Map<string, Cell>();
  return (documentId: string): Cell => {
    const cell = cells.get(documentId) ?? create(documentId);
    cells.set(documentId, cell);
    return cell;
  };
}

/** Typed text belongs to whoever typed it, so each account has a cell of its own. */
function perOwner<T>(create: (documentId: string, ownership?: Ownership<T>) => LocalCell<T>) {
  const ofDevice = perDocument((documentId) => create(documentId));
  const byOwner = new WeakMap([[DEVICE_OWNER, ofDevice]]);
  return (documentId: string, owner: TextOwner = getTextOwner()): LocalCell<T> => {
    const ofOwner =
      byOwner.get(owner) ?? perDocument((id) => create(id, { owner, lender: ofDevice(id) }));
    byOwner.set(owner, ofOwner);
    return ofOwner(documentId);
  };
}

export const getOrCreateViewCell = perDocument(createDocumentViewState);
export const getOrCreateJournalCell = perOwner(createEditorDraftJournal);
export const getOrCreateFieldsCell = perOwner(createFieldJournal);
export const getOrCreateStageTextsCell = perOwner(createStageTextJournal);
export const getOrCreateCaptureCell = perOwner(createCaptureDraft);
export const getOrCreateCutCell = perOwner(createCutBranch);

/** Where the text waits that is typed into a document or its talk, by the kind of the cell. */
export const DOCUMENT_TEXTS = [
  ["draft", getOrCreateJournalCell],
  ["fields", getOrCreateFieldsCell],
  ["stage-texts", getOrCreateStageTextsCell],
] as const;

const textCellsOf = (documentId: string, owner?: TextOwner) =>
  DOCUMENT_TEXTS.map(([, cellOf]) => cellOf(documentId, owner));

/** Loads the editor's cells ahead of the screen that shows them. Never rejects. */
export async function warmDocumentLocalState(documentId: string, owner?: TextOwner): Promise<void> {
  const cells = [getOrCreateViewCell(documentId), ...textCellsOf(documentId, owner)];
  await Promise.all(cells.map((cell) => cell.start()));
}

/** Whether something was typed that is not in the document yet. Its local state must be warm. */
export function holdsTypedText(documentId: string, owner?: TextOwner): boolean {
  return textCellsOf(documentId, owner).some((cell) => {
    const { value, error } = cell.getSnapshot();
    const isEmpty = Array.isArray(value) ? value.length === 0 : value === null;
    // What could not be read may be such a text.
    return !isEmpty || error !== undefined;
  });
}

function distinctIds(ids: readonly string[]): string[] {
  return [...new Set(ids.map((id) => id.trim()).filter(Boolean))];
}

/** Collapses and expands topics from outside the document's screen. Never rejects. */
export async function applyDocumentCollapsedDelta(
  documentId: string,
  addIds: readonly string[],
  removeIds: readonly string[] = [],
): Promise<void> {
  if (addIds.length === 0 && removeIds.length === 0) return;
  const cell = getOrCreateViewCell(documentId);
  await cell.start();
  const kept = cell.getSnapshot().value.collapsedIds.filter((id) => !removeIds.includes(id));
  cell.update({ collapsedIds: [...new Set([...kept, ...distinctIds(addIds)])] });
  await cell.flushQuietly();
}

/** Lets a new document's screen show without waiting for the store. */
export function primeNewDocumentLocalState(
  documentId: string,
  selectedId?: string,
  idsToCollapse: readonly string[] = [],
): void {
  const collapsedIds = distinctIds(idsToCollapse);
  const cell = getOrCreateViewCell(documentId);
  cell.primeFresh({ view: "map", collapsedIds, ...(selectedId && { selectedId }) });
  if (collapsedIds.length > 0) {
    cell.update({ collapsedIds });
    void cell.flushQuietly();
  }
  for (const texts of textCellsOf(documentId)) texts.primeFresh();
}
