import type { Point } from "@velmora/format";
import { moveRect, moveSegments } from "../layout/rects";
import type { CubicSegment, LayoutRect } from "../shapes";
import { type AutoRouteOptions, type RelationRoute, resolveAutoRelationCubic } from "./autoRoute";
import { type BoxChange, type Boxes, boxChanges, isSameShift } from "./boxChanges";
import { boxesMeetingIndexed } from "./indexQueries";
import { labelSearchAreas, overlapArea, placeRelationLabel } from "./label";
import { type Answers, answersHold, noting } from "./notedObstacles";
import { buildObstacleIndex, type ObstacleIndex } from "./obstacleIndex";
import { obstaclesOf } from "./obstacles";
import type { Link } from "./sheetRouting";

/** Among more changes than this, looking for those near a relation costs as much as routing it. */
const MAX_CHANGES = 200;

interface Kept {
  /** The corner of the relation's first box when this was worked out, and in the latest round. */
  origin: Point;
  latest: Point;
}

interface KeptRoute extends Kept {
  route: RelationRoute;
  answers: Answers;
}

interface KeptLabel extends Kept {
  frame: LayoutRect | null;
}

const difference = (a: Point, b: Point) => ({ x: a.x - b.x, y: a.y - b.y });
const cornerOf = ({ x, y }: Point) => ({ x, y });

/** A text that stays the same when all the boxes move as one. */
function shapeOf(origin: Point, boxes: readonly LayoutRect[]): string {
  const measure = (length: number) => Math.round(length * 1e5);
  return boxes
    .map(({ x, y, width, height }) => [x - origin.x, y - origin.y, width, height].map(measure))
    .join();
}

/**
 * Routes relations and places their labels among the boxes of one layout. It takes over from the
 * round before whatever would come out the same, moved along with the relation's ends.
 */
export class RelationRound {
  private readonly routes = new Map<string, KeptRoute>();
  private readonly labels = new Map<string, KeptLabel>();
  private readonly boxes: Boxes;
  private readonly changes: readonly BoxChange[];
  private readonly before: {
    routes?: ReadonlyMap<string, KeptRoute>;
    labels?: ReadonlyMap<string, KeptLabel>;
  };
  private built: ObstacleIndex | undefined;

  constructor(boxes: Boxes, last?: RelationRound) {
    this.boxes = boxes;
    this.changes = last ? boxChanges(last.boxes, boxes) : [];
    const usable = last && this.changes.length <= MAX_CHANGES;
    this.before = usable ? { routes: last.routes, labels: last.labels } : {};
    if (last?.boxes.positions === boxes.positions) this.built = last.built;
  }

  readonly route = (link: Link, options: AutoRouteOptions): RelationRoute => {
    const { relation, from, to } = link;
    const { occupiedSides, preferredOuterSide, fromSlot, toSlot, laneIndex, minArchApex } = options;
    const ports = [occupiedSides, preferredOuterSide, fromSlot, toSlot, laneIndex];
    // This bound is a place on the canvas, so a route that has one cannot move.
    const bound = minArchApex !== undefined && [minArchApex, from.x, from.y];
    const key = JSON.stringify([relation.id, shapeOf(from, [from, to]), ports, bound]);
    const kept = this.before.routes?.get(key);
    if (kept && this.routeHolds(kept, link)) {
      this.routes.set(key, { ...kept, latest: cornerOf(from) });
      const [cubic = kept.route.cubic] = moveSegments(
        [kept.route.cubic],
        difference(from, kept.origin),
      );
      return { ...kept.route, cubic };
    }
    const obstacles = noting(this.obstaclesAround(link));
    const route = resolveAutoRelationCubic(from, to, obstacles, options);
    const origin = cornerOf(from);
    this.routes.set(key, { origin, latest: origin, route, answers: obstacles.answers });
    return route;
  };

  /** `labels` are the frames that were placed before this one. */
  label(link: Link, text: string, cubic: CubicSegment, labels: readonly LayoutRect[]) {
    const { relation, from, to } = link;
    const areas = labelSearchAreas(text, cubic);
    if (areas.length === 0) return null;
    const isNear = (box: LayoutRect) => areas.some((area) => overlapArea(box, area) > 0);
    const occupied = labels.filter(isNear);
    const key = `${relation.id} ${shapeOf(from, [from, to, ...areas, ...occupied])}`;
    const latest = cornerOf(from);
    let kept = this.before.labels?.get(key);
    if (!kept || this.disturbances(kept, from, from).some(isNear)) {
      const nodes = boxesMeetingIndexed(this.index, areas);
      const frame = placeRelationLabel(from, to, text, { nodes, occupied, cubic });
      kept = { origin: latest, latest, frame };
    }
    this.labels.set(key, { ...kept, latest });
    return kept.frame && moveRect(kept.frame, difference(from, kept.origin));
  }

  private get index(): ObstacleIndex {
    this.built ??= buildObstacleIndex(this.boxes.positions);
    return this.built;
  }

  private obstaclesAround({ from, to }: Link) {
    return obstaclesOf(from, to, this.boxes.positions, this.index);
  }

  private routeHolds(kept: KeptRoute, link: Link): boolean {
    const disturbed = this.disturbances(kept, link.from, kept.origin);
    if (disturbed.length === 0) return true;
    const moved = difference(link.from, kept.origin);
    const { score = Number.POSITIVE_INFINITY } = kept.route;
    return answersHold(kept.answers, this.obstaclesAround(link), { moved, disturbed, score });
  }

  /** The old and new places of the boxes that did not move with a relation, as if it stood at `seenFrom`. */
  private disturbances({ latest }: Kept, now: Point, seenFrom: Point): LayoutRect[] {
    const { x, y } = difference(now, latest);
    const places: LayoutRect[] = [];
    for (const { before, after, shift } of this.changes) {
      if (shift && isSameShift(shift, x, y)) continue;
      if (before) places.push(moveRect(before, difference(seenFrom, latest)));
      if (after) places.push(moveRect(after, difference(seenFrom, now)));
    }
    return places;
  }
}
