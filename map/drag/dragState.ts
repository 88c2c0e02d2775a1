import type { DropPlacement, DropSlot } from "@velmora/geometry";

/** Where a topic would go if it were let go. A slot comes only together with its placement. */
export interface DropEvaluation {
  /** The finger is over one of the topic's own descendants. */
  invalidTarget: boolean;
  slot: DropSlot | null;
  placement: DropPlacement | null;
}

export interface NodeDragState extends DropEvaluation {
  nodeId: string;
  /** Until the finger has moved, letting go opens the topic's menu. */
  moved: boolean;
  /** Those that are shown. */
  descendantCount: number;
}

const HINT_TITLE_LENGTH = 10;

function shortTitle(title: string | undefined): string {
  const characters = [...(title?.trim() || "节点")];
  const ellipsis = characters.length > HINT_TITLE_LENGTH ? "…" : "";
  return characters.slice(0, HINT_TITLE_LENGTH).join("") + ellipsis;
}

/** What letting go would do. */
export function dragHint(
  { moved, invalidTarget, slot }: NodeDragState,
  targetTitle: string | undefined,
  canPlaceFreely: boolean,
): string {
  if (!moved) return "拖动移动节点 · 松手打开菜单";
  if (invalidTarget) return "无法移动到自身子节点下";
  if (!slot) return canPlaceFreely ? "松手自由摆放节点位置" : "拖动至其它节点附近松手移动";
  if (slot.zone !== "inside") return "松手插入到同级位置";
  return `松手设为「${shortTitle(targetTitle)}」的子节点`;
}
