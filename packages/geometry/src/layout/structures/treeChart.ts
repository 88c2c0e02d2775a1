import { along, pointAt, readingAxes } from "../axes";
import {
  alternate,
  clustersOf,
  hangCluster,
  hangColumn,
  moveCluster,
  portOf,
  setFoot,
} from "../stack";
import type { Structure } from "../topic";

/** From the stem to the topics on it. */
const TWIG = 24;
/** Inside a list the stem stays near the start of a wide topic, to keep the indent small. */
const STEM_INSET = 56;
/** The least step down the trunk from a twig on one side to the next on the other. */
const STAGGER = 40;

type Across = "right" | "left";

function list(side: Across, flow: "down" | "up", stemInset: number, inner?: Structure): Structure {
  const axes = readingAxes(side);
  const structure: Structure = {
    flow,
    handDown: () => () => inner ?? structure,
    arrange(topic, gap) {
      const { rows, length } = hangColumn(topic, "stem", axes, gap.y / 2);
      const stem = Math.min(0, stemInset - topic.width / 2);
      const column = stem + TWIG + rows.reduce((most, { u0 }) => Math.max(most, -u0), 0);
      const edge = topic.height / 2;
      const top = flow === "down" ? edge + gap.y : -edge - gap.y - length;
      for (const { cluster } of rows) moveCluster(cluster, pointAt(axes, column, top));
      const foot = pointAt(axes, stem, flow === "down" ? edge : -edge);
      for (const child of topic.children) setFoot(child, foot);
    },
  };
  return structure;
}

/** An indented list on a stem from the middle of its head. It reads downwards even above it. */
export function treeChart(side: Across, flow: "down" | "up" = "down"): Structure {
  return list(side, flow, Number.POSITIVE_INFINITY, list(side, "down", STEM_INSET));
}

/** Lists on both sides of one trunk, in turn. */
export function twoSidedTreeChart(): Structure {
  const lists = {
    right: list("right", "down", STEM_INSET),
    left: list("left", "down", STEM_INSET),
  };
  return {
    flow: "down",
    handDown: (branch) => alternate(branch, lists.right, lists.left),
    arrange(topic, gap) {
      const top = topic.height / 2 + gap.y;
      const free = { right: top, left: top };
      let lastTwig = Number.NEGATIVE_INFINITY;
      clustersOf(topic).forEach((cluster, turn) => {
        const side = turn % 2 === 0 ? "right" : "left";
        const axes = readingAxes(side);
        const box = hangCluster(cluster, "stem", axes, gap.y);
        const twig = along(portOf(cluster.members[0]), "down");
        const v = Math.max(free[side] - box.v0, lastTwig + STAGGER - twig);
        moveCluster(cluster, pointAt(axes, TWIG - box.u0, v));
        free[side] = v + box.v1 + gap.y;
        for (const member of cluster.members) {
          setFoot(member, { x: 0, y: topic.height / 2 });
          lastTwig = portOf(member).y;
        }
      });
    },
  };
}
