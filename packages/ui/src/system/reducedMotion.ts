import { useAppPreferences } from "@velmora/storage";
import { useSyncExternalStore } from "react";
import { AccessibilityInfo } from "react-native";
import { createMirror } from "./mirror";

const ReduceMotionStore = createMirror<boolean>({
  idle: false,
  watch(publish) {
    AccessibilityInfo.isReduceMotionEnabled().then(publish, () => {});
    const registration = AccessibilityInfo.addEventListener("reduceMotionChanged", publish);
    return () => registration.remove();
  },
});

/** Follows the system's reduce-motion setting alone. */
export const subscribeReduceMotionPreference = ReduceMotionStore.subscribe;

/** True when the system or the application's own preference asks for less motion. */
export function useReducedMotionPreference(): boolean {
  const bySystem = useSyncExternalStore(ReduceMotionStore.subscribe, ReduceMotionStore.get);
  const { motionMode } = useAppPreferences();
  return bySystem || motionMode !== "system";
}
