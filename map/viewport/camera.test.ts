/*
 * Runs the camera's commands, gestures, culling and node drags without a device, on plain cells
 * and with animations that advance only when a test says so. Most tests build a placed camera, act
 * on it, and compare its pose or the reports it sent through a real report receiver. Reading the
 * reports empties them, so each comparison covers what came since the last one. The expected poses
 * follow from a viewport of 400 by 800 unless a test resizes it.
 */
import type { ViewportPose } from "@velmora/geometry";
import { afterEach, describe, expect, it, vi } from "vitest";
import { type Cell, createCamera, poseOf } from "./camera";
import {
  applyGeometry,
  fitContent,
  focusRect,
  followContent,
  keepFitted,
  panToContentPoint,
  restoreViewport,
  revealRect,
  setCullEnabled,
  setDragTargets,
  setEnabled,
  setSafeInsets,
  zoomBy,
  zoomToScale,
} from "./commands";
import {
  cancelNodeDrag,
  dropNode,
  holdNode,
  startNodeDrag,
  stillHolds,
  updateNodeDrag,
} from "./nodeDrag";
import { endPan, endPinch, startPan, turnWheel, updatePan, updatePinch } from "./panAndPinch";
import { createReportReceiver } from "./reportReceiver";

/**
 * The parameter itself is the storage, so a value that is set can be read at once.
 */
function cell<T>(value: T): Cell<T> {
  return {
    get: () => value,
    set: (next) => {
      value = next;
    },
  };
}

const pose = (scale: number, x: number, y: number) => ({ scale, x, y });
const at = (x: number, y: number) => ({ x, y });
const phone = (size: number, height = 800) => ({
  width: 400,
  height,
  contentWidth: size,
  contentHeight: size,
});
const topic = { x: 1000, y: 1000, width: 200, height: 50 };

/** A camera whose animations run when told to. A coast travels for one second at its speed. */
function rig(initialViewport?: ViewportPose) {
  const values = { scale: cell(1), x: cell(0), y: cell(0) };
  const ghost = { x: cell(0), y: cell(0) };
  // At most one animation per axis: a later one for the same axis takes the place of the earlier.
  const running = new Map<keyof ViewportPose, { target: number; done: () => void }>();
  const heard: unknown[][] = [];
  const hear = (name: string) => (report: unknown) => heard.push([name, report]);
  const receiver = createReportReceiver(0.5);
  receiver.connect({
    onViewportChange: hear("pose"),
    onInteractionChange: hear("active"),
    onCullWindowChange: (window) => heard.push(["window", Object.values(window)]),
    onNodeDragStart: hear("start"),
    onNodeDragUpdate: ({ distance }) => heard.push(["update", distance]),
    onNodeDragEnd: hear("drop"),
    onNodeDragCancel: hear("cancel"),
    onNodeHoldTap: hear("tap"),
  });
  // The entry goes before `done` is called, so an animation that `done` starts on the same axis is
  // not deleted with the old one. Cancelling calls `done` as well, but leaves the value where it
  // is.
  const stop = (axis: keyof ViewportPose) => {
    const animation = running.get(axis);
    running.delete(axis);
    animation?.done();
  };
  const camera = createCamera(
    {
      ...values,
      initialViewport,
      dragTranslation: ghost,
      tolerance: 0.5,
      runtime: {
        ease: (axis, target, done) => running.set(axis, { target, done }),
        // One second at the given speed makes the velocity the distance: from -100 at -6000 the
        // target is -6100, unless the range ends sooner.
        coast: (axis, velocity, [low, high], done) => {
          const target = Math.max(low, Math.min(high, values[axis].get() + velocity));
          running.set(axis, { target, done });
        },
        cancel: stop,
        report: receiver.deliver,
        onUIThread: () => true,
      },
    },
    cell,
  );
  return {
    camera,
    ghost: () => at(ghost.x.get(), ghost.y.get()),
    /** The reports since the last call. */
    reports: () => heard.splice(0),
    // A fraction below 1 moves each axis part of the way and leaves it running. With 1 it lands on
    // the target and ends.
    animate(fraction = 1) {
      for (const [axis, { target }] of running) {
        values[axis].set(values[axis].get() * (1 - fraction) + target * fraction);
        if (fraction === 1) stop(axis);
      }
    },
  };
}

/**
 * The start pose counts as restored, not fitted. Reports from placing are thrown away, so a test
 * sees only its own.
 */
function placed(start = pose(1, 0, 0), size = 3000) {
  const made = rig(start);
  applyGeometry(made.camera, phone(size));
  made.reports();
  return made;
}

afterEach(() => void vi.useRealTimers());

describe("placing", () => {
  it("fits a canvas that grew again, until the camera is moved", () => {
    const { camera } = placed(pose(1, 0, 0), 368);
    const scaleAt = (size: number) => {
      applyGeometry(camera, phone(size));
      keepFitted(camera);
      return poseOf(camera).scale;
    };
    // The map was opened at a given pose and not fitted, so `keepFitted` leaves the scale at 1.
    expect(scaleAt(736)).toBe(1);
    fitContent(camera, false);
    // A fit leaves 368 of the 400 across: 368 / 1472 is 0.25, and 368 / 736 is 0.5. The zoom after
    // it ends the fitted state, so the next growth changes nothing.
    expect([1472, 736].map(scaleAt)).toEqual([0.25, 0.5]);
    zoomToScale(camera, 2, false);
    expect(scaleAt(1472)).toBe(2);
  });

  const early = {
    fit: (camera) => fitContent(camera, true),
    restore: (camera) => restoreViewport(camera, pose(2, -50, -60), true),
    focus: (camera) => focusRect(camera, topic, 1, true),
    zoom: (camera) => zoomBy(camera, 2, false),
  } satisfies Record<string, (camera: ReturnType<typeof createCamera>) => void>;

  // A fit of 3000 would need a scale of about 0.12 but stops at 0.2, where the canvas is 600 wide
  // and lies at (400 - 600) / 2 = -100. The scale of 10 is cut to 4, and x to 300, which keeps 100
  // of the canvas in view. A zoom asked for this early is not made up for, so the map is simply
  // fitted.
  it.each([
    [["zoom"], undefined, pose(0.2, -100, 100)],
    [[], pose(10, 9999, -20), pose(4, 300, -20)],
    [["fit"], pose(2, 0, 0), pose(0.2, -100, 100)],
    [["fit", "restore"], undefined, pose(2, -50, -60)],
    [["restore", "focus"], undefined, pose(1, -900, -625)],
  ] as const)("answers the last of %j once it is measured", (requests, initial, expected) => {
    const { camera, reports } = rig(initial);
    for (const request of requests) early[request](camera);
    // With no height yet, the camera must neither start nor report a pose. The requests wait for
    // the next geometry.
    applyGeometry(camera, phone(3000, 0));
    expect(camera.initialized.get()).toBe(false);
    applyGeometry(camera, phone(3000));
    expect(reports()).toEqual([["pose", expected]]);
  });

  it.each([
    [false, -425],
    [true, -625],
  ])("follows the edited node through a resize only while disabled (enabled: %s)", (enabled, y) => {
    // The topic's centre is at y 1025. Centred in a height of 800 that gives 400 - 1025 = -625,
    // and in 1200 it gives 600 - 1025 = -425.
    const { camera } = placed();
    setEnabled(camera, enabled);
    focusRect(camera, topic, 1, false);
    applyGeometry(camera, phone(3000, 1200));
    expect(camera.y.get()).toBe(y);
  });

  it("finishes a move during which the canvas is resized, within the new range", () => {
    const { camera, animate } = placed();
    // The move aims at x -1000 and y -2500. The smaller canvas allows y no lower than -1800, where
    // 200 of it still show, so only that axis ends elsewhere.
    panToContentPoint(camera, at(1200, 2900), true);
    animate(0.1);
    applyGeometry(camera, phone(2000));
    animate();
    expect(poseOf(camera)).toEqual(pose(1, -1000, -1800));
  });
});

describe("commands", () => {
  it("reports one interaction and one pose for a move that replaces another", () => {
    const { camera, animate, reports } = placed();
    zoomBy(camera, 2, true);
    // Halfway the scale is 1.5, and the second zoom doubles that to 3, not the first target to 4.
    // The content point (200, 400) stays in the centre: 200 - 3 * 200 = -400.
    animate(0.5);
    zoomBy(camera, 2, true);
    animate();
    expect(reports()).toEqual([
      ["active", true],
      ["active", false],
      ["pose", pose(3, -400, -800)],
    ]);
  });

  it("centres on the area that the chrome leaves free", () => {
    const { camera } = placed();
    // The negative inset counts as none, so the free area's centre is at x 200 and y 100 + 700 / 2
    // = 450. The zoom keeps the same content point there: 200 - 4 * 1500 = -5800.
    setSafeInsets(camera, { top: 100, left: -30 });
    panToContentPoint(camera, at(1500, 1500), false);
    expect(poseOf(camera)).toEqual(pose(1, -1300, -1050));
    zoomToScale(camera, 10, false);
    expect(poseOf(camera)).toEqual(pose(4, -5800, -5550));
  });

  it("reveals what will be out of view when its own move has ended, and what is too small", () => {
    const { camera, animate } = placed();
    const reveal = (place: typeof topic, leastScale = 0) => {
      revealRect(camera, place, { leastScale, force: false, animated: true });
    };
    reveal(topic);
    // This place is in view now, but will not be once the first move has ended, so it is centred
    // after all. The next one, ten units to the right, is already in view and starts no move.
    reveal({ ...topic, x: 20, y: 20 });
    animate();
    expect(poseOf(camera)).toEqual(pose(1, 80, 355));
    reveal({ ...topic, x: 30, y: 20 });
    expect(camera.animating.get()).toBe(false);
    reveal({ ...topic, x: 20, y: 20 }, 1.5);
    animate();
    expect(poseOf(camera)).toEqual(pose(1.5, 20, 332.5));
  });

  it("goes along with a layout that has moved the map, but not against a finger or a fling", () => {
    const { camera, animate } = placed(pose(2, -500, -500));
    const follow = () => {
      // The shift is in content units and the pose in screen units: at scale 2, 50 to the right
      // takes x from -500 to -600.
      followContent(camera, poseOf(camera), at(50, -10));
      return camera.x.get();
    };
    expect(follow()).toBe(-600);
    startPan(camera);
    expect(follow()).toBe(-600);
    endPan(camera, at(-1000, 0));
    expect(follow()).toBe(-600);
    animate();
    expect(poseOf(camera)).toEqual(pose(2, -1600, -480));
  });

  it("goes along from where it has been sent meanwhile, though not from where a canvas has bounded it", () => {
    const { camera } = placed(pose(1, -2500, 0));
    const seen = poseOf(camera);
    applyGeometry(camera, { ...camera.geometry.get(), contentWidth: 2000 });
    expect(camera.x.get()).toBe(-1900);
    // The smaller canvas has pushed x from -2500 to -1900. Following counts from the pose that was
    // seen, -2500 + 1000 = -1500, for the bound belonged to the layout that is being made up for.
    followContent(camera, seen, at(-1000, 0));
    expect(camera.x.get()).toBe(-1500);
    panToContentPoint(camera, at(200, 400), false);
    // The pan has sent the camera to x 0 on purpose, so this time the shift counts from there and
    // not from the pose seen earlier.
    followContent(camera, seen, at(50, 0));
    expect(camera.x.get()).toBe(-50);
  });

  it("ignores senseless arguments, and every command during a gesture", () => {
    const { camera } = placed();
    for (const factor of [0, -1, Number.NaN, Number.POSITIVE_INFINITY])
      zoomBy(camera, factor, false);
    focusRect(camera, { ...topic, width: 0 }, 1, false);
    panToContentPoint(camera, at(Number.NaN, 0), false);
    startPan(camera);
    fitContent(camera, false);
    focusRect(camera, topic, 1, false);
    zoomBy(camera, 2, false);
    restoreViewport(camera, pose(2, 0, 0), false);
    endPan(camera);
    expect(poseOf(camera)).toEqual(pose(1, 0, 0));
  });
});

describe("panning and pinching", () => {
  it.each([
    ["stops below the coasting speed", -100, -30, 0, false, -100],
    ["coasts at a limited speed", -100, -8000, 0, false, -6100],
    ["coasts no farther than the range", -100, 5000, 0, false, 300],
    ["snaps back from beyond it, without coasting", 348, -5000, 0, false, 300],
    ["stays where it was put down after a rest", -100, -5000, 400, false, -100],
    ["never coasts under reduced motion", -100, -5000, 0, true, -100],
  ])("%s", (_, dragged, velocity, restMs, reduced, x) => {
    vi.useFakeTimers();
    // At 9000 wide the canvas lets the fastest coast run its full 6000, so the speed limit shows
    // and not the edge.
    const { camera, animate, reports } = placed(pose(1, 0, 0), 9000);
    camera.reducedMotion.set(reduced);
    startPan(camera);
    updatePan(camera, at(dragged, 0));
    // Only the drag to 348 passes the limit of 300. The 48 beyond it are damped to 13.2, and
    // letting go brings the camera back to 300.
    expect(camera.x.get()).toBe(Math.min(dragged, 313.2));
    // Under the fake clock this is exactly how long the finger rests between its last move and its
    // release. After 400 ms the reported velocity no longer counts.
    vi.advanceTimersByTime(restMs);
    endPan(camera, at(velocity, 0));
    animate();
    expect(reports()).toEqual([
      ["active", true],
      ["active", false],
      ["pose", pose(1, x, 0)],
    ]);
  });

  it("goes from a pinch to a pan and back without a jump, and settles once", () => {
    const { camera, reports } = placed();
    startPan(camera);
    updatePinch(camera, at(100, 100), 1, 2);
    updatePan(camera, at(10, 0));
    // The content point under the fingers was (100, 100), so x is 110 - 2 * 100 = -90. The pan of
    // 10 in between adds nothing while two fingers are down.
    updatePinch(camera, at(110, 100), 2, 2);
    expect(poseOf(camera)).toEqual(pose(2, -90, -100));
    // With one finger left the focal point jumps to (300, 300), which must not move the map. The
    // pan then goes on from its last translation, so 10 back to 0 takes x from -90 to -100.
    updatePinch(camera, at(300, 300), 2, 1);
    updatePan(camera, at(0, 0));
    expect(poseOf(camera)).toEqual(pose(2, -100, -100));
    updatePinch(camera, at(300, 300), 2, 2);
    updatePinch(camera, at(300, 300), 1, 2);
    // The velocity must not start a coast, since the pinch is still on. The camera settles when
    // that ends too.
    endPan(camera, at(5000, 0));
    endPinch(camera);
    expect(reports().slice(1)).toEqual([
      ["active", false],
      ["pose", pose(1, 100, 100)],
    ]);
  });

  it("zooms about the pointer and scrolls with a wheel, within the range", () => {
    const { camera } = placed();
    // Zooming about (100, 100) puts the corner at (-100, -100). The scroll would take x to 800,
    // but the range ends at 300.
    turnWheel(camera, { x: 100, y: 100, dx: 0, dy: 0, zoom: 2 });
    turnWheel(camera, { x: 100, y: 100, dx: 900, dy: -50, zoom: 1 });
    expect(poseOf(camera)).toEqual(pose(2, 300, -150));
  });
});

describe("culling", () => {
  it("replaces the window only when the safe margin would leave it", () => {
    const { camera, reports } = placed();
    setCullEnabled(camera, true);
    startPan(camera);
    // The first window comes from enabling culling. At -500 the screen reaches 900, still 380
    // short of the window's edge at 1280. At -700 it reaches 1100, only 180 short, and a wider
    // window is reported.
    for (const x of [-500, -700]) updatePan(camera, at(x, 0));
    expect(reports().filter(([name]) => name === "window")).toEqual([
      ["window", [0, 0, 1280, 1536]],
      ["window", [0, 0, 2048, 1536]],
    ]);
  });

  it("shrinks it only when the camera settles", () => {
    const { camera, reports } = placed(pose(0.2, 0, 0), 6000);
    setCullEnabled(camera, true);
    updatePinch(camera, at(0, 0), 1, 2);
    // At scale 2 far less is visible, yet the large window still covers it, so the smaller one
    // waits for the end of the pinch. It is then reported before the pose.
    updatePinch(camera, at(0, 0), 10, 2);
    endPinch(camera);
    expect(reports()).toEqual([
      ["window", [0, 0, 5632, 6000]],
      ["active", true],
      ["active", false],
      ["window", [0, 0, 768, 1024]],
      ["pose", pose(2, 0, 0)],
    ]);
  });
});

describe("dragging a node", () => {
  const targets = [
    { id: "under", x: 0, y: 0, width: 100, height: 100, draggable: true },
    { id: "over", x: 50, y: 50, width: 100, height: 100, draggable: true },
    { id: "root", x: 0, y: 0, width: 20, height: 20, draggable: false },
  ];

  function dragging() {
    const made = placed(pose(2, 0, 0));
    setDragTargets(made.camera, targets);
    // At scale 2 this is the content point (60, 60), where two targets overlap: the later in the
    // list wins. The start report gives this point, not the one at which the drag began.
    holdNode(made.camera, at(120, 120));
    startNodeDrag(made.camera, at(123, 120));
    const ofDrag = () => made.reports().filter(([name]) => name !== "active");
    expect(ofDrag()).toEqual([
      ["start", { nodeId: "over", contentX: 60, contentY: 60, dx: 0, dy: 0, distance: 0 }],
    ]);
    return { ...made, reports: ofDrag };
  }

  it("holds only a draggable node, and only while the finger stays put", () => {
    const { camera } = placed();
    setDragTargets(camera, targets);
    // The first point lies on the root, which blocks the draggable topic beneath it instead of
    // letting the hold through. The last two show that a target's edge at 150 still belongs to it.
    const holds = [at(10, 10), at(151, 150), at(150, 150)].map((point) => holdNode(camera, point));
    expect(holds).toEqual([false, false, true]);
    // The finger may stray 7 from where it was put down, but not 8.
    expect([157, 158].map((x) => stillHolds(camera, at(x, 150)))).toEqual([true, false]);
  });

  it.each([
    [9.9, ["tap", "over"]],
    [10, ["drop", { nodeId: "over", contentX: 60, contentY: 60, dx: 0, dy: 0, distance: 10 }]],
  ])("goes by the farthest point, %d away, when the finger comes back", (reach, outcome) => {
    // Ten away makes a drag, and anything less a tap, even if the finger returns to its start. The
    // drop gives the final place but the farthest distance. A cancel after either must report
    // nothing more.
    const { camera, reports } = dragging();
    updateNodeDrag(camera, at(120 + reach, 120));
    dropNode(camera, at(120, 120));
    cancelNodeDrag(camera);
    expect(reports().slice(1)).toEqual([outcome]);
  });

  it("moves the ghost at every update, but reports steps and the crossing, on a still map", () => {
    const { camera, reports, ghost } = dragging();
    // The ghost moves in content units, (130.5 - 120) / 2 = 5.25. The steps to 121 and 130.5 are
    // too small to report. The step to 130 is as small as the last, but it crosses the distance of
    // 10 that tells a drag from a tap.
    for (const x of [121, 129.5, 130, 130.5]) updateNodeDrag(camera, at(x, 120));
    startPan(camera);
    updatePan(camera, at(50, 50));
    updatePinch(camera, at(0, 0), 2, 2);
    expect(reports()).toEqual([
      ["update", 9.5],
      ["update", 10],
    ]);
    expect([ghost(), poseOf(camera)]).toEqual([at(5.25, 0), pose(2, 0, 0)]);
  });

  it("cancels a drag when the viewport is disabled, and leaves the map free", () => {
    const { camera, reports, ghost } = dragging();
    updateNodeDrag(camera, at(220, 120));
    setEnabled(camera, false);
    setEnabled(camera, true);
    // The drag is already over, so this drop must add no report after the cancel.
    dropNode(camera, at(220, 120));
    expect([reports().slice(1), ghost()]).toEqual([[["cancel", "over"]], at(0, 0)]);
    zoomToScale(camera, 1, false);
    expect(camera.scale.get()).toBe(1);
  });
});
