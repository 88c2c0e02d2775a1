/*
 * Draws the button that starts a manual check and reads its busy state from the shared snapshot,
 * so a manual check started elsewhere through the same updater shows here too.
 */
import { type PresentationFrame, SheetButton } from "@velmora/ui";
import type { AndroidAppUpdater } from "./useAndroidAppUpdater";

interface CheckButtonProps {
  updater: AndroidAppUpdater;
  frame: PresentationFrame;
  testID: string;
  disabled?: boolean;
  beforeCheck?: () => void;
}

export function CheckButton({ updater, beforeCheck, ...button }: CheckButtonProps) {
  const checking = updater.snapshot.phase === "checking";
  return (
    <SheetButton
      {...button}
      icon="retry"
      label={checking ? "正在检查更新…" : "检查更新"}
      busy={checking}
      onPress={() => {
        beforeCheck?.();
        // The promise can be dropped because the outcome arrives through the snapshot.
        void updater.checkForUpdates(true);
      }}
    />
  );
}
