import { useAppPreferences } from "@velmora/storage";
import { useSyncExternalStore } from "react";
import { AccessibilityInfo } from "react-native";
import { createMirror } from "./mirror";

const systemSetting = createMirror<boolean>({
  idle: false,
  watch(publish) {
    AccessibilityInfo.isReduceMotionEnabled().then(publish, () => {});
    const registration = AccessibilityInfo.addEventListener("reduceMotionChanged", publish);
    return () => registration.remove();
  },
});

/** Follows the system's reduce-motion setting alone. */
export const subscribeReduceMotionPreference = systemSetting.subscribe;

/** True when the system or the application's own preference asks for less motion. */
export function useReducedMotionPreference(): boolean {
  const bySystem = useSyncExternalStore(systemSetting.subscribe, systemSetting.get);
  const { motionMode } = useAppPreferences();
  return bySystem || motionMode !== "system";
}
