import type { AppActions, AppModel } from "@velmora/model";
import type { PresentationFrame } from "@velmora/ui";

/** What the library gives each of its application sheets. */
export interface LibrarySheetProps {
  visible: boolean;
  model: AppModel;
  actions: AppActions;
  frame: PresentationFrame;
  reducedMotion: boolean;
  onClose: () => void;
}
