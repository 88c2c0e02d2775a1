/*
 * Joins a socket that brings live frames with HTTP requests that catch up on what was missed, and
 * reports both through one set of handlers. connect starts the two together; a dropped socket is
 * reopened after growing waits, and none is kept while the app is in the background. Sessions from
 * frames, catch-up and control replies all pass through acceptSession, which drops older ones. The
 * ended flag is final, so a new presentation needs a new client.
 */
import {
  Flag,
  JsonObject,
  NonEmptyText,
  orAbsent,
  type PublishedStage,
  parseJson,
  readAs,
} from "@velmora/format";
import { isInForeground, subscribeForeground } from "@velmora/platform/foreground";
import * as v from "valibot";
import { signInRefusal } from "@/cloud/service/errors";
import { openSocket, type Socket } from "@/cloud/service/socket";
import {
  fetchStageSession,
  isCastEnded,
  listStageQuestions,
  listStageVotes,
  postStageSessionControl,
  type StageControl,
  type StageQuestion,
  StageQuestionSchema,
  type StageSession,
  StageSessionSchema,
  type StageVote,
  StageVoteSchema,
  stageSessionUrl,
} from "@/cloud/service/stage/cast";
import type { StageAuthTokens } from "@/cloud/service/stage/credentials";
import { Timer } from "@/cloud/timer";

const STAGE_RECONNECT_DELAYS_MS = [1000, 2000, 4000, 8000];
const LONGEST_RECONNECT_DELAY_MS = 15_000;
/**
 * The close code that is taken as the end of the presentation, so no reconnect follows it.
 */
const CLOSED_FOR_GOOD = 1008;

/** A session with its place in the order of controls. */
export type OrderedSession = StageSession & { controlEpoch: number; sequence: number };

/** None is called once the client is disposed or has reported the end. */
export interface StageLiveHandlers {
  onConnectionChange?(connected: boolean): void;
  /** Never with a session older than the one before. */
  onSession?(session: OrderedSession): void;
  onPublication?(publication: PublishedStage): void;
  onQuestion?(question: StageQuestion): void;
  onVote?(vote: StageVote): void;
  onRevoked?(): void;
  onControlRejected?(rejection: { message: string; code?: string; reason?: string }): void;
}

/**
 * One frame may carry several parts at once, so each is optional and handled on its own.
 */
const Frame = v.object({
  revoked: Flag,
  session: orAbsent(StageSessionSchema),
  publication: orAbsent(JsonObject),
  kind: orAbsent(v.string()),
  question: orAbsent(StageQuestionSchema),
  vote: orAbsent(StageVoteSchema),
  error: orAbsent(NonEmptyText),
  code: orAbsent(v.string()),
  reason: orAbsent(v.string()),
});

/** Keeps one device in step with one live presentation. */
export class StageLiveClient {
  /**
   * Undefined while closed or waiting to reconnect; openSocket relies on that to avoid a second
   * socket.
   */
  private socket: Socket | undefined;
  /** Disposed, or the presentation is over. */
  private ended = false;
  private appActive = isInForeground();
  private attempts = 0;
  /**
   * Starts below 0, so that a first session numbered 0 in both places is accepted.
   */
  private lastEpoch = -1;
  private lastSequence = -1;
  private readonly reconnectTimer = new Timer();
  /**
   * Watching begins with construction, so even a client that never connected has to be disposed.
   */
  private readonly stopWatchingApp = subscribeForeground((active) => this.setActive(active));

  constructor(
    private readonly apiBase: string,
    private readonly publicationId: string,
    private readonly handlers: StageLiveHandlers,
  ) {}

  connect(): void {
    if (this.ended) return;
    // Not awaited, so the socket opens while the requests are still under way.
    void this.syncCatchup();
    this.openSocket();
  }

  dispose(): void {
    // A repeated call does nothing, so the owner may still dispose a client that the end has
    // already disposed.
    if (this.ended) return;
    this.ended = true;
    this.closeSocket();
    this.stopWatchingApp();
  }

  isConnected(): boolean {
    return this.socket?.isOpen() ?? false;
  }

  /** Whether the control went out. A refusal on the socket comes later, to the handler. */
  async sendControl(control: StageControl, tokens: StageAuthTokens = {}): Promise<boolean> {
    if (this.ended) return false;
    const { authorToken, accountToken } = tokens;
    // A remote control goes out bare and without tokens. Any other is wrapped, and a missing or
    // empty token adds no key to the frame.
    const frame =
      control.intent === "remote"
        ? control
        : { control, ...(authorToken && { authorToken }), ...(accountToken && { accountToken }) };
    // When the socket is not open or does not take the frame, the control goes by HTTP instead.
    if (this.isConnected() && this.socket?.send(JSON.stringify(frame))) return true;
    try {
      const { apiBase, publicationId } = this;
      const { session } = await postStageSessionControl(apiBase, publicationId, control, tokens);
      this.acceptSession(session);
      return true;
    } catch (failure) {
      const message = failure instanceof Error ? failure.message : "演说控场同步未成功。";
      // Checked again because the client may have been disposed while the request was out.
      if (!this.ended) this.handlers.onControlRejected?.({ message });
      return false;
    }
  }

  private setActive(active: boolean): void {
    // A repeated report of the same state must not reset the attempts or fetch everything again.
    if (active === this.appActive) return;
    this.appActive = active;
    this.attempts = 0;
    if (active) this.connect();
    else this.closeSocket();
  }

  private async syncCatchup(): Promise<void> {
    try {
      // If one request fails, the results of all three are passed over.
      const [session, questions, votes] = await Promise.all([
        fetchStageSession(this.apiBase, this.publicationId),
        listStageQuestions(this.apiBase, this.publicationId),
        listStageVotes(this.apiBase, this.publicationId),
      ]);
      if (this.ended) return;
      if (session) this.acceptSession(session);
      // The catch-up runs again on each return to the foreground, so handlers must cope with a
      // question or vote they already know.
      for (const question of questions) this.handlers.onQuestion?.(question);
      for (const vote of votes) this.handlers.onVote?.(vote);
    } catch (failure) {
      // After any other failure the socket carries on.
      if (isCastEnded(failure)) this.markRevoked();
    }
  }

  private openSocket(): void {
    if (!this.appActive || this.socket) return;
    try {
      this.socket = openSocket(`${stageSessionUrl(this.apiBase, this.publicationId)}/live`, {
        onOpen: () => {
          // Reset only on opening, so that tries which never open keep lengthening the wait.
          this.attempts = 0;
          this.handlers.onConnectionChange?.(true);
        },
        onText: (text) => this.handleMessage(text),
        onError: () => this.handleSocketClosed(),
        onClose: (code) =>
          code === CLOSED_FOR_GOOD ? this.markRevoked() : this.handleSocketClosed(),
      });
    } catch {
      this.scheduleReconnect();
    }
  }

  private handleMessage(text: string): void {
    const frame = readAs(Frame, parseJson(text));
    if (!frame) return;
    // Comes first, so the rest of a revoking frame is ignored.
    if (frame.revoked) {
      this.markRevoked();
      return;
    }
    const { session, publication, kind, question, vote, error, code, reason } = frame;
    if (session) this.acceptSession(session);
    if (publication) this.handlers.onPublication?.(publication);
    if (kind === "question" && question) this.handlers.onQuestion?.(question);
    if (kind === "vote" && vote) this.handlers.onVote?.(vote);
    if (error) {
      const message = code === "UNAUTHORIZED" ? signInRefusal(error) : error;
      this.handlers.onControlRejected?.({ message, code, reason });
    }
  }

  /** The socket and HTTP may overtake each other, so sessions go by their numbers. */
  private acceptSession(session: StageSession): void {
    // The epoch counts before the sequence: after 2.1, 1.9 is dropped and 2.2 accepted. Equal
    // numbers pass, so a handler may get the same session twice. A session without both numbers is
    // dropped, as it can't be placed.
    const { controlEpoch, sequence } = session;
    if (this.ended || controlEpoch === undefined || sequence === undefined) return;
    if (controlEpoch < this.lastEpoch) return;
    if (controlEpoch === this.lastEpoch && sequence < this.lastSequence) return;
    this.lastEpoch = controlEpoch;
    this.lastSequence = sequence;
    this.handlers.onSession?.({ ...session, controlEpoch, sequence });
  }

  private handleSocketClosed(): void {
    // Must come before scheduling, because closeSocket clears the reconnect timer and would cancel
    // a retry armed earlier. It also empties the socket field, without which openSocket would
    // return early.
    this.closeSocket();
    this.scheduleReconnect();
    this.handlers.onConnectionChange?.(false);
  }

  private scheduleReconnect(): void {
    // Attempts 0 to 3 wait 1, 2, 4 and 8 seconds; from 4 on the index is past the list and the
    // longest delay applies.
    const delay = STAGE_RECONNECT_DELAYS_MS[this.attempts] ?? LONGEST_RECONNECT_DELAY_MS;
    this.attempts += 1;
    this.reconnectTimer.arm(delay, () => this.openSocket());
  }

  private markRevoked(): void {
    if (this.ended) return;
    // Disposing first means the handlers already find the client ended, and the guard above lets
    // the end be reported only once.
    this.dispose();
    this.handlers.onConnectionChange?.(false);
    this.handlers.onRevoked?.();
  }

  private closeSocket(): void {
    this.reconnectTimer.clear();
    this.socket?.close();
    this.socket = undefined;
  }
}
