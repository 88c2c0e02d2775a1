import { createSerialQueue, type StageCommand } from "@velmora/format";
import { getOrCreateStageTextsCell } from "@velmora/storage";
import type { ConfirmedTextInputHandle } from "@velmora/ui";
import type { Draft, DraftTarget, StageState } from "../screen/stageState";
import { COMMAND_TASK, type StageStore } from "../screen/stageStore";

type InputRef = { current: ConfirmedTextInputHandle | null };

const sameTarget = (a: DraftTarget, b: DraftTarget) =>
  a.sceneId === b.sceneId && a.blockId === b.blockId;

/** Nothing when the scene or the block is gone. */
function savedText({ script }: StageState, { sceneId, blockId }: DraftTarget): string | undefined {
  const scene = script.scenesById.get(sceneId);
  return blockId ? scene?.blocks.find(({ id }) => id === blockId)?.text : scene?.speakerNotes;
}

/** What the target's field shows: the typed text while it is unsaved, else the stage's. */
export function draftText(state: StageState, target: DraftTarget): string {
  return (
    state.drafts.find((draft) => sameTarget(draft, target))?.text ?? savedText(state, target) ?? ""
  );
}

function commandFor({ sceneId, blockId, text }: Draft): StageCommand {
  return blockId
    ? { type: "block.setText", sceneId, blockId, text }
    : { type: "scene.setNotes", sceneId, notes: text };
}

export function createDrafts(store: StageStore) {
  const textInputRef: InputRef = { current: null };
  const notesInputRef: InputRef = { current: null };
  // Leaving a field and leaving its scene both save, and must not send one text twice.
  const inTurn = createSerialQueue();

  /** Text that is not saved outlives its screen and the process, and is there at the next opening. */
  const journal = getOrCreateStageTextsCell(store.get().stage.documentId);

  function keep(drafts: Draft[]) {
    const { sheetId } = store.get().stage;
    const others = journal.getSnapshot().value.filter((kept) => kept.sheetId !== sheetId);
    journal.write([...others, ...drafts.map((draft) => ({ ...draft, sheetId }))], {
      silent: true,
    });
    store.update({ drafts });
  }

  function change(target: DraftTarget, text: string) {
    const state = store.get();
    if (text === draftText(state, target)) return;
    const others = state.drafts.filter((draft) => !sameTarget(draft, target));
    keep(text === savedText(state, target) ? others : [...others, { ...target, text }]);
  }

  async function saveOne(draft: Draft) {
    if (draft.text !== savedText(store.get(), draft)) await store.apply(commandFor(draft));
    keep(store.get().drafts.filter((other) => other !== draft));
  }

  async function save(wanted: (draft: Draft) => boolean) {
    const state = store.get();
    // The draft of a removed block waits, since an undo may bring the block back.
    const due = state.drafts.filter(
      (draft) => wanted(draft) && savedText(state, draft) !== undefined,
    );
    if (due.length === 0 || !store.editing().applyStageCommand) return;
    due.sort((a, b) => Number(!a.blockId) - Number(!b.blockId));
    await store.run(COMMAND_TASK, async () => {
      const failures: unknown[] = [];
      for (const draft of due) await saveOne(draft).catch((error) => failures.push(error));
      if (failures.length > 0) throw failures[0];
    });
  }

  async function finish(inputs: InputRef[], wanted: (draft: Draft) => boolean) {
    // The final text arrives as a change. An input that cannot finish leaves the draft as it is.
    for (const { current } of inputs) await current?.endEditing().catch(() => undefined);
    await inTurn(() => save(wanted));
  }

  function showKept() {
    const { sheetId } = store.get().stage;
    store.update({
      drafts: journal.getSnapshot().value.filter((kept) => kept.sheetId === sheetId),
    });
  }

  function recall() {
    showKept();
    if (!journal.getSnapshot().ready) void journal.start().then(showKept);
  }

  recall();
  return {
    textInputRef,
    notesInputRef,
    change,
    recall,
    commit: () => finish([textInputRef, notesInputRef], () => true),
    commitText: () => finish([textInputRef], ({ blockId }) => Boolean(blockId)),
    commitNotes: () => finish([notesInputRef], ({ blockId }) => !blockId),
  };
}

export type Drafts = ReturnType<typeof createDrafts>;
