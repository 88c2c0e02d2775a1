/*
 * Assembles the stage and casting actions around a single `CurrentStage`, which editing, casting
 * and export share; picking a picture needs just the core.
 */
import {
  type CastingActions,
  type Core,
  reportingFailure,
  type StageActions,
} from "@velmora/model";
import { CurrentStage } from "./CurrentStage";
import { createCastingOperations } from "./casting";
import { createEditingOperations } from "./editing";
import { exportStageFile } from "./exporting";
import { pickAndRegisterStageImage } from "./images";

export function createStageOperations(core: Core): StageActions & CastingActions {
  const current = new CurrentStage(core);
  return {
    ...createEditingOperations(current),
    ...createCastingOperations(current),
    exportStageFile: (format, audienceBuild) =>
      current.queued(() => exportStageFile(current, format, audienceBuild)),
    // Stays outside `current.queued`, so an open file picker does not occupy that queue.
    pickAndRegisterStageImage: () => reportingFailure(() => pickAndRegisterStageImage(core)),
  };
}
