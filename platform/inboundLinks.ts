import { Linking } from "react-native";

/** What "share to" sends in place of an address. The shared thing itself waits in the file bridge. */
const SHARE_SIGNAL = "tessun://expo-sharing";

export interface InboundListener {
  onLink(url: string): void;
  /** Something waits for the file bridge's `consumePendingInboundUrl`. */
  onPending(): void;
}

/** The link or file address that the application was started with. */
export async function readLaunchLink(): Promise<string | null> {
  const url = await Linking.getInitialURL();
  return url && url !== SHARE_SIGNAL ? url : null;
}

export function subscribeToInboundLinks({ onLink, onPending }: InboundListener): () => void {
  const subscription = Linking.addEventListener("url", ({ url }) =>
    url === SHARE_SIGNAL ? onPending() : onLink(url),
  );
  return () => subscription.remove();
}
