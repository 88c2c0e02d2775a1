import { createWebSocket } from "@velmora/platform/webSocket";

const OPEN = 1;

export interface SocketHandlers {
  onOpen(): void;
  onText(text: string): void;
  onError(): void;
  onClose(code?: number): void;
}

export interface Socket {
  /** A socket that is closing takes a text and drops it. */
  isOpen(): boolean;
  /** False when the text could not be handed to the platform. */
  send(text: string): boolean;
  /** No handler is called after this. */
  close(): void;
}

/** Opens a WebSocket to an endpoint of the service. Throws when the platform cannot create one. */
export function openSocket(
  httpUrl: string,
  handlers: SocketHandlers,
  protocols: string[] = [],
  headers: Record<string, string> = {},
): Socket {
  const socket = createWebSocket(httpUrl.replace(/^http/, "ws"), protocols, headers);
  socket.onopen = () => handlers.onOpen();
  socket.onmessage = (event) => handlers.onText(String(event.data));
  socket.onerror = () => handlers.onError();
  socket.onclose = (event) => handlers.onClose(event.code);

  return {
    isOpen: () => socket.readyState === OPEN,
    send: (text) => succeeds(() => socket.send(text)),
    close() {
      socket.onopen = socket.onmessage = socket.onerror = socket.onclose = null;
      succeeds(() => socket.close());
    },
  };
}

function succeeds(call: () => void): boolean {
  try {
    call();
    return true;
  } catch {
    return false;
  }
}
