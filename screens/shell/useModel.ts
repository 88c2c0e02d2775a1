import type { EngineDocument } from "@velmora/format";
import type { AppModel } from "@velmora/model";
import { useMemo, useSyncExternalStore } from "react";
import type { LiveModel } from "../document/state/Editor";

/** Every edit brings new models, so this belongs as far down as it can stand. */
export function useModel(liveModel: LiveModel): AppModel {
  return useSyncExternalStore(liveModel.subscribe, liveModel.get);
}

/** The open document as it was opened. From there on its editor follows the model by itself. */
export function useOpenedDocument(liveModel: LiveModel): EngineDocument | null {
  const id = useSyncExternalStore(liveModel.subscribe, () => liveModel.get().document?.id);
  return useMemo(() => (id === undefined ? null : liveModel.get().document), [liveModel, id]);
}
