import { DocumentScreen } from "../document/DocumentScreen";
import { HostedPhotoFlow } from "./HostedSheets";
import { LibraryRoute } from "./LibraryRoute";
import { useOpenedDocument } from "./useModel";
import { type PresentationProps, useShell } from "./useShell";

/** The same screens for a host without stack navigation: the editor shows while a document is open. */
export function StacklessPresentation(props: PresentationProps) {
  const { hosted, editor } = useShell(props, () => {});
  const document = useOpenedDocument(props.liveModel);
  return (
    <>
      {document ? (
        <DocumentScreen key={document.id} document={document} {...editor} />
      ) : (
        <LibraryRoute {...hosted} />
      )}
      <HostedPhotoFlow {...hosted} />
    </>
  );
}
