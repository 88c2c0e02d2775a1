import { vi } from "vitest";

/** A WebSocket whose server side is played by the test, for orders of events and for fake time. */
export class ScriptedSocket {
  static readonly created: ScriptedSocket[] = [];
  readonly url: string;
  readonly protocols: string[];
  readonly sent: Record<string, unknown>[] = [];
  closed = false;
  readyState = 0;
  onopen: (() => void) | null = null;
  onmessage: ((event: { data: string }) => void) | null = null;
  onerror: (() => void) | null = null;
  onclose: ((event: { code: number }) => void) | null = null;

  /** Puts this class in the platform's place. */
  static install(): void {
    ScriptedSocket.created.length = 0;
    vi.stubGlobal("WebSocket", ScriptedSocket);
  }

  static get latest(): ScriptedSocket {
    const socket = ScriptedSocket.created.at(-1);
    if (!socket) throw new Error("No socket was opened.");
    return socket;
  }

  constructor(url: string, protocols: string[]) {
    this.url = url;
    this.protocols = protocols;
    ScriptedSocket.created.push(this);
  }

  open(): void {
    this.readyState = 1;
    this.onopen?.();
  }

  send(text: string): void {
    this.sent.push(JSON.parse(text));
  }

  close(): void {
    this.closed = true;
  }

  /** Delivers a frame and, under fake timers, lets the client deal with it. */
  async receive(frame: object | string): Promise<void> {
    this.onmessage?.({ data: typeof frame === "string" ? frame : JSON.stringify(frame) });
    await vi.advanceTimersByTimeAsync(0);
  }
}
