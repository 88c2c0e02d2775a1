/*
 * Hosts the modals that can lie over the library or the editor: the photo flow, the restore of an
 * encrypted backup, and the guest screens of a live presentation. State alone opens them. A backup
 * or stage link put into the shell's state brings up its sheet, and clearing that field takes the
 * sheet away again.
 */
import { Frozen } from "@velmora/ui";
import { PhotoMindmapModal } from "@/ai/photo/PhotoMindmapModal";
import { SettingsModal } from "@/device/settings/SettingsModal";
import { StageGuestScreens } from "./StageGuestScreens";
import { useModel } from "./useModel";
import type { HostedProps } from "./useShell";

export function HostedPhotoFlow({ liveModel, actions, frame, reducedMotion }: HostedProps) {
  const model = useModel(liveModel);
  return (
    <Frozen when={!model.aiState.photoSession?.active}>
      <PhotoMindmapModal
        model={model}
        actions={actions}
        frame={frame}
        reducedMotion={reducedMotion}
      />
    </Frozen>
  );
}

/** The sheets that may open over either screen. */
export function HostedSheets(props: HostedProps) {
  const { shell, state, liveModel, ...sheet } = props;
  const model = useModel(liveModel);
  // The sheet goes with the backup, so the library tells how the restore went.
  const dropBackup = (libraryNotice = state.libraryNotice) =>
    shell.set({ pendingEncryptedBackupJson: null, libraryNotice });
  // Closing by onClose passes no notice, so dropBackup writes back the one already shown; only
  // onClearPendingEncryptedBackup can hand over a new text.
  return (
    <>
      {state.pendingEncryptedBackupJson !== null && (
        <SettingsModal
          {...sheet}
          model={model}
          visible
          initialTab="storage"
          pendingEncryptedBackupJson={state.pendingEncryptedBackupJson}
          onClearPendingEncryptedBackup={dropBackup}
          onClose={() => dropBackup()}
        />
      )}
      <Frozen when={!state.stageJoinVisible && !state.stageLink}>
        <StageGuestScreens {...props} cloudApiBase={model.cloudApiBase} />
      </Frozen>
    </>
  );
}
