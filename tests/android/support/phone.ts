// What the fakes of the native modules keep, and what a test can put in their way.
import type { DocumentPickerAsset } from "expo-document-picker";
import type { ImagePickerAsset } from "expo-image-picker";
import { MemoryStore } from "../../support/memoryStore";

interface Contents {
  /** What the user will choose next. With nothing there, the user cancels. */
  documents: Partial<DocumentPickerAsset>[];
  photos: Partial<ImagePickerAsset>[];
  /** What was chosen while the system ended the process. */
  pendingPhotos: Partial<ImagePickerAsset>[];
  /** What another application has shared to us, and the addresses of what we have shared. */
  sharedIn: { value: string }[];
  sharedOut: string[];
}

const empty = (): Contents => ({
  documents: [],
  photos: [],
  pendingPhotos: [],
  sharedIn: [],
  sharedOut: [],
});

export const phone = {
  database: new MemoryStore(),
  secrets: new Map<string, string>(),
  ...empty(),
  reset(): void {
    phone.database.reset();
    phone.secrets.clear();
    Object.assign(phone, empty());
  },
};
