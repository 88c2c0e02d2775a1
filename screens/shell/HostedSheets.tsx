import { SettingsModal } from "@/device/settings/SettingsModal";
import { StageGuestScreens } from "./StageGuestScreens";
import type { HostedProps } from "./useShell";

/** The sheets that may open over either screen. */
export function HostedSheets({ shell, state, ...sheet }: HostedProps) {
  // The sheet goes with the backup, so the library tells how the restore went.
  const dropBackup = (libraryNotice = state.libraryNotice) =>
    shell.set({ pendingEncryptedBackupJson: null, libraryNotice });
  return (
    <>
      {state.pendingEncryptedBackupJson !== null && (
        <SettingsModal
          {...sheet}
          visible
          initialTab="storage"
          pendingEncryptedBackupJson={state.pendingEncryptedBackupJson}
          onClearPendingEncryptedBackup={dropBackup}
          onClose={() => dropBackup()}
        />
      )}
      <StageGuestScreens {...sheet} shell={shell} state={state} />
    </>
  );
}
