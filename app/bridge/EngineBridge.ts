import {
  baseOf,
  baseOfRestore,
  ENGINE_PROTOCOL_VERSION,
  type EngineAction,
  type EnginePayload,
  type EngineReply,
  type EngineRequest,
  expandReply,
  isRecord,
  MAX_ENGINE_MESSAGE_CHARS,
  narrowJson,
  parseJson,
  type ReplyBase,
  readReply,
} from "@velmora/format";
import { type Deadline, startDeadline } from "@velmora/platform/deadline";
import type { EngineWebViewHandle } from "@velmora/platform/EngineWebView";

const REQUEST_TIMEOUT_MS = 15_000;
const READINESS_TIMEOUT_MS = 20_000;
/** About a tenth of what a desktop computer reads. A large library or file gets the time it needs. */
const SLOWEST_CHARS_PER_MS = 300;
/** They read whole documents. One that ran out of time gets twice as much at its next try. */
const READING: readonly EngineAction[] = [
  "restore",
  "open",
  "importContent",
  "importCloudDocument",
];
const MAX_PATIENCE = 8;

export interface EngineBridgeListener {
  /** The page can take requests. A page may announce itself more than once. */
  onReady(): void;
  /** The page is gone, and every waiting request has been rejected. */
  onFailure(message: string): void;
}

interface PendingRequest {
  /** The id ties the reply to this request, and so to its action. */
  resolve(reply: EngineReply): void;
  reject(error: Error): void;
  deadline: Deadline;
  /** The reply that the request named. */
  base: ReplyBase | undefined;
  /** It was given more than the usual time. */
  lengthy: boolean;
}

/**
 * The only road to the engine page. It matches replies to requests and queues nothing: requests are
 * sent at once and may overlap. Events name their generation, so a replaced page is not heard.
 */
export class EngineBridge {
  /** The number of the current page instance, and the key of its web view. */
  engineGeneration = 0;
  engineReady = false;
  engineWebView: EngineWebViewHandle | null = null;
  /** The system has ended the current page's process. */
  processEnded = false;
  /** How many requests have timed out since the page was last heard. */
  timeoutsInSilence = 0;

  private requestSequence = 0;
  private readonly pendingRequests = new Map<string, PendingRequest>();
  /** Requests that timed out, and whose reply is still of use. */
  private readonly overdue = new Map<string, Pick<PendingRequest, "resolve" | "base">>();
  private readonly patience = new Map<EngineAction, number>();
  private base: ReplyBase | undefined;
  private watchdog: Deadline | undefined;
  private readonly listener: EngineBridgeListener;

  constructor(listener: EngineBridgeListener) {
    this.listener = listener;
  }

  /** Work that is known to take long is still within its time, and all else waits behind it. */
  get atLengthyWork(): boolean {
    return [...this.pendingRequests.values()].some(({ lengthy }) => lengthy);
  }

  /** Arms the readiness watchdog of the current generation. */
  start(): void {
    this.watchdog?.cancel();
    this.watchdog = startDeadline(READINESS_TIMEOUT_MS, () => {
      if (!this.engineReady) this.failEngine("文档准备超时，请重试。本机原数据已保留。");
    });
  }

  /** Begins the next generation. Requests that still wait end by their own time-outs. */
  restart(): void {
    this.engineReady = false;
    this.processEnded = false;
    this.engineGeneration += 1;
    this.timeoutsInSilence = 0;
    this.overdue.clear();
    this.start();
  }

  stop(): void {
    this.watchdog?.cancel();
    this.rejectPending("文档已关闭。");
  }

  /** Resolves with the reply, also when that is a refusal. One that misses its time is late. */
  requestEngine<Action extends EngineAction>(
    action: Action,
    payload: EnginePayload<Action>,
    timeoutMs = REQUEST_TIMEOUT_MS,
    onLateReply?: (reply: EngineReply<Action>) => void,
  ): Promise<EngineReply<Action>> {
    const webView = this.engineWebView;
    if (!this.engineReady || !webView)
      return Promise.reject(new Error("文档尚未就绪，请稍后重试。"));

    this.requestSequence += 1;
    const id = `${this.engineGeneration}:${this.requestSequence}`;
    const records = action === "restore" && "records" in payload && payload.records;
    const base = Array.isArray(records) ? baseOfRestore(id, records) : this.base;
    const request: EngineRequest<Action> = {
      version: ENGINE_PROTOCOL_VERSION,
      id,
      action,
      payload,
      baseId: base?.id,
    };

    const script = `window.nativeEngineRequest(${narrowJson(request)}); true;`;
    const patience = this.patience.get(action) ?? 1;
    const allowedMs = patience * Math.max(timeoutMs, script.length / SLOWEST_CHARS_PER_MS);

    return new Promise((resolve, reject) => {
      const deadline = startDeadline(allowedMs, () => {
        this.timeoutsInSilence += 1;
        if (READING.includes(action))
          this.patience.set(action, Math.min(2 * patience, MAX_PATIENCE));
        if (onLateReply) this.overdue.set(id, { resolve: onLateReply, base });
        this.take(id)?.reject(new Error("文档响应超时，当前输入已保留。请重试。"));
      });
      const lengthy = allowedMs > REQUEST_TIMEOUT_MS;
      this.pendingRequests.set(id, { resolve, reject, deadline, base, lengthy });
      webView.injectJavaScript(script);
    });
  }

  handleLoadEnd(generation: number): void {
    if (generation !== this.engineGeneration) return;
    this.engineWebView?.injectJavaScript("window.nativeEngineAnnounceReady?.(); true;");
  }

  /** The end of the page's process comes without a description. */
  handlePageFailure(generation: number, description?: string): void {
    if (generation !== this.engineGeneration) return;
    this.processEnded = description === undefined;
    this.failEngine(description);
  }

  handleEngineMessage(generation: number, text: string): void {
    if (generation !== this.engineGeneration || text.length > MAX_ENGINE_MESSAGE_CHARS) return;
    const message = parseJson(text);
    if (!isRecord(message)) return;
    this.timeoutsInSilence = 0;

    if (message.event === "error") {
      this.failEngine(
        typeof message.message === "string" ? message.message : "文档暂时无法读取，请重试。",
      );
    } else if (message.event === "ready" && message.version === ENGINE_PROTOCOL_VERSION) {
      this.engineReady = true;
      this.listener.onReady();
    } else if (typeof message.id === "string") {
      this.handleReply(message.id, message);
    }
  }

  failEngine(message = "文档暂时不可用，当前输入已保留。请重试。"): void {
    this.engineReady = false;
    this.rejectPending(message);
    this.listener.onFailure(message);
  }

  private handleReply(id: string, message: Record<string, unknown>): void {
    const asked = this.pendingRequests.get(id) ?? this.overdue.get(id);
    const reply = asked && readReply(asked.base ? expandReply(message, asked.base) : message);
    if (!reply) return;
    this.base = baseOf(reply) ?? this.base;
    this.overdue.delete(id);
    this.take(id);
    asked.resolve(reply);
  }

  private take(id: string): PendingRequest | undefined {
    const pending = this.pendingRequests.get(id);
    this.pendingRequests.delete(id);
    pending?.deadline.cancel();
    return pending;
  }

  private rejectPending(message: string): void {
    for (const id of [...this.pendingRequests.keys()]) this.take(id)?.reject(new Error(message));
  }
}
