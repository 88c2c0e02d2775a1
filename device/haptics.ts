import { VelmoraFileBridge } from "@velmora/platform/fileBridge";

export function triggerSelectionFeedback(
  hapticsEnabled: boolean,
  motionMode: "system" | "reduce" | "off" = "system",
): void {
  if (!hapticsEnabled || motionMode === "off") return;
  VelmoraFileBridge.triggerSelectionHaptic?.().catch(() => {});
}
