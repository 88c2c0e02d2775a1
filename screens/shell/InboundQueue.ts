/*
 * Receives links and files from the system, at launch and while the application runs, and turns
 * them into an opened map, a restored backup, a stage link or a message. Both sources feed one
 * queue, which is emptied one entry at a time and only while the library is ready.
 * classifyInboundUrl picks the path of an entry, and the outcome reaches the screens through the
 * shell's state and navigation.
 */
import type { AppActions } from "@velmora/model";
import { readLaunchLink, subscribeToInboundLinks } from "@velmora/platform/inboundLinks";
import { linksIn } from "@/cloud/service/shareAddress";
import { consumePendingNativeInboundUrl, readLocalInboundFile } from "@/device/files";
import { detectInboundBackupPayload } from "@/device/inbound/backupDetection";
import { classifyInboundUrl } from "@/device/inbound/links";
import { navigatingActions } from "./navigatingActions";
import type { Shell } from "./Shell";

/** Android offers us for any text, since links and many files are shared as such. */
const TEXT_REFUSED =
  "不能直接接收分享来的文字：请复制后粘贴到主题、备注或「快速记录」中。可以打开的是脑图文件和澜栖脑图链接。";

/** Links and files that the system hands over. They wait until the library is ready, then take turns. */
export class InboundQueue {
  private readonly inboundQueue: string[] = [];
  private inboundDraining = false;
  /**
   * Only entries marked fromLaunch are compared with this, so the same link tapped again later is
   * opened again.
   */
  private lastLaunchLink: string | null = null;

  constructor(private readonly shell: Shell) {}

  /** Returns the function that stops listening. */
  listen(): () => void {
    let listening = true;
    const takeShared = async (fromLaunch: boolean) => {
      const text = await consumePendingNativeInboundUrl();
      if (!listening || !text) return;
      // Of several links in a shared text, the first that is not ignored is taken and the others
      // are dropped.
      const address = linksIn(text).find((link) => classifyInboundUrl(link).kind !== "ignored");
      if (address) this.enqueueInboundUrl(address, fromLaunch);
      else this.shell.complain(TEXT_REFUSED);
    };
    // A link that arrives while the launch link is read is also what that reading finds.
    let launching = true;
    const takeLaunchLink = async () => {
      // A failed read counts as no link. Without the catch, launching would stay true, and a link
      // tapped twice later would be dropped the second time as a repeat of the launch.
      const link = await readLaunchLink().catch(() => null);
      launching = false;
      if (listening) this.enqueueInboundUrl(link, true);
    };
    void takeLaunchLink();
    void takeShared(true);
    const stopLinks = subscribeToInboundLinks({
      onLink: (url) => this.enqueueInboundUrl(url, launching),
      onPending: () => void takeShared(false),
    });
    // An entry that came too early stays queued; a later change of the model, such as the library
    // becoming ready, starts the drain again.
    const stopModel = this.shell.liveModel.subscribe(() => void this.drainInboundQueue());
    return () => {
      listening = false;
      stopLinks();
      stopModel();
    };
  }

  enqueueInboundUrl(value: string | null, fromLaunch: boolean): void {
    const text = value?.trim();
    // Both launch sources may report the same link.
    if (!text || (fromLaunch && text === this.lastLaunchLink)) return;
    if (fromLaunch) this.lastLaunchLink = text;
    this.inboundQueue.push(text);
    void this.drainInboundQueue();
  }

  private async drainInboundQueue(): Promise<void> {
    // The model can change while an entry is being handled, and every change calls this method.
    // The flag turns such calls away, so that two entries never open maps at the same time.
    if (this.inboundDraining) return;
    this.inboundDraining = true;
    try {
      // The phase is read again before each entry, since it may have changed during the last
      // await.
      while (this.inboundQueue.length > 0 && this.shell.liveModel.get().libraryPhase === "ready") {
        await this.handle(this.inboundQueue.shift());
      }
    } finally {
      this.inboundDraining = false;
    }
  }

  /**
   * Built anew on each use, because shell.actions can be replaced and a kept table would go stale.
   */
  private get actions(): AppActions {
    return navigatingActions(this.shell, this.shell.actions);
  }

  private async handle(text: string | undefined): Promise<void> {
    const link = classifyInboundUrl(text);
    if (link.kind === "file") {
      await this.openFile(link.uri);
    } else if (link.kind === "share") {
      const result = await this.actions.openSharedLink(link.url);
      if (!result.ok)
        return this.shell.complain(result.message || "无法打开分享文档，请核对链接。");
      this.showMap("分享的脑图", result.report?.warnings);
    } else if (link.kind !== "ignored") {
      // Only stored here; StageGuestScreens picks the viewer or the remote control from it.
      this.shell.set({ stageLink: link });
    }
  }

  private async openFile(uri: string): Promise<void> {
    const file = await readLocalInboundFile(uri);
    if (file.status === "canceled") return;
    if (file.status !== "picked") return this.shell.complain(file.message);

    const { encrypted, rawJson } = await detectInboundBackupPayload(
      file.fileName,
      file.bytesBase64,
    );
    // Without rawJson the file is no backup and is imported as a map. An encrypted backup is
    // parked in the state, where HostedSheets opens the settings for it, and a plain one is
    // restored at once.
    if (rawJson === undefined) return this.importFile(file.fileName, file.bytesBase64);
    if (encrypted) return this.shell.set({ pendingEncryptedBackupJson: rawJson });
    const { ok, message } = await this.actions.restoreDeviceBackupFromJson(rawJson);
    if (ok) this.shell.notify(message || "已从备份恢复本机脑图。");
    else this.shell.complain(message || "恢复备份未完成。");
  }

  private async importFile(fileName: string, bytesBase64: string): Promise<void> {
    const result = await this.actions.importFromNativeBytes(fileName, bytesBase64);
    if (!result.ok) return this.shell.complain(result.message || "未能导入所选文件。");
    this.showMap(`“${fileName}”`, result.report.warnings);
  }

  /** No sheet of the import could show the warnings, so the map opens all the same, and shows them. */
  private showMap(name: string, warnings: readonly string[] = []): void {
    const { mapsFromOutside } = this.shell.state.get();
    this.shell.set({ mapsFromOutside: mapsFromOutside + 1, stageJoinVisible: false });
    if (warnings.length === 0) return;
    // After an import with warnings navigatingActions has not navigated, so it is done here, with
    // the notice set first for the editor to find. A clean import has returned above, already
    // navigated.
    this.shell.set({ editorNotice: `${name}已导入，部分细节有调整：${warnings.join("")}` });
    this.shell.navigateToDocument();
  }
}
