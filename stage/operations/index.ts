import {
  type CastingActions,
  type Core,
  reportingFailure,
  type StageActions,
} from "@velmora/model";
import { CurrentStage } from "./CurrentStage";
import { createCastingOperations } from "./casting";
import { createEditingOperations } from "./editing";
import { pickAndRegisterStageImage } from "./images";

export function createStageOperations(core: Core): Partial<StageActions> & CastingActions {
  const current = new CurrentStage(core);
  return {
    ...createEditingOperations(current),
    ...createCastingOperations(current),
    pickAndRegisterStageImage: () => reportingFailure(() => pickAndRegisterStageImage(core)),
  };
}
