import type { AppActions } from "@velmora/model";
import type { PresentationFrame } from "@velmora/ui";

/** What the document screen gives each of its dialogs. */
export interface DialogProps {
  visible: boolean;
  actions: AppActions;
  frame: PresentationFrame;
  reducedMotion?: boolean;
  onClose: () => void;
}
