type Headers = Record<string, string>;

// The third argument is React Native's addition to the standard constructor.
type NativeConstructor = new (
  url: string,
  protocols: string[],
  options: { headers: Headers },
) => WebSocket;

export function createWebSocket(url: string, protocols: string[], headers: Headers): WebSocket {
  const NativeWebSocket: NativeConstructor = WebSocket;
  return new NativeWebSocket(url, protocols, { headers });
}
