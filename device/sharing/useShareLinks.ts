import { needsSignIn } from "@velmora/model";
import { shareText } from "@velmora/platform/textShare";
import { useEffect, useEffectEvent, useState } from "react";
import { accountKey } from "@/cloud/account/sheetContext";
import { type ExportAndShareDialog, isInCloud, listedRole } from "./dialogContext";

/** The document's public links that still work, and the ways to add and revoke one. */
export function useShareLinks(dialog: ExportAndShareDialog) {
  const { model, actions, messages, runner, documentId, documentTitle } = dialog;
  const { refreshShareLinks } = actions;
  const { setError, setNotice } = messages;
  const [revokingId, setRevokingId] = useState<string | null>(null);
  const shown = dialog.visible && dialog.mode === "share" && !needsSignIn(model);
  const listingFor = shown ? accountKey(model) : "";
  // A refusal is to be expected for a map that the service does not hold, or for somebody else's.
  const reportListingFailure = useEffectEvent((message: string) => {
    if (isInCloud(dialog) && listedRole(dialog) === "owner") setError(message);
  });

  useEffect(() => {
    if (!listingFor) return;
    let current = true;
    void refreshShareLinks(documentId).then((result) => {
      if (current && !result.ok) reportListingFailure(result.message);
    });
    return () => {
      current = false;
    };
  }, [listingFor, documentId, refreshShareLinks]);

  /** The address stays on screen, so a share sheet that does not open is no failure. */
  const handOver = (message: string) => shareText(documentTitle, message).catch(() => {});

  async function sync(): Promise<void> {
    const synced = await runner.runOp(() => actions.syncDocumentToCloud(documentId));
    if (synced) setNotice("已同步最新内容到云端。");
  }

  const create = () =>
    runner.runOp(async () => {
      const result = await actions.createShareLink(documentId);
      if (result.ok) {
        setNotice("已生成只读分享链接。");
        setError(result.message ?? "");
        await handOver(`${documentTitle}\n${result.url}`);
      }
      return result;
    });

  async function revoke(linkId: string): Promise<void> {
    setRevokingId(null);
    messages.clear();
    const { message } = await actions.revokeShareLink(linkId, documentId);
    if (message) setError(message);
  }

  const known = model.shareLinksDocumentId === documentId ? model.shareLinks : [];
  const links = known.filter(({ revokedAt }) => !revokedAt);
  return { links, revokingId, setRevokingId, sync, create, revoke, handOver };
}

export type ShareLinks = ReturnType<typeof useShareLinks>;
