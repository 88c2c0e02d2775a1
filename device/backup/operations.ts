import { type BackupActions, type Core, reportingFailure } from "@velmora/model";
import { exportDeviceBackup } from "./exportBackup";
import { restoreDeviceBackupFromFile, restoreDeviceBackupFromJsonImpl } from "./restoreBackup";

export function createBackupOperations(core: Core): BackupActions {
  return {
    exportDeviceBackup: (options) => reportingFailure(() => exportDeviceBackup(core, options)),
    restoreDeviceBackupFromFile: (options) =>
      reportingFailure(() => restoreDeviceBackupFromFile(core, options)),
    restoreDeviceBackupFromJson: (text, options) =>
      reportingFailure(() => restoreDeviceBackupFromJsonImpl(core, text, options)),
  };
}
