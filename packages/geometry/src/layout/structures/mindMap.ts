import { clustersOf } from "../stack";
import type { Family, Structure } from "../topic";
import { fan, fanOut } from "./fan";

/**
 * Cuts the children in two where the halves differ least in weight. The right is never empty.
 * Heights play no part, so no branch changes sides when another is folded or a title wraps.
 */
function halves<Child extends { weight: number }>(family: Family<Child>) {
  const clusters = clustersOf(family);
  const weights = clusters.map(({ members }) => members.reduce((sum, m) => sum + m.weight, 0));
  let excess = -weights.reduce((sum, weight) => sum + weight, 0);
  let cut = 0;
  for (const weight of weights) {
    if (cut > 0 && Math.abs(excess + 2 * weight) > Math.abs(excess)) break;
    excess += 2 * weight;
    cut++;
  }
  return { right: clusters.slice(0, cut), left: clusters.slice(cut) };
}

/** Branches on both sides, read clockwise: down the right, then up the left. */
export function mindMap(): Structure {
  const [toRight, toLeft] = [fan("right"), fan("left")];
  return {
    flow: "right",
    twoSided: true,
    handDown(branch) {
      const firstLeft = halves(branch).left[0]?.start ?? branch.children.length;
      return (index) => (index < firstLeft ? toRight : toLeft);
    },
    arrange(topic, gap) {
      const { right, left } = halves(topic);
      fanOut(topic, right, "branch", { flow: "right", order: "down" }, gap);
      fanOut(topic, left, "branch", { flow: "left", order: "up" }, gap);
    },
  };
}
