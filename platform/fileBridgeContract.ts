/** Without a message, the caller words the failure itself. */
export interface FailedAnswer {
  status: "error";
  message?: string;
}

export type Answer<Picked> =
  ({ status: "picked" } & Picked) | { status: "canceled" } | FailedAnswer;

export interface FileRecord {
  fileName?: string;
  bytesBase64: string;
}

export interface PhotoRecord extends FileRecord {
  name?: string;
  mimeType?: string;
  byteLength?: number;
  width?: number;
  height?: number;
}

/** Lets a platform refuse a larger file with this message before it reads it. */
export interface SizeLimit {
  maxBytes: number;
  message: string;
}

export interface OutgoingFile {
  fileName: string;
  mimeType: string;
  text?: string;
  bytesBase64?: string;
}

type ShareAnswer = { status: "shared" | "launched" | "canceled" } | FailedAnswer;

export interface NativeAppVersionInfo {
  versionName: string;
  versionCode: number;
  packageName: string;
}

/** The device's pickers, camera, handed files and sharing. A platform may offer any subset. */
export interface FileBridge {
  pickDocument?(): Promise<Answer<FileRecord>>;
  pickImage?(limit?: SizeLimit): Promise<Answer<FileRecord>>;
  pickImages?(maxCount: number, maxEdge: number): Promise<Answer<{ items: PhotoRecord[] }>>;
  capturePhoto?(maxEdge: number): Promise<Answer<PhotoRecord>>;
  /** What was taken or picked while the system ended our process. It is given once. */
  takeInterruptedPhotos?(maxEdge: number): Promise<Answer<{ items: PhotoRecord[] }>>;
  readInboundFile?(address: string): Promise<Answer<FileRecord>>;
  /** A link or file address that the system handed over and that nobody has taken yet. */
  consumePendingInboundUrl?(): Promise<string | null>;
  getAppVersionInfo?(): Promise<NativeAppVersionInfo>;
  shareFile?(file: OutgoingFile): Promise<ShareAnswer>;
  /** For a text so long that joining it would hold up the thread. */
  shareTextPieces?(file: OutgoingFile, pieces: readonly string[]): Promise<ShareAnswer>;
  triggerSelectionHaptic?(): Promise<void>;
}

export const CANCELED = { status: "canceled" } as const;

export const PHOTO_QUALITY = 0.85;

/** A file crosses the bridge as one text, so a video picked by mistake would exhaust the memory. */
export const MAX_FILE_BYTES = 96 * 1024 * 1024;

export const FILE_TOO_LARGE: FailedAnswer = {
  status: "error",
  message: "所选文件超过 96 MB，无法读取。",
};

/** The system's own errors are English and technical, so they are not passed on to the user. */
export function withoutSystemErrors<Args extends unknown[], Result>(
  method: (...args: Args) => Promise<Result>,
): (...args: Args) => Promise<Result | FailedAnswer> {
  return (...args) => method(...args).catch((): FailedAnswer => ({ status: "error" }));
}
