/*
 * Keeps an export file built ahead for the choices made in the dialog. A choice changes the
 * memoized request, the new request triggers a build, and the result lands in the preview with its
 * payload and readiness. Answers to superseded requests are dropped, so the preview follows the
 * latest choice. Errors and notices go to the dialog's shared messages.
 */
import type {
  ExportFormat,
  ExportPayload,
  ExportRequest,
  ExportScope,
  MarkdownMode,
} from "@velmora/format";
import { useForm } from "@velmora/ui";
import { useEffect, useMemo } from "react";
import type { ExportAndShareDialog } from "./dialogContext";

interface ExportChoices {
  format: ExportFormat;
  scope: ExportScope;
  markdownMode: MarkdownMode;
  includeNotes: boolean;
}

const DEFAULT_CHOICES: ExportChoices = {
  format: "markdown",
  scope: "document",
  markdownMode: "headings",
  includeNotes: true,
};

/**
 * The memo keeps the same object between renders. A fresh one each time would restart the build
 * effect endlessly, as that effect sets state itself.
 */
function useExportRequest(dialog: ExportAndShareDialog, choices: ExportChoices) {
  const { documentId, hasEditorContext, activeSheetId, selectedNodeId } = dialog;
  const { format, scope, markdownMode, includeNotes } = choices;
  // Without an open editor the scope falls back to the whole document, whatever was chosen.
  // Optional keys are left out rather than set to undefined: a PDF request carries neither
  // `markdownMode` nor `includeNotes`.
  return useMemo(
    (): ExportRequest => ({
      id: documentId,
      format,
      scope: hasEditorContext ? scope : "document",
      ...(activeSheetId && { sheetId: activeSheetId }),
      ...(selectedNodeId && { nodeId: selectedNodeId }),
      ...(format === "markdown" && { markdownMode, includeNotes }),
    }),
    [
      documentId,
      format,
      scope,
      hasEditorContext,
      activeSheetId,
      selectedNodeId,
      markdownMode,
      includeNotes,
    ],
  );
}

interface Preview {
  /** The last file that could be built. */
  payload?: ExportPayload;
  /** It is what the choices ask for. After a failure it is another format's, or out of date. */
  isReady: boolean;
  building: boolean;
}

/** Builds the file after every choice, so that its name and omissions are known before it is shared. */
export function useExportPreview(dialog: ExportAndShareDialog) {
  const { exportDocument } = dialog.actions;
  const { setError, setNotice } = dialog.messages;
  const choices = useForm(DEFAULT_CHOICES);
  const request = useExportRequest(dialog, choices.values);
  // One document's file must never be offered under another's title.
  const { values: preview, set } = useForm<Preview>(
    { building: false, isReady: false },
    dialog.documentId,
  );
  const wanted = dialog.visible && dialog.mode === "export";

  useEffect(() => {
    if (!wanted) return;
    let current = true;
    // The previous payload stays in place, so `isReady` is what tells whether it may be used.
    set({ building: true, isReady: false });
    setError("");
    void exportDocument(request).then((result) => {
      if (!current) return;
      set({ building: false });
      if (result.ok) set({ payload: result.payload, isReady: true });
      else setError(result.message);
    });
    // Runs on a newer request, on leaving export mode and on closing. The pending answer will be
    // ignored, so `building` has to be reset here.
    return () => {
      current = false;
      set({ building: false });
    };
  }, [wanted, request, exportDocument, set, setError]);

  function choose(choice: Partial<ExportChoices>): void {
    choices.set(choice);
    setNotice("");
  }

  const { payload, isReady, building } = preview;
  // During a rebuild the last known omissions stay on view. After a failure they are hidden, since
  // the payload they belong to is not the file that was asked for.
  const omissions = (isReady || building) && payload?.omissions;
  return { ...choices.values, ...preview, omissions: omissions || [], choose };
}

export type ExportPreview = ReturnType<typeof useExportPreview>;
