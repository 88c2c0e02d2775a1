/*
 * Keeps the runtime in step with the device from mount to unmount. Mounting raises the mounted
 * flag, starts the two startup loads and the bridge, then subscribes to foreground and online
 * changes, which the handlers write into the runtime or its cloud state and pass on as events. The
 * returned function undoes this, so the caller has to keep it.
 */
import { subscribeForeground } from "@velmora/platform/foreground";
import { subscribeOnline } from "@velmora/platform/online";
import { publishCloudState } from "@/cloud/sync/cloudState";
import type { AppRuntimeState } from "../AppRuntimeState";
import { runAction } from "../pipeline/documentRunner";
import type { Hydration } from "./Hydration";

function handleForegroundChange(
  runtime: AppRuntimeState,
  hydration: Hydration,
  active: boolean,
): void {
  // The system may end an application in the background without another word.
  if (!active && runtime.engineReady && runtime.latestModel.document && !runtime.unsavedReply) {
    void runAction(runtime, "snapshot", {});
  }
  runtime.appInForeground = active;
  if (active) hydration.handleReturn();
  runtime.emit("foregroundChanged", active);
}

function handleOnlineChange(runtime: AppRuntimeState, online: boolean): void {
  // A repeated report leaves the cloud state alone; the event below still goes out for each
  // report.
  if (online !== runtime.latestModel.cloudOnline) {
    publishCloudState(runtime, { cloudOnline: online });
  }
  runtime.emit("onlineChanged", online);
}

/** Starts the loads and follows the device. Returns the function that ends it all. */
export function mountAppLifecycle(runtime: AppRuntimeState, hydration: Hydration): () => void {
  runtime.appMounted = true;
  void hydration.loadStartupState();
  void hydration.listStoredRecords();
  runtime.bridge.start();
  runtime.emit("mounted");
  const subscriptions = [
    subscribeForeground((active) => handleForegroundChange(runtime, hydration, active)),
    subscribeOnline((online) => handleOnlineChange(runtime, online)),
  ];

  return () => {
    // Lowered before the event, so its listeners already read false.
    runtime.appMounted = false;
    runtime.emit("unmounted");
    for (const unsubscribe of subscriptions) unsubscribe();
    runtime.bridge.stop();
  };
}
