import { LazyOverlayMount, useLatched } from "@velmora/ui";
import type { ReactNode } from "react";
import type { DialogProps } from "../../dialogs/dialogProps";
import type { EditorProps } from "../editorProps";
import type { EditorOverlay } from "../state/editorState";

interface MountProps<Subject> {
  screen: EditorProps;
  /** What the dialog is about. It is open while there is one, and keeps the last as it leaves. */
  subject: Subject | null | undefined;
  /** The state that closing clears. */
  clears?: "overlay" | "relationId" | "selectedGroup" | "stage";
  children: (dialog: DialogProps, subject: Subject) => ReactNode;
}

export function DialogMount<Subject>({
  screen,
  subject,
  clears = "overlay",
  children,
}: MountProps<Subject>) {
  const { editor, frame } = screen;
  const { dialogActions: actions, reducedMotion } = screen.now;
  const shown = useLatched(subject);
  const visible = Boolean(subject);
  const onClose = () => {
    // A dialog that is leaving must not close the one that has taken its place.
    if (visible) editor.set({ [clears]: null });
  };
  return (
    <LazyOverlayMount visible={visible}>
      {() => shown && children({ visible, frame, actions, reducedMotion, onClose }, shown)}
    </LazyOverlayMount>
  );
}

/** The open overlay, when it is of one of these kinds. */
export function overlayOf<Kind extends EditorOverlay["kind"]>(
  { now }: EditorProps,
  ...kinds: Kind[]
) {
  const isWanted = (overlay: EditorOverlay): overlay is EditorOverlay & { kind: Kind } =>
    kinds.some((kind) => kind === overlay.kind);
  return now.overlay && isWanted(now.overlay) ? now.overlay : null;
}
