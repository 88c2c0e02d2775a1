import { subscribeForeground } from "@velmora/platform/foreground";
import { subscribeOnline } from "@velmora/platform/online";
import { publishCloudState } from "@/cloud/sync/cloudState";
import { runAction } from "../pipeline/documentRunner";
import type { Runtime } from "../Runtime";
import type { Hydration } from "./Hydration";

function handleForegroundChange(runtime: Runtime, active: boolean): void {
  // The system may end an application in the background without another word.
  if (!active && runtime.engineReady && runtime.latestModel.document && !runtime.unsavedReply) {
    void runAction(runtime, "snapshot", {});
  }
  runtime.appInForeground = active;
  runtime.emit("foregroundChanged", active);
}

function handleOnlineChange(runtime: Runtime, online: boolean): void {
  if (online !== runtime.latestModel.cloudOnline) {
    publishCloudState(runtime, { cloudOnline: online });
  }
  runtime.emit("onlineChanged", online);
}

/** Starts the loads and follows the device. Returns the function that ends it all. */
export function mountAppLifecycle(runtime: Runtime, hydration: Hydration): () => void {
  runtime.appMounted = true;
  void hydration.loadStartupState();
  void hydration.listStoredRecords();
  runtime.bridge.start();
  runtime.emit("mounted");
  const subscriptions = [
    subscribeForeground((active) => handleForegroundChange(runtime, active)),
    subscribeOnline((online) => handleOnlineChange(runtime, online)),
  ];

  return () => {
    runtime.appMounted = false;
    runtime.emit("unmounted");
    for (const unsubscribe of subscriptions) unsubscribe();
    runtime.bridge.stop();
  };
}
