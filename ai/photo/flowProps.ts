import type { AppActions, Outcome, PhotoMindmapSession } from "@velmora/model";
import type { PresentationFrame } from "@velmora/ui";
import type { ReactNode } from "react";

/** What the photo screen gives the body of each stage. */
export interface FlowProps {
  flow: PhotoMindmapSession;
  actions: AppActions;
  frame: PresentationFrame;
  /** The screen's own error, or else the flow's. */
  error: string | undefined;
  /** The way to the account sheet, while an error shows and nobody is signed in. */
  signInButton: ReactNode;
  setError: (text: string) => void;
  /** Clears the error, and shows the operation's failure in its place. */
  run: (operation: () => Outcome) => void;
}
