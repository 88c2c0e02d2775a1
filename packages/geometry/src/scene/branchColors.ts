import { branchPaletteSlot } from "@velmora/format";
import type { MapCanvas } from "./canvas";

/** How many levels below its first-level branch a topic still takes that branch's colour. */
const INHERITED_LEVELS = 40;

/** The colour of a topic's first-level branch. The root and detached trees have none. */
export function branchColorOf(
  { positions, byId }: Pick<MapCanvas, "positions" | "byId">,
  nodeId: string,
  branches: readonly string[],
): string | undefined {
  const rootId = positions[0]?.node.id;
  let node = byId.get(nodeId)?.node;
  for (let steps = 0; node?.parentId && steps <= INHERITED_LEVELS; steps++) {
    if (node.parentId === rootId) return branches[branchPaletteSlot(node.id) - 1];
    node = byId.get(node.parentId)?.node;
  }
  return undefined;
}
