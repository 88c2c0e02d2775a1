/*
 * Merges the operation sets of the separate areas into one flat `AppActions` object. The sets
 * share the same core, which is how they reach the same model and engine. `retry` is passed in by
 * the caller, and the document set leaves it out of its type.
 */
import type { AppActions, Core } from "@velmora/model";
import { createAiOperations } from "@/ai/operations";
import { createCloudOperations } from "@/cloud/cloudOperations";
import { createBackupOperations } from "@/device/backup/operations";
import { createExportOperations } from "@/device/transfer/exportOperations";
import { createImportOperations } from "@/device/transfer/importOperations";
import { createStageOperations } from "@/stage/operations";
import { createDocumentOperations } from "./documentOperations";
import { createLibraryOperations } from "./libraryOperations";
import { createSheetOperations } from "./sheetOperations";
import { createShelfOperations } from "./shelfOperations";
import { createTopicOperations } from "./topicOperations";

/** Each set is made once. One that must follow the application's life subscribes with `core.on`. */
export function createOperationTable(core: Core, retry: AppActions["retry"]): AppActions {
  // Order decides when two sets share a name: the later spread replaces the earlier method, so
  // names must stay distinct across the sets.
  return {
    retry,
    ...createDocumentOperations(core),
    ...createTopicOperations(core),
    ...createSheetOperations(core),
    ...createLibraryOperations(core),
    ...createShelfOperations(core),
    ...createCloudOperations(core),
    ...createBackupOperations(core),
    ...createImportOperations(core),
    ...createExportOperations(core),
    ...createStageOperations(core),
    ...createAiOperations(core),
  };
}
