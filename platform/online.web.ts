/**
 * Reads the browser's own connection flag and passes on its two window events as true or false,
 * keeping no state.
 */
const EVENTS = ["online", "offline"] as const;

export function isDeviceNavigatorOnline(): boolean {
  return navigator.onLine !== false;
}

export function subscribeOnline(listener: (online: boolean) => void): () => void {
  const report = (event: Event) => listener(event.type === "online");
  for (const type of EVENTS) window.addEventListener(type, report);
  return () => {
    for (const type of EVENTS) window.removeEventListener(type, report);
  };
}
