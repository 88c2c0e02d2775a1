/*
 * Holds what the import sheet's fields contain, turns the chosen mode into one import operation
 * and runs it. A successful import either closes the sheet or, if it brought warnings, keeps it
 * open with a report. The imported map is then entered by `enterImportedMap`, or closed again if
 * the sheet goes away with the report still showing.
 */
import type { ImportReport, MarkdownMode } from "@velmora/format";
import type { Outcome } from "@velmora/model";
import { useOperationRunner } from "@velmora/ui";
import { useEffect, useState } from "react";
import { Keyboard } from "react-native";
import { hasNativeFilePicker } from "@/device/files";
import type { LibrarySheetProps } from "./sheetProps";
import { useDraft } from "./useDraft";

export type ImportMode = "file" | "text" | "url" | "share";

const DEFAULT_FILE_NAME = "imported.md";

/** The state of the import sheet. Typed texts outlast its closing; an alert or a report does not. */
export function useImportForm({ visible, model, actions, onClose }: LibrarySheetProps) {
  const canPickFile = hasNativeFilePicker();
  const { attempt, busy, error, setError } = useOperationRunner();
  const [mode, setMode] = useState<ImportMode>(canPickFile ? "file" : "text");
  const [fileName, setFileName] = useState(DEFAULT_FILE_NAME);
  const [markdownMode, setMarkdownMode] = useState<MarkdownMode | "auto">("auto");
  const [report, setReport] = useState<ImportReport | null>(null);
  const saved = model.importSavedLate;
  // All three watch the same late save, and only a draft whose trimmed text equals what was saved
  // is emptied.
  const drafts = { text: useDraft(saved), url: useDraft(saved), share: useDraft(saved) };

  // Clearing the report runs this effect again, but that pass stops at the missing report, so the
  // map is closed once.
  useEffect(() => {
    if (visible) return;
    setError("");
    if (!report) return;
    setReport(null);
    // The imported map is open, and nobody will enter it. The library lists it once it is closed.
    void actions.closeDocument();
  }, [visible, report, actions, setError]);

  // Builds the operation without starting it, from the values of the current render. A blank file
  // name becomes the default, and "auto" is passed on as undefined.
  function operationOfMode(): () => Outcome<{ report?: ImportReport }> {
    const { importFromNativeFile, importFromText, importFromUrl, openSharedLink } = actions;
    const markdown = markdownMode === "auto" ? undefined : markdownMode;
    const name = fileName.trim() || DEFAULT_FILE_NAME;
    return {
      file: () => importFromNativeFile(markdown && { markdownMode: markdown }),
      text: () => importFromText(drafts.text.value, name, markdown),
      url: () => importFromUrl(drafts.url.value.trim()),
      share: () => openSharedLink(drafts.share.value.trim()),
    }[mode];
  }

  async function submit() {
    const result = await attempt(operationOfMode());
    if (!result || result.canceled) return;
    // A picked file has no draft to clear.
    if (mode !== "file") drafts[mode].clearIfUnchanged();
    Keyboard.dismiss();
    if (result.report?.warnings.length) setReport(result.report);
    else onClose();
  }

  function enterImportedMap() {
    // The report has to go together with the closing. If it were still set when the sheet turns
    // invisible, the effect above would close the map that is being entered.
    setReport(null);
    onClose();
    if (model.document) void actions.openDocument(model.document.id);
  }

  function selectMode(next: ImportMode) {
    setMode(next);
    // The alert belongs to an attempt in the mode being left.
    setError("");
  }

  return {
    canPickFile,
    busy,
    error,
    mode,
    selectMode,
    fileName,
    setFileName,
    markdownMode,
    setMarkdownMode,
    drafts,
    report,
    submit,
    enterImportedMap,
  };
}
