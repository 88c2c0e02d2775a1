import type { CloudAccount, CommittedEdit, Core } from "@velmora/model";
import { isDeviceNavigatorOnline } from "@velmora/platform/online";
import { isSyncBookkeepingUnread } from "@velmora/storage";
import { isReadyToSync } from "../sync/pass";
import { LiveSession } from "./LiveSession";

/** Keeps one live session for as long as a valid sign-in and a ready library allow it. */
export class LiveSync {
  private readonly core: Core;
  private session: LiveSession | undefined;
  private liveChannelKey: string | undefined;
  private presenceNodeId: string | null = null;

  constructor(core: Core) {
    this.core = core;
    core.on("modelChanged", () => {
      this.ensureLiveSyncChannel();
      this.session?.followOpenDocument();
    });
    core.on("documentTransferred", (id) => this.session?.transferred(id));
    core.on("foregroundChanged", () => this.followDevice());
    core.on("onlineChanged", () => this.followDevice());
    core.on("unmounted", () => this.ensureLiveSyncChannel());
  }

  get isCatalogWatchLive(): boolean {
    return this.session?.liveChannel.isCatalogWatchLive() ?? false;
  }

  /** Schedules the live push of an edit. False when it has to go with a pass. */
  carry({ reply: { document }, kind }: CommittedEdit): boolean {
    const { session } = this;
    if (!document || !session?.liveChannel.canPushDocument(document.id)) return false;
    session.pusher.scheduleLiveDeltaPush(document.id, kind);
    return true;
  }

  reportActiveNode(nodeId: string | null): void {
    this.presenceNodeId = nodeId?.trim() || null;
    this.session?.presence.announce();
  }

  private get liveAccount(): CloudAccount | null {
    const { authExpired, accountSession } = this.core.sync;
    return isReadyToSync(this.core) && !authExpired && !isSyncBookkeepingUnread()
      ? accountSession
      : null;
  }

  private ensureLiveSyncChannel(): void {
    const account = this.liveAccount;
    const key = account ? [account.apiBase, account.accountId, account.token].join("|") : undefined;
    if (key === this.liveChannelKey) return;

    // Disposing changes the model, which calls this again: by then the new state must stand.
    const replaced = this.session;
    this.liveChannelKey = key;
    this.session = account
      ? new LiveSession(this.core, account, () => this.presenceNodeId)
      : undefined;
    replaced?.dispose();
    this.session?.followOpenDocument();
    this.followDevice();
  }

  private followDevice(): void {
    const channel = this.session?.liveChannel;
    channel?.setActive(this.core.appInForeground && isDeviceNavigatorOnline());
    channel?.reconnectNow();
  }
}
