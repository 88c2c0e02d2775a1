import { randomUrlSafeString } from "@velmora/storage";
import type { StageControl } from "@/cloud/service/stage/cast";
import type { StageAuthTokens } from "@/cloud/service/stage/credentials";
import { type OrderedSession, StageLiveClient, type StageLiveHandlers } from "../StageLiveClient";

const generateStagePresenterId = () => `mobile-presenter-${randomUrlSafeString(12)}`;

/** What the audience is to see. */
export type Picture = Pick<
  StageControl,
  "routeId" | "sceneId" | "step" | "transition" | "blackout"
>;

export type Intention = Pick<StageControl, "intent" | "remoteToken" | "nextPresenterId">;

interface PresenterHandlers extends StageLiveHandlers {
  /** A session that is at least as new as our last control. */
  onSession(session: OrderedSession): void;
  /** There is a connection, and a control of this intention may have been lost without one. */
  onUnconfirmed(intention: Intention): void;
}

/** The presenter's connection to one publication. It numbers the controls, and sorts out their echoes. */
export class PresenterLink {
  private presenterId = generateStagePresenterId();
  private epoch = 1;
  /** The number of the last control sent or seen. */
  private sequence = 0;
  private confirmed = true;
  /** Kept until its own echo: no later control would arm or disarm the remote in its place. */
  private arming: { intention: Intention; sequence: number } | undefined;
  private mayHaveLost = false;
  private readonly client: StageLiveClient;

  constructor(
    readonly apiBase: string,
    readonly publicationId: string,
    public tokens: Required<StageAuthTokens>,
    private readonly handlers: PresenterHandlers,
  ) {
    this.client = new StageLiveClient(apiBase, publicationId, {
      ...handlers,
      onSession: (session) => {
        if (session.sequence === this.arming?.sequence) this.arming = undefined;
        if (this.advanceTo(session)) handlers.onSession(session);
      },
      onConnectionChange: (connected) => {
        handlers.onConnectionChange?.(connected);
        if (connected) this.makeUp();
        this.mayHaveLost = true;
      },
    });
    this.client.connect();
  }

  send(picture: Picture, intention: Intention): void {
    this.sequence += 1;
    this.confirmed = false;
    const { publicationId, presenterId, epoch: controlEpoch, sequence } = this;
    if (intention.intent === "arm-remote") this.arming = { intention, sequence };
    const control = {
      publicationId,
      presenterId,
      controlEpoch,
      sequence,
      ...picture,
      ...intention,
    };
    void this.client.sendControl(control, this.tokens).then((sent) => {
      if (sent) return;
      this.mayHaveLost = true;
      // The socket may have opened while the control was failing over HTTP.
      if (this.client.isConnected()) this.makeUp();
    });
  }

  /** Takes control under a new name, in an epoch that outranks everything sent so far. */
  handover(picture: Picture): void {
    this.presenterId = generateStagePresenterId();
    this.epoch += 1;
    this.sequence = 0;
    this.send(picture, { intent: "handover", nextPresenterId: this.presenterId });
  }

  dispose(): void {
    this.client.dispose();
  }

  private makeUp(): void {
    if (this.mayHaveLost && (this.arming || !this.confirmed))
      this.handlers.onUnconfirmed(this.arming?.intention ?? { intent: "show" });
  }

  /** False for the late echo of a control that a later one of ours has replaced. */
  private advanceTo({ controlEpoch, sequence }: OrderedSession): boolean {
    if (controlEpoch < this.epoch) return false;
    if (controlEpoch === this.epoch && sequence < this.sequence) return false;
    this.epoch = controlEpoch;
    this.sequence = Math.max(this.sequence, sequence);
    this.confirmed = true;
    return true;
  }
}
