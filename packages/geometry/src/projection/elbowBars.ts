import { MAP_LAYOUT } from "@velmora/tokens";
import { rectCenter } from "../boxes";
import type { LayoutRect } from "../shapes";

/** An elbow from a parent to a child on its right, as three bars that plain views can draw. */
export function connectionSegments(parent: LayoutRect, child: LayoutRect) {
  const { edgeWidth, parentGap } = MAP_LAYOUT;
  const start = parent.x + parent.width;
  const bend = start + parentGap / 2;
  const [from, to] = [rectCenter(parent).y, rectCenter(child).y];
  const drop = Math.max(edgeWidth, Math.abs(from - to));
  return [
    { left: start, top: from, width: bend - start, height: edgeWidth },
    { left: bend, top: Math.min(from, to), width: edgeWidth, height: drop },
    { left: bend, top: to, width: child.x - bend, height: edgeWidth },
  ];
}
