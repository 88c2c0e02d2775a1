/** A browser cannot set handshake headers: here a credential has to travel in a subprotocol. */
export function createWebSocket(url: string, protocols: string[]): WebSocket {
  return new WebSocket(url, protocols);
}
