// How the boxes of a sheet differ between two layouts, in a few rectangles however many have moved.
import type { Point } from "@velmora/format";
import { coverRect, emptyHull, type Hull, hullRect, moveRect } from "../layout/rects";
import type { Drawing } from "../projection/types";
import type { LayoutRect } from "../shapes";

export type Boxes = Pick<Drawing, "positions" | "rowOf">;

/** Boxes that moved as one, or that came, went or were resized. */
export interface BoxChange {
  before?: LayoutRect;
  after?: LayoutRect;
  /** Given for those that moved. It is nothing for those that stayed. */
  shift?: Point;
}

/** Sums of the same lengths in another order differ by far less. */
const ROUNDING = 1e-6;

export function isSameShift({ x, y }: Point, dx: number, dy: number): boolean {
  return x - dx < ROUNDING && dx - x < ROUNDING && y - dy < ROUNDING && dy - y < ROUNDING;
}

/** A branch that moves is a run of rows, so each run of one shift makes one change. */
export function boxChanges(before: Boxes, after: Boxes): BoxChange[] {
  const runs: { hull: Hull; shift: Point | undefined }[] = [];
  const stayed = new Uint8Array(before.positions.length);
  let run: (typeof runs)[number] | undefined;
  let row = -1;
  for (const box of after.positions) {
    row = before.positions[row + 1]?.node === box.node ? row + 1 : before.rowOf(box.node.id);
    const old = before.positions[row];
    if (old?.width === box.width && old.height === box.height) {
      stayed[row] = 1;
      const x = box.x - old.x;
      const y = box.y - old.y;
      if (!run?.shift || !isSameShift(run.shift, x, y)) {
        run = { hull: emptyHull(), shift: { x, y } };
        runs.push(run);
      }
    } else if (!run || run.shift) {
      run = { hull: emptyHull(), shift: undefined };
      runs.push(run);
    }
    coverRect(run.hull, box);
  }
  const changes = runs.map(({ hull, shift }): BoxChange => {
    const rect = hullRect(hull);
    return { after: rect, before: shift && moveRect(rect, { x: -shift.x, y: -shift.y }), shift };
  });
  for (let gone = stayed.indexOf(0); gone >= 0; gone = stayed.indexOf(0, gone)) {
    const hull = emptyHull();
    for (; stayed[gone] === 0; gone++) {
      const old = before.positions[gone];
      if (old) coverRect(hull, old);
    }
    changes.push({ before: hullRect(hull) });
  }
  return changes;
}
