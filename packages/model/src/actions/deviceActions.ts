/*
 * Types how documents are imported, exported and backed up on a device. An export succeeds with a
 * payload that `shareExportPayload` accepts. A restore can stop for a password and hand back the
 * encrypted text, which then goes with the password into `restoreDeviceBackupFromJson`.
 */
import type { ExportPayload, ExportRequest, ImportReport, MarkdownMode } from "@velmora/format";
import type { ActionFailure, ActionResult, Outcome } from "../actionResult";

export interface ImportOptions {
  markdownMode?: MarkdownMode;
}

type Imported = { report: ImportReport };

export interface TransferActions {
  importFromNativeBytes(
    fileName: string,
    bytesBase64: string,
    options?: ImportOptions,
  ): Outcome<Imported>;
  /** A cancelled pick has no report. */
  importFromNativeFile(options?: ImportOptions): Outcome<Partial<Imported>>;
  importFromText(text: string, fileName?: string, markdownMode?: MarkdownMode): Outcome<Imported>;
  importFromUrl(url: string): Outcome<Imported>;
  exportDocument(request: ExportRequest): Outcome<{ payload: ExportPayload }>;
  shareExportPayload(payload: ExportPayload): Outcome;
  downloadCloudDocumentBackup(documentId?: string): Outcome;
}

export interface BackupOptions {
  password?: string;
}

/** The backup is encrypted: ask for the password and restore this text again. */
export interface PasswordRequired extends ActionFailure {
  requiresPassword: true;
  pendingEncryptedJson: string;
}

/**
 * A missing password also has `ok: false`. Look for `requiresPassword` before treating a failure
 * as final, or the pending text is lost.
 */
export type RestoreResult = ActionResult | PasswordRequired;

export interface BackupActions {
  exportDeviceBackup(options?: BackupOptions): Outcome;
  restoreDeviceBackupFromJson(text: string, options?: BackupOptions): Promise<RestoreResult>;
  restoreDeviceBackupFromFile(options?: BackupOptions): Promise<RestoreResult>;
}
