import type { CloudRole } from "@velmora/model";
import type { Messages, OperationRunner } from "@velmora/ui";
import type { CloudSheetProps } from "@/cloud/account/sheetContext";

type ExportAndShareMode = "export" | "share";

export interface ExportAndShareProps extends CloudSheetProps {
  documentId: string;
  documentTitle: string;
  selectedNodeId?: string;
  activeSheetId?: string;
  /** The document is open, so a sheet or a branch of it can be exported too. */
  hasEditorContext: boolean;
  /** Taken at every opening. */
  initialMode?: ExportAndShareMode;
  onOpenAccount?: () => void;
}

/** What the halves of the dialog have in common. */
export interface ExportAndShareDialog extends ExportAndShareProps {
  mode: ExportAndShareMode;
  messages: Messages;
  runner: OperationRunner;
}

export function isInCloud({ model, documentId }: ExportAndShareProps): boolean {
  const listed = model.cloudDocuments.some(({ id }) => id === documentId);
  return listed || (model.cloudHeldIds?.includes(documentId) ?? false);
}

/** Until the cloud's directory says otherwise, a map is its user's own. */
export function listedRole({ model, documentId }: ExportAndShareProps): CloudRole {
  return model.cloudDocuments.find(({ id }) => id === documentId)?.role ?? "owner";
}
