// Fakes of the native modules beneath the Android side of the platform layer. Where the real module
// refuses something, so does its fake. Expo brings its own for the file system.
import { jest } from "@jest/globals";
import { node as mockNode } from "./outsideSandbox";
import { phone as mockPhone } from "./phone";

// Babel's Jest plugin lifts these calls above the imports, and lets a factory use outside
// variables only when their names start with mock.
jest.mock("expo-sqlite/kv-store", () => {
  // Can be taken once, because phone.reset empties this store and does not replace it.
  const { database } = mockPhone;
  // True while multiSet writes. Every other call in that time is rejected, as SQLite does with a
  // locked database.
  let inTransaction = false;
  const unlocked = () => {
    if (inTransaction) throw new Error("database is locked");
    return database;
  };
  return {
    Storage: {
      getItem: async (key: string) => unlocked().getItem(key),
      setItem: async (key: string, value: string) => unlocked().setItem(key, value),
      removeItem: async (key: string) => unlocked().removeItem(key),
      getAllKeys: async () => unlocked().getAllKeys(),
      async multiSet(entries: [string, string][]) {
        // The lock is checked before it is taken, so a batch does not block itself, but a second
        // batch begun before the first has ended is refused.
        const writing = unlocked().setItems(entries);
        inTransaction = true;
        // Clears the flag after a failed write too, or each later call would find the database
        // locked.
        await writing.finally(() => {
          inTransaction = false;
        });
      },
    },
  };
});

jest.mock("expo-secure-store", () => {
  const { secrets } = mockPhone;
  // Lets through letters, digits, underscores, dots and hyphens: a.b-1 passes, while a:b, a/b and
  // an empty name throw.
  const checked = (slot: string) => {
    if (!/^[\w.-]+$/.test(slot)) throw new Error(`Invalid key: ${slot}`);
    return slot;
  };
  return {
    getItemAsync: async (slot: string) => secrets.get(checked(slot)) ?? null,
    setItemAsync: async (slot: string, value: string) => secrets.set(checked(slot), value),
    deleteItemAsync: async (slot: string) => secrets.delete(checked(slot)),
  };
});

jest.mock("expo-crypto", () => ({
  CryptoDigestAlgorithm: { SHA256: "SHA-256" },
  // Node does the hashing, so digests are real and agree with those computed outside the sandbox.
  digest: (algorithm: string, bytes: Uint8Array<ArrayBuffer>) =>
    mockNode.crypto.subtle.digest(algorithm, bytes),
  // Called on the crypto object itself, since its methods throw when they are detached from it.
  randomUUID: () => mockNode.crypto.randomUUID(),
  getRandomValues: (bytes: Uint8Array<ArrayBuffer>) => mockNode.crypto.getRandomValues(bytes),
}));

jest.mock("expo-network", () => ({
  getNetworkStateAsync: async () => ({ isConnected: true }),
  // The listener is never called, so the connection stays up throughout.
  addNetworkStateListener: () => ({ remove() {} }),
}));

jest.mock("expo-application", () => ({
  applicationId: "example.velmora.app",
  nativeApplicationVersion: "1.0.0",
  nativeBuildVersion: "1",
  getAndroidId: () => "phone",
}));

jest.mock("expo-sharing", () => ({
  // A copy, so that clearing the list does not empty what the caller already holds.
  getSharedPayloads: () => [...mockPhone.sharedIn],
  clearSharedPayloads: () => mockPhone.sharedIn.splice(0),
  async shareAsync(uri: string) {
    // What java.net.URI takes in a path.
    if (!/^file:\/\/\/[\w\-.!~*'(),;:$&+=@%/]+$/.test(uri)) throw new Error("Illegal character");
    mockPhone.sharedOut.push(uri);
  },
}));

/**
 * Empties the queue in place, so all that is queued answers one pick and the next pick is a
 * cancel.
 */
function mockPick<Asset>(chosen: Asset[]) {
  const assets = chosen.splice(0);
  return assets.length > 0 ? { canceled: false, assets } : { canceled: true, assets: null };
}

jest.mock("expo-document-picker", () => ({
  // The list is looked up on mockPhone at each call, because reset puts new arrays there.
  getDocumentAsync: async () => mockPick(mockPhone.documents),
}));

jest.mock("expo-image-picker", () => ({
  requestCameraPermissionsAsync: async () => ({ granted: true }),
  launchCameraAsync: async () => mockPick(mockPhone.photos),
  launchImageLibraryAsync: async () => mockPick(mockPhone.photos),
  // Null means that no pick was interrupted, which is not the same as a pick that was cancelled.
  getPendingResultAsync: async () =>
    mockPhone.pendingPhotos.length > 0 ? mockPick(mockPhone.pendingPhotos) : null,
}));

jest.mock("expo-image-manipulator", () => {
  const { File } = jest.requireActual<typeof import("expo-file-system")>("expo-file-system");
  const manipulate = (uri: string) => {
    // Returns the file as it was: the base64 is of its own bytes and the size is fixed, whatever
    // changes were asked for.
    const saveAsync = async () => ({
      uri,
      base64: await new File(uri).base64(),
      width: 8,
      height: 8,
    });
    return { renderAsync: async () => ({ saveAsync, release() {} }), release() {} };
  };
  return { ImageManipulator: { manipulate }, SaveFormat: { JPEG: "jpeg" } };
});

// A string used as a component renders a host element of that type, which tests can then look for.
jest.mock("expo-image", () => ({ Image: "ExpoImage" }));

jest.mock("react-native-webview", () => jest.requireActual("./InProcessWebView"));

jest.mock(
  "react-native-safe-area-context",
  () => jest.requireActual<{ default: object }>("react-native-safe-area-context/jest/mock").default,
);
