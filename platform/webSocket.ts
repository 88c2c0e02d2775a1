type Headers = Record<string, string>;

// The third argument is React Native's addition to the standard constructor.
type NativeConstructor = new (
  url: string,
  protocols: string[],
  options: { headers: Headers },
) => WebSocket;

export function createWebSocket(url: string, protocols: string[], headers: Headers): WebSocket {
  const NativeWebSocket: NativeConstructor = WebSocket;
  const socket = new NativeWebSocket(url, protocols, { headers });
  const close = socket.close.bind(socket);
  // Android ignores the closing of a socket that is still connecting, and it would stay open.
  socket.close = (code, reason) => {
    socket.addEventListener("open", () => close(code, reason));
    close(code, reason);
  };
  return socket;
}
