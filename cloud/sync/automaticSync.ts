import { findById } from "@velmora/format";
import type { AppModel, CommittedEdit, Core } from "@velmora/model";
import type { LiveSync } from "../live/LiveSync";
import { AutomaticCloudSyncController } from "./AutomaticCloudSyncController";
import { publishCloudState } from "./cloudState";
import { refreshShownDocument } from "./localCopy";
import { isReadyToSync, runAutomaticSyncPass } from "./pass";
import { pullCloudShelf } from "./shelf";

/** The open map may have been opened offline, or one of its images may have failed to arrive. */
function fetchMissingImages({ latestModel, loadDocumentAssetDataUris }: Core): void {
  const { document, assetDataUris = {} } = latestModel;
  const isMissing = ({ id }: { id: string }) => !Object.hasOwn(assetDataUris, id);
  if (document?.assets.some(isMissing)) void loadDocumentAssetDataUris(document);
}

function createController(core: Core, live: LiveSync) {
  return new AutomaticCloudSyncController({
    canRun: () => isReadyToSync(core) && core.sync.accountSession !== null,
    async runPass(request) {
      const result = await runAutomaticSyncPass(core, request, live.isCatalogWatchLive);
      if (result.status !== "offline") fetchMissingImages(core);
      return result;
    },
    onOnlineStateChange(cloudOnline) {
      if (cloudOnline !== core.latestModel.cloudOnline) publishCloudState(core, { cloudOnline });
    },
  });
}

/** An edit in the library changes another map than the open one, which alone can go live. */
function changesOnlyOpenDocument({ createdIds, changedIds, reply }: CommittedEdit): boolean {
  return createdIds.length === 0 && changedIds.every((id) => id === reply.document?.id);
}

function isViewerOf(model: AppModel, documentId: string): boolean {
  return findById(model.entries, documentId)?.cloudRole === "viewer";
}

/** Ties the automatic passes to the application's life, and sends each edit on its way. */
export function followWithAutomaticSync(core: Core, live: LiveSync): void {
  let controller: AutomaticCloudSyncController | null = null;
  core.on("mounted", () => {
    controller = createController(core, live);
    core.sync.syncController = controller;
    controller.start();
  });
  core.on("unmounted", () => {
    controller?.dispose();
    controller = null;
    core.sync.syncController = null;
  });
  core.on("foregroundChanged", (active) => controller?.setAppActive(active));
  core.on("onlineChanged", (online) =>
    online ? controller?.notifyOnline() : controller?.notifyOffline(),
  );

  core.on("hydrated", () => {
    const account = core.sync.accountSession;
    if (!account) return;
    controller?.requestSync({ immediate: true, forceCatalogRefresh: true, reason: "startup" });
    void pullCloudShelf(core, account);
  });

  core.on("editCommitted", (edit) => {
    if (!core.sync.accountSession || (changesOnlyOpenDocument(edit) && live.carry(edit))) return;
    controller?.requestSync({ immediate: edit.createdIds.length > 0, reason: "edit" });
  });

  // Without this, someone who lost the right to edit would learn it from an edit that goes nowhere.
  core.on("modelChanged", (model, previous) => {
    const id = model.document?.id;
    if (id && id === previous.document?.id && isViewerOf(model, id) !== isViewerOf(previous, id)) {
      void refreshShownDocument(core);
    }
  });
}
