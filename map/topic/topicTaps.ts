import type { DocumentNode } from "@velmora/format";
import type { DocumentViewInputs, NodeHandler } from "../documentViewInputs";

const LONG_PRESS_MS = 380;

/** Holding a topic, by whichever of its parts: those with a press of their own would keep it. */
export const holding = (node: DocumentNode, onHold: NodeHandler) => ({
  delayLongPress: LONG_PRESS_MS,
  onLongPress: () => onHold(node),
});

/** Hands a tap to relation drawing or to multi-selection, and tells whether one of them took it. */
export function tapInMode(inputs: DocumentViewInputs, node: DocumentNode): boolean {
  if (inputs.connectingFromId && inputs.onCompleteConnect) inputs.onCompleteConnect(node.id);
  else if (inputs.multiSelectActive && inputs.onToggleMultiSelect) inputs.onToggleMultiSelect(node);
  else return false;
  return true;
}

/** The press of a chip on a topic. While topics are being picked, the chip is a part of its topic. */
export function chipPress<Rest extends unknown[]>(
  latest: () => DocumentViewInputs,
  onTopicPress: (node: DocumentNode) => void,
  act: (node: DocumentNode, ...rest: Rest) => void,
) {
  return (node: DocumentNode, ...rest: Rest) => {
    const { connectingFromId, multiSelectActive } = latest();
    if (connectingFromId || multiSelectActive) onTopicPress(node);
    else act(node, ...rest);
  };
}
