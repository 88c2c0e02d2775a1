/*
 * Plays the device's side of the file bridge in memory: a test queues picks, handed files or a
 * pending URL on `deviceFiles`, and the bridge's methods consume these or record what they were
 * given. The methods look up `deviceFiles` when they are called, so after `resetFileBridge` they
 * use the new object, and one that a test kept from before has no effect.
 */
import type {
  Answer,
  FileBridge,
  FileRecord,
  OutgoingFile,
  PhotoRecord,
} from "../../../platform/fileBridgeContract";

/** The user's side of the pickers and the share panel. */
class DeviceFiles {
  /** What the next pickers answer, oldest first. With nothing here the user cancels. */
  readonly picks: PhotoRecord[] = [];
  readonly handed = new Map<string, FileRecord>();
  readonly shared: OutgoingFile[] = [];
  pendingUrl: string | null = null;
  haptics = 0;

  willPick(fileName: string, content: string | Uint8Array): void {
    this.picks.push({ fileName, bytesBase64: Buffer.from(content).toString("base64") });
  }
}

export let deviceFiles = new DeviceFiles();

async function nextPick(): Promise<Answer<PhotoRecord>> {
  const file = deviceFiles.picks.shift();
  return file ? { status: "picked", ...file } : { status: "canceled" };
}

/**
 * `Required` makes the compiler ask for each optional method too, except `shareTextPieces`, which
 * is absent unless a test passes it to `resetFileBridge`.
 */
const complete: Required<Omit<FileBridge, "shareTextPieces">> = {
  pickDocument: nextPick,
  pickImage: nextPick,
  capturePhoto: nextPick,
  async pickImages(maxCount) {
    // Takes no more than `maxCount` and leaves the rest queued: with three picks and a limit of 2,
    // the next picker gets the third.
    const items = deviceFiles.picks.splice(0, maxCount);
    return items.length > 0 ? { status: "picked", items } : { status: "canceled" };
  },
  async takeInterruptedPhotos() {
    const items = deviceFiles.picks.splice(0);
    return items.length > 0 ? { status: "picked", items } : { status: "canceled" };
  },
  async readInboundFile(address) {
    const file = deviceFiles.handed.get(address);
    return file ? { status: "picked", ...file } : { status: "error" };
  },
  async consumePendingInboundUrl() {
    const url = deviceFiles.pendingUrl;
    deviceFiles.pendingUrl = null;
    return url;
  },
  async getAppVersionInfo() {
    return { versionName: "1.0.0", versionCode: 1, packageName: "example.velmora.app" };
  },
  async shareFile(file) {
    deviceFiles.shared.push(file);
    return { status: "shared" };
  },
  async triggerSelectionHaptic() {
    deviceFiles.haptics++;
  },
};

export let VelmoraFileBridge: FileBridge = { ...complete };

/** Starts afresh, with every method or with only the given ones. */
export function resetFileBridge(methods: FileBridge = complete): void {
  deviceFiles = new DeviceFiles();
  // A copy, so that replacing a method on the current bridge leaves `complete` whole for the next
  // reset.
  VelmoraFileBridge = { ...methods };
}
