import type { StagePayload } from "@velmora/format";
import { createCastStore } from "../live/presenter/castStore";
import { createLiveRoutines } from "../live/presenter/liveRoutines";
import { advance, type Move, sceneOnScreen } from "../player/position";
import { createRehearsal } from "../player/rehearsal";
import { createDrafts } from "../studio/drafts";
import { createStudioRoutines } from "../studio/studioRoutines";
import { createTransferRoutines } from "../studio/transferRoutines";
import { inMode, openingState, stageKeyOf, withMapChange } from "./stageState";
import { createStageStore, type StageHost } from "./stageStore";

/** The stage screen without its views: its state, and everything that can be done on it. */
export function createStageSession(initial: StagePayload, host: () => StageHost) {
  const store = createStageStore(initial, host);
  const drafts = createDrafts(store);
  const rehearsal = createRehearsal();
  const cast = createCastStore(store, move);

  /** Moves at once. What was typed stays with its scene until the next commit. */
  function move(next: Move) {
    const { position, script } = store.get();
    store.update({ position: advance(position, next, script) });
  }

  /** Saves what was typed before it leaves the scene. */
  async function navigate(next: Move) {
    const { position, script } = store.get();
    const target = sceneOnScreen(advance(position, next, script), script);
    if (target !== sceneOnScreen(position, script)) await drafts.commit();
    move(next);
  }

  async function switchMode(mode: "play" | "studio") {
    if (mode === store.get().position.mode) return;
    await drafts.commit();
    host().dismissKeyboard();
    rehearsal.pause();
    store.set({ ...inMode(store.get(), mode), chromeVisible: true });
  }

  /** The owner's stage: a new version of the one on screen, or an opening. */
  function receive(stage: StagePayload) {
    const state = store.get();
    if (state.isOpen && stageKeyOf(stage) === stageKeyOf(state.stage)) {
      store.set(withMapChange(state, stage));
      return;
    }
    rehearsal.reset();
    store.set(openingState(stage, state));
    drafts.recall();
  }

  /** The owner has taken the screen away. */
  function hide() {
    rehearsal.reset();
    store.update({ isOpen: false, sheet: null });
  }

  async function close() {
    host().dismissKeyboard();
    await drafts.commit();
    hide();
    host().onClose();
  }

  function toggleChrome() {
    const { position, chromeVisible } = store.get();
    if (position.mode === "play") store.update({ chromeVisible: !chromeVisible });
  }

  return {
    store,
    drafts,
    rehearsal,
    studio: {
      ...createStudioRoutines(store, drafts, move),
      ...createTransferRoutines(store, drafts, move),
    },
    cast,
    live: createLiveRoutines(cast, { store, navigate, commitDrafts: drafts.commit }),
    move,
    navigate,
    switchMode,
    toggleChrome,
    receive,
    hide,
    close,
    dismiss: () => (store.get().sheet ? store.showSheet(null) : close()),
  };
}

export type StageSession = ReturnType<typeof createStageSession>;
