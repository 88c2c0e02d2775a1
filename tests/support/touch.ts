/*
 * Measures drawn elements and sends touches through a Chrome DevTools session, which needs a
 * Chromium browser. `down` holds the fingers' last positions, so a slide continues from the
 * previous press or slide.
 */
import type { Locator, Page } from "@playwright/test";
import type { Point } from "@velmora/format";

export async function boxOf(element: Locator) {
  const box = await element.boundingBox();
  if (!box) throw new Error(`${element} is not drawn.`);
  return box;
}

export async function centerOf(element: Locator): Promise<Point> {
  const { x, y, width, height } = await boxOf(element);
  return { x: x + width / 2, y: y + height / 2 };
}

/** Real touches, for a page made with `hasTouch`. Each call names all the fingers that are down. */
export async function fingersOn(page: Page) {
  const session = await page.context().newCDPSession(page);
  let down: Point[] = [];
  async function send(type: "touchStart" | "touchMove" | "touchEnd" | "touchCancel", at: Point[]) {
    down = at;
    // The position in the list is the finger's id, so callers must keep the fingers in the same
    // order between calls.
    const touchPoints = at.map(({ x, y }, id) => ({ x, y, id }));
    await session.send("Input.dispatchTouchEvent", { type, touchPoints });
  }
  return {
    press: (...points: Point[]) => send("touchStart", points),
    async slide(targets: Point[], steps = 8) {
      // Dividing the remaining distance by the steps left gives equal moves and ends on the
      // target: from 0 to 80 in 8 steps, the first goes to 10 and the last covers what remains.
      for (let left = steps; left > 0; left--) {
        const next = down.map(({ x, y }, finger) => {
          // A finger without a target stays where it is but is still sent.
          const target = targets[finger] ?? { x, y };
          return { x: x + (target.x - x) / left, y: y + (target.y - y) / left };
        });
        await send("touchMove", next);
      }
    },
    lift: () => send("touchEnd", []),
    cancel: () => send("touchCancel", []),
  };
}
