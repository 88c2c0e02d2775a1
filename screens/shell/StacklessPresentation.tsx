import { PhotoMindmapModal } from "@/ai/photo/PhotoMindmapModal";
import { DocumentScreen } from "../document/DocumentScreen";
import { LibraryRoute } from "./LibraryRoute";
import { type PresentationProps, useShell } from "./useShell";

/** The same screens for a host without stack navigation: the editor shows while a document is open. */
export function StacklessPresentation(props: PresentationProps) {
  const { hosted, editor } = useShell(props, () => {});
  const { document } = hosted.model;
  return (
    <>
      {document ? (
        <DocumentScreen key={document.id} document={document} {...editor} />
      ) : (
        <LibraryRoute {...hosted} />
      )}
      <PhotoMindmapModal {...hosted} />
    </>
  );
}
