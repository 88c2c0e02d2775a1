import type { DocumentNode } from "@velmora/format";
import type { DocumentViewInputs } from "../documentViewInputs";

export const LONG_PRESS_MS = 380;

/** Hands a tap to relation drawing or to multi-selection, and tells whether one of them took it. */
export function tapInMode(inputs: DocumentViewInputs, node: DocumentNode): boolean {
  if (inputs.connectingFromId && inputs.onCompleteConnect) inputs.onCompleteConnect(node.id);
  else if (inputs.multiSelectActive && inputs.onToggleMultiSelect) inputs.onToggleMultiSelect(node);
  else return false;
  return true;
}
