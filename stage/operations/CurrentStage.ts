import type { EngineAction, EngineExtras, EnginePayload, StagePayload } from "@velmora/format";
import { type ActionFailure, type Core, reportingFailure } from "@velmora/model";
import { showStageImages } from "./images";

/** The host's side of the engine's current presentation: the last state that the user was shown. */
export class CurrentStage {
  private accepted: StagePayload | undefined;
  /** The engine holds something else: a change that was reported as failed, or nothing at all. */
  private engineDiffers = false;

  constructor(readonly core: Core) {
    core.on("engineRestarted", () => {
      this.engineDiffers = true;
    });
  }

  get payload(): StagePayload | undefined {
    return this.accepted;
  }

  /** Runs an operation behind all queued engine work. It never rejects. */
  queued<Result>(task: () => Promise<Result>): Promise<Result | ActionFailure> {
    return this.core.enqueueEngineTask(() => reportingFailure(task));
  }

  /** Rejects with the engine's message, or with `fallback` when it gives none. */
  async ask<Action extends EngineAction>(
    action: Action,
    payload: EnginePayload<Action>,
    fallback: string,
    timeoutMs?: number,
  ): Promise<EngineExtras<Action>> {
    const { ok, message, extras } = await this.core
      .requestEngine(action, payload, timeoutMs)
      .catch((error) => {
        // A request that timed out may still be carried out.
        this.engineDiffers = true;
        throw error;
      });
    if (!ok || !extras) throw new Error(message || fallback);
    return extras;
  }

  /** Makes the engine hold what the user sees. Call it before any action on the current stage. */
  async align(): Promise<void> {
    if (!this.engineDiffers || !this.accepted) return;
    const { documentId, sheetId, serialized } = this.accepted;
    await this.ask(
      "openOrCreateStage",
      { documentId, sheetId, serialized },
      "演说暂时无法恢复，请重新进入演说。",
    );
    this.engineDiffers = false;
  }

  /** A change counts once it is stored. One that is not is taken back, or a retry would double it. */
  async accept(store: () => Promise<StagePayload>): Promise<StagePayload> {
    const stage = await store().catch(async (error) => {
      this.engineDiffers = true;
      await this.align().catch(() => undefined);
      throw error;
    });
    this.accepted = stage;
    this.engineDiffers = false;
    await showStageImages(this.core, stage);
    return stage;
  }
}
