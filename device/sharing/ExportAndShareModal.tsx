/*
 * Hosts one dialog with two modes, exporting a file and sharing through the cloud. It gathers its
 * props, the mode, the messages and one operation runner into a dialog object, which the preview,
 * link and member hooks receive and the panes draw from. Because messages and runner are shared,
 * an outcome appears in the same place whichever part produced it.
 */
import { canReachCloud } from "@velmora/model";
import { SegmentedControl, SheetShell, useMessages, useOperationRunner } from "@velmora/ui";
import { useState } from "react";
import { useRegainedAccess } from "@/cloud/account/useRegainedAccess";
import type { ExportAndShareProps } from "./dialogContext";
import { ExportPane } from "./ExportPane";
import { MembersCard } from "./MembersCard";
import { ShareLinksCard } from "./ShareLinksCard";
import { useExportPreview } from "./useExportPreview";
import { useMembers } from "./useMembers";
import { useShareLinks } from "./useShareLinks";

const MODES = [
  { id: "export", label: "导出文件" },
  { id: "share", label: "分享与协作" },
] as const;

/** Turns one document into a file, or shares it through the cloud. */
export function ExportAndShareModal(props: ExportAndShareProps) {
  const { visible, initialMode = "export", model, frame } = props;
  const messages = useMessages();
  const [mode, setMode] = useState(initialMode);
  useRegainedAccess(canReachCloud(model), messages.error, () => messages.setError(""));
  // Messages belong to the mode that produced them, so a switch clears them along with changing
  // the mode.
  const chooseMode = (chosen: typeof mode) => {
    setMode(chosen);
    messages.clear();
  };

  // Taken while rendering: an effect would let the former mode start its requests first.
  const requestedMode = visible ? initialMode : null;
  // A closed dialog counts as null, so each opening is a change even when the same mode is
  // requested. Open with "export", switch to "share" and close: the value becomes null and the
  // mode stays, so the content does not change while closing. On reopening, "export" differs from
  // null and is chosen again.
  const [takenMode, setTakenMode] = useState(requestedMode);
  if (requestedMode !== takenMode) {
    setTakenMode(requestedMode);
    if (requestedMode) chooseMode(requestedMode);
  }

  // The hooks below run in both modes, since React requires the same hooks on each render. The
  // mode travels in this object so that they can tell which one is showing.
  const dialog = { ...props, mode, messages, runner: useOperationRunner(messages) };
  const preview = useExportPreview(dialog);
  const sharing = useShareLinks(dialog);
  const team = useMembers(dialog);

  return (
    <SheetShell
      visible={visible}
      frame={frame}
      reducedMotion={props.reducedMotion}
      onClose={props.onClose}
      testID="jor-export-share-modal"
      widePresentation="dialog"
      wideMaxWidth={580}
      title={mode === "export" ? "导出文件备份" : "分享与协作"}
      subtitle={props.documentTitle || "未命名文档"}
      messages={messages}
      headerExtra={
        <SegmentedControl
          frame={frame}
          options={MODES}
          value={mode}
          onChange={chooseMode}
          testIDPrefix="jor-export-mode-"
        />
      }
    >
      {mode === "export" ? (
        <ExportPane dialog={dialog} preview={preview} />
      ) : (
        <>
          <ShareLinksCard dialog={dialog} sharing={sharing} />
          {model.cloudAccount && <MembersCard frame={frame} team={team} />}
        </>
      )}
    </SheetShell>
  );
}
