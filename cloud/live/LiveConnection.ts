import { createSerialQueue } from "@velmora/format";
import type { CloudAccount } from "@velmora/model";
import { Timer } from "../timer";
import {
  type IncomingFrame,
  type LiveSyncMessage,
  openSyncSocket,
  type Payload,
  randomSuffix,
  type SyncSocket,
} from "./protocol";

interface ConnectionEvents {
  onOpen(): void;
  /** Frames come strictly one after another. `isCurrent` tells whether their socket still is. */
  onFrame(frame: IncomingFrame, isCurrent: () => boolean): Promise<void>;
  /** The socket is gone. `timedOut` when we gave up on it for want of an answer. */
  onLost(timedOut: boolean): void;
}

function reconnectDelayMs(attempt: number): number {
  const base = Math.min(15_000, 300 * 2 ** attempt);
  return Math.round(base * (0.85 + 0.3 * Math.random()));
}

/** Keeps one sync socket open while the application is active, and notices when it goes dead. */
export class LiveConnection {
  readonly sessionId: string;
  private readonly account: CloudAccount;
  private readonly events: ConnectionEvents;
  private readonly responseTimeoutMs: number;
  private readonly reconnectTimer = new Timer();
  private readonly responseTimer = new Timer();
  private readonly messageQueue = createSerialQueue();
  private socket: SyncSocket | undefined;
  private socketOpen = false;
  private stopped = false;
  private appActive = true;
  private attempts = 0;
  private batchSequence = 0;

  constructor(account: CloudAccount, responseTimeoutMs: number, events: ConnectionEvents) {
    this.sessionId = `mobile-live-${account.accountId}-${randomSuffix(6)}`;
    this.account = account;
    this.responseTimeoutMs = responseTimeoutMs;
    this.events = events;
  }

  get isOpen(): boolean {
    return this.socketOpen;
  }

  start(): void {
    this.stopped = false;
    this.open();
  }

  stop(): void {
    this.stopped = true;
    this.drop();
  }

  setActive(active: boolean): void {
    if (active === this.appActive) return;
    this.appActive = active;
    if (active) this.reconnectNow();
    else this.drop();
  }

  reconnectNow(): void {
    if (!this.wanted || this.socket) return;
    this.attempts = 0;
    this.open();
  }

  nextRequestId(prefix: string): string {
    return `${prefix}-${++this.batchSequence}`;
  }

  send(message: Omit<LiveSyncMessage, "sessionId">): boolean {
    if (!this.socket || !this.socketOpen) return false;
    return this.socket.send({ ...message, sessionId: this.sessionId });
  }

  /** Sends a message that the service must answer in time. */
  request(message: Omit<LiveSyncMessage, "sessionId">): boolean {
    const sent = this.send(message);
    if (sent) this.awaitAnswer();
    return sent;
  }

  /** An open socket that cannot take a HELLO is of no use, and is replaced. */
  hello(documentId: string, name: string, payload: Payload): void {
    if (!this.socketOpen) return;
    const requestId = this.nextRequestId(`hello-${name}`);
    if (!this.request({ kind: "HELLO", documentId, requestId, payload })) this.drop();
  }

  answered(): void {
    this.responseTimer.clear();
  }

  private get wanted(): boolean {
    return !this.stopped && this.appActive;
  }

  private open(): void {
    if (!this.wanted || this.socket) return;
    this.reconnectTimer.clear();
    try {
      const isCurrent = () => this.socket === socket;
      const socket = openSyncSocket(this.account, {
        onOpen: () => this.opened(),
        onFrame: (frame) =>
          this.messageQueue(async () => {
            if (isCurrent()) await this.events.onFrame(frame, isCurrent);
          }),
        onError: () => this.drop(),
        onClose: () => this.drop(),
      });
      this.socket = socket;
      this.awaitAnswer();
    } catch {
      this.scheduleReconnect();
    }
  }

  private opened(): void {
    this.socketOpen = true;
    this.attempts = 0;
    this.answered();
    this.events.onOpen();
  }

  private awaitAnswer(): void {
    if (this.responseTimeoutMs <= 0) return;
    this.responseTimer.arm(this.responseTimeoutMs, () => this.drop(true));
  }

  /** Lets go of the socket, and comes back later unless stopped or in the background. */
  private drop(timedOut = false): void {
    this.responseTimer.clear();
    this.reconnectTimer.clear();
    this.socket?.close();
    this.socket = undefined;
    this.socketOpen = false;
    this.scheduleReconnect();
    this.events.onLost(timedOut);
  }

  private scheduleReconnect(): void {
    if (this.wanted) this.reconnectTimer.arm(reconnectDelayMs(this.attempts++), () => this.open());
  }
}
