import type { AppActions, Outcome, PhotoMindmapSession } from "@velmora/model";
import type { PresentationFrame } from "@velmora/ui";

/** What the photo screen gives the body of each stage. */
export interface FlowProps {
  flow: PhotoMindmapSession;
  actions: AppActions;
  frame: PresentationFrame;
  /** The screen's own error, or else the flow's. */
  error: string | undefined;
  setError: (text: string) => void;
  /** Clears the error, and shows the operation's failure in its place. */
  run: (operation: () => Outcome) => void;
}
