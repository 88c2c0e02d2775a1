export function createWebSocket(
  url: string,
  protocols: string[],
  headers: Record<string, string>,
): WebSocket {
  return new WebSocket(url, protocols, { headers });
}
