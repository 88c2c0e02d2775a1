import { addNetworkStateListener, getNetworkStateAsync, type NetworkState } from "expo-network";

const listeners = new Set<(online: boolean) => void>();
let online = true;

// `isInternetReachable` rests on a probe that many networks block although our service is in reach.
function take({ isConnected = true }: NetworkState): void {
  if (isConnected === online) return;
  online = isConnected;
  for (const listener of [...listeners]) listener(online);
}

addNetworkStateListener(take);
getNetworkStateAsync().then(take, () => undefined);

/** False only when the device is known to be offline. */
export function isDeviceNavigatorOnline(): boolean {
  return online;
}

/** Reports going offline and coming back. Returns the way to stop. */
export function subscribeOnline(listener: (online: boolean) => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}
