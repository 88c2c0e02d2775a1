import type { EngineAction, EngineReply, EngineRequest } from "@velmora/format";
import type { EngineBridge } from "@/app/bridge/EngineBridge";
import { createEngine } from "@/engine/engine";

type Answer = Partial<EngineReply> | undefined;

/** Stands in for the web view: the real engine behind the real bridge, speaking the same texts. */
export class InProcessPage {
  /** Every request so far, of all generations. */
  readonly requests: EngineRequest[] = [];
  /** May delay a request, or answer it in the engine's place. */
  intercept: ((request: EngineRequest) => Answer | Promise<Answer>) | undefined;
  private bridge: EngineBridge | undefined;

  sent(action: EngineAction): unknown[] {
    return this.requests.filter((request) => request.action === action).map((r) => r.payload);
  }

  /** Refuses the action until `intercept` is cleared. */
  refuse(action: EngineAction, message?: string): void {
    this.intercept = (request) => (request.action === action ? { ok: false, message } : undefined);
  }

  /** Loads a fresh, empty engine for the bridge's current generation. */
  load(bridge: EngineBridge): void {
    this.bridge = bridge;
    const engine = createEngine();
    const generation = bridge.engineGeneration;
    const post = (text: string) => bridge.handleEngineMessage(generation, text);
    const window = {
      nativeEngineAnnounceReady: () => {
        queueMicrotask(() => post(JSON.stringify({ event: "ready", version: 1 })));
      },
      nativeEngineRequest: async (request: EngineRequest) => {
        this.requests.push(request);
        const answer = await this.intercept?.(request);
        post(answer ? JSON.stringify({ id: request.id, ...answer }) : await engine.handle(request));
      },
    };
    bridge.engineWebView = { injectJavaScript: (script) => new Function("window", script)(window) };
    bridge.handleLoadEnd(generation);
  }

  reload(): void {
    if (this.bridge) this.load(this.bridge);
  }

  /** The system ends the page's process. */
  crash(): void {
    this.bridge?.handlePageFailure(this.bridge.engineGeneration);
  }
}
