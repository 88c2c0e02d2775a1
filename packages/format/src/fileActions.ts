import type { ExportPayload, ExportRequest, ImportReport, MarkdownMode } from "./transfer";

export const ENCRYPTED_BACKUP_FORMAT = "velmora-encrypted-backup";
export const WEB_BACKUP_FORMAT = "velmora-device-backup";

/** A picture that came out of an imported file, for the host to store. */
export interface ImportedAsset {
  id: string;
  mimeType?: string;
  bytesBase64: string;
  byteLength?: number;
}

export interface ExportContentPayload extends ExportRequest {
  /** For "pdf" and "png". */
  fontGzBase64?: string;
  /** For "tessun": the document's images by id. */
  assetsMap?: Record<string, { bytesBase64: string; mimeType: string }>;
}

/** The engine actions that read and write files. */
export interface FileActions {
  importContent: {
    /** Carries `text` or `bytesBase64`. */
    payload: {
      text?: string;
      bytesBase64?: string;
      fileName?: string;
      markdownMode?: MarkdownMode;
    };
    extras: { importReport: ImportReport; importedAssets: ImportedAsset[] };
  };
  exportContent: { payload: ExportContentPayload; extras: { exportPayload: ExportPayload } };
  buildPortableDeviceBackup: {
    payload: {
      documentIds: string[];
      assets: { id: string; mimeType: string; bytes: string }[];
      /** Named texts, carried along unread. */
      records: Record<string, string>;
    };
    extras: { portableBackupWebCompatible: boolean; portableBackupJson?: string };
  };
  encryptDeviceBackup: {
    payload: { plaintext: string; password: string };
    extras: { encryptedBackupJson: string };
  };
  decryptDeviceBackup: {
    payload: { encryptedJson: string; password: string };
    extras: { decryptedBackupJson: string };
  };
}
