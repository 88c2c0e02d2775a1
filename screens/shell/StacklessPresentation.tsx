import { useTextOwner } from "@velmora/storage";
import { DocumentScreen } from "../document/DocumentScreen";
import { HostedPhotoFlow } from "./HostedSheets";
import { LibraryRoute } from "./LibraryRoute";
import { useOpenedDocument } from "./useModel";
import { type PresentationProps, useShell } from "./useShell";

/** The same screens for a host without stack navigation: the editor shows while a document is open. */
export function StacklessPresentation(props: PresentationProps) {
  const { hosted, editor } = useShell(props, () => {});
  const document = useOpenedDocument(props.liveModel);
  const { suffix } = useTextOwner();
  return (
    <>
      {document ? (
        <DocumentScreen key={document.id + suffix} document={document} {...editor} />
      ) : (
        <LibraryRoute {...hosted} />
      )}
      <HostedPhotoFlow {...hosted} />
    </>
  );
}
