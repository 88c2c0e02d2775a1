/*
 * Merges changes into the model's `aiState` through `core.setModel`; photo session changes take
 * the same path, nested one level deeper.
 */
import type { AiState, PhotoMindmapSession } from "./ai";
import type { CoreState } from "./core";

export function updateAiState(
  core: CoreState,
  change: Partial<AiState> | ((state: AiState) => AiState),
): void {
  core.setModel((model) => ({
    ...model,
    aiState: typeof change === "function" ? change(model.aiState) : { ...model.aiState, ...change },
  }));
}

type Session = PhotoMindmapSession | null;

/** A patch changes an open photo flow and never starts one. */
export function updatePhotoSession(
  core: CoreState,
  change: Partial<PhotoMindmapSession> | ((session: Session) => Session),
): void {
  updateAiState(core, (state) => {
    const session = state.photoSession ?? null;
    // Without an open session, `session &&` yields null and the patch is dropped. Only the
    // function form can open one.
    const photoSession =
      typeof change === "function" ? change(session) : session && { ...session, ...change };
    return { ...state, photoSession };
  });
}
