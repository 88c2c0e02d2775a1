// A sheet that has nothing but a direction: subtrees stacked by their bounding boxes.
import { pointAt, readingAxes, sizeAlong } from "../axes";
import { type Gap, halfAlong, place, type Structure, type Topic } from "../topic";
import type { Side } from "../types";

/** Sets some of a topic's children side by side beyond it, centred on it. */
function stack(parent: Topic, children: readonly Topic[], flow: Side, gap: Gap) {
  const axes = readingAxes(flow);
  const spanOf = ({ extent }: Topic) => sizeAlong(extent, axes.order);
  const column = halfAlong(parent, flow) + gap.x;
  // Half the total span, negated, with the gap after the last child taken off. Spans of 20 and 40
  // with a gap of 10 start at (10 - 80) / 2 = -35 and end at 35.
  let cursor = (gap.y - children.reduce((sum, child) => sum + spanOf(child) + gap.y, 0)) / 2;
  for (const child of children) {
    // Adding half of the child's own size lines up the near edges of siblings of unequal size.
    place(child, pointAt(axes, column + halfAlong(child, flow), cursor + spanOf(child) / 2));
    cursor += spanOf(child) + gap.y;
  }
}

function oneWay(flow: Side): Structure {
  const structure: Structure = {
    flow,
    plain: true,
    // Returns this same object at every depth, which the identity test in `both` relies on.
    handDown: () => () => structure,
    arrange: (topic, gap) => stack(topic, topic.children, flow, gap),
  };
  return structure;
}

const [right, left] = [oneWay("right"), oneWay("left")];

const both: Structure = {
  flow: "right",
  twoSided: true,
  plain: true,
  handDown: () => (index) => (index % 2 === 0 ? right : left),
  arrange(topic, gap) {
    // Puts the right side first, so children 0, 1, 2, 3 become 0, 2, 1, 3. From here on an index
    // no longer tells the side; the structure does.
    topic.children = [right, left].flatMap((side) => {
      const children = topic.children.filter(({ structure }) => structure === side);
      stack(topic, children, side.flow, gap);
      return children;
    });
  },
};

export const PLAIN_STRUCTURES = { right, left, both, down: oneWay("down") };
