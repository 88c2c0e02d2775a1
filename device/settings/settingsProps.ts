import type { AppActions, AppModel } from "@velmora/model";
import type { PresentationFrame, SettingsTab } from "@velmora/ui";
import type { AndroidAppUpdater } from "../updates/useAndroidAppUpdater";
import type { SettingsState, SettingsStore } from "./SettingsStore";

export interface SettingsModalProps {
  visible: boolean;
  model: AppModel;
  actions: AppActions;
  frame: PresentationFrame;
  reducedMotion?: boolean;
  initialTab?: SettingsTab;
  androidUpdater?: AndroidAppUpdater;
  /** An encrypted backup to ask the password of. */
  pendingEncryptedBackupJson?: string | null;
  /** That backup is done with: given up, or restored with this outcome. */
  onClearPendingEncryptedBackup?: (outcome?: string) => void;
  onOpenAccount?: () => void;
  onClose: () => void;
}

export interface TabProps extends SettingsModalProps {
  state: SettingsState;
  store: SettingsStore;
}
