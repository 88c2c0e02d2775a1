// What the cells of a table ask for. u runs from level to level and v from sibling to sibling.
import { type Axes, sizeAlong } from "../axes";
import { labelSize } from "../groupFrames";
import type { Level, Measure, Topic } from "../topic";

/** Around a diagram that stands inside a cell, and around the label of a group. */
const MARGIN = 12;

/** The measure of the cells under a topic. One that holds a diagram has none. */
export const cellsUnder = (topic: Topic) => (topic.standsApart ? undefined : topic.measure);

function contentSize(topic: Topic) {
  if (!topic.standsApart) return topic;
  return { width: topic.extent.width + 2 * MARGIN, height: topic.extent.height + 2 * MARGIN };
}

export const sumOf = (spans: readonly number[]) => spans.reduce((sum, span) => sum + span, 0);

/** The greater of the two at every level. Where only one goes on, its levels are shared. */
function widest(a: Level | undefined, b: Level | undefined): Level | undefined {
  const pairs: [Level, Level][] = [];
  let [one, other] = [a, b];
  for (; one && other; [one, other] = [one.deeper, other.deeper]) pairs.push([one, other]);
  return pairs.reduceRight<Level | undefined>(
    (deeper, [first, second]) => ({
      size: Math.max(first.size, second.size),
      need: Math.max(first.need, second.need),
      deeper,
    }),
    one ?? other,
  );
}

/** Measures a topic's children, each of which has measured its own. */
export function measureCells({ children, runs }: Topic, axes: Axes): Measure {
  const levels: Level = { size: 0, need: 0, deeper: undefined };
  const spans = children.map((child) => {
    const content = contentSize(child);
    const under = cellsUnder(child);
    levels.need = Math.max(levels.need, sizeAlong(content, axes.flow));
    if (!under) return sizeAlong(content, axes.order);
    levels.size = Math.max(levels.size, sizeAlong(content, axes.flow));
    levels.deeper = widest(levels.deeper, under.levels);
    return Math.max(sizeAlong(content, axes.order), sumOf(under.spans));
  });
  // Each run of children is at least as wide as its label.
  for (const run of runs) {
    const span = sumOf(spans.slice(run.first, run.last + 1));
    const lacking = sizeAlong(labelSize(run), axes.order) + MARGIN - span;
    if (lacking > 0) spans[run.first] = (spans[run.first] ?? 0) + lacking;
  }
  return { spans, levels, tiled: undefined };
}

/** Where each level begins, and where the longest row ends. */
export function columnsOf({ levels }: Measure) {
  const starts = [0];
  let end = 0;
  for (let level: Level | undefined = levels; level; level = level.deeper) {
    const start = starts.at(-1) ?? 0;
    end = Math.max(end, start + level.need);
    starts.push(start + level.size);
  }
  return { starts, end };
}
