/*
 * Joins five groups of operations over one core into a single set of actions, and starts the
 * syncing that runs beside them. Automatic sync and the report of the active node share one live
 * instance.
 */
import type { AppActions, Core } from "@velmora/model";
import { LiveSync } from "./live/LiveSync";
import { createAccountOperations } from "./operations/accountOperations";
import { createCloudTrashOperations } from "./operations/cloudTrashOperations";
import { createCloudDocumentOperations } from "./operations/documentOperations";
import { createSharingOperations } from "./operations/sharingOperations";
import { createTrashOperations } from "./operations/trashOperations";
import { followWithAutomaticSync } from "./sync/automaticSync";

/** Sets automatic and live sync to follow the application, and gives what screens may ask of the cloud. */
export function createCloudOperations(core: Core) {
  // Each call makes another live instance and another follower, so one call per core is enough.
  const live = new LiveSync(core);
  followWithAutomaticSync(core, live);
  return {
    ...createAccountOperations(core),
    ...createCloudDocumentOperations(core),
    ...createTrashOperations(core),
    ...createCloudTrashOperations(core),
    ...createSharingOperations(core),
    reportActiveNode: (nodeId) => live.reportActiveNode(nodeId),
  } satisfies Partial<AppActions>;
}
