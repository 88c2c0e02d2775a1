// The camera's state. It lives in cells on the UI thread, and the worklets of this folder are plain
// functions over it. A worklet captures its helpers where it is defined, so helpers come first.
import type { Point } from "@velmora/format";
import {
  type CullWindow,
  clampScale,
  type LayoutRect,
  type SafeInsets,
  type ViewportGeometry,
  type ViewportPose,
} from "@velmora/geometry";
import type { DragTarget, ViewportReports } from "./types";

/** A value that both threads can read. */
export interface Cell<T> {
  get(): T;
  set(value: T): void;
}

type Axis = keyof ViewportPose;

/** What the camera needs of the animation runtime. `done` is also called on a cancel. */
export interface CameraRuntime {
  ease(axis: Axis, target: number, done: () => void): void;
  coast(axis: Axis, velocity: number, range: [number, number], done: () => void): void;
  cancel(axis: Axis): void;
  /** Schedules a call of the owner on the script thread. */
  report<Name extends keyof ViewportReports>(name: Name, report: ViewportReports[Name]): void;
  onUIThread(): boolean;
}

/** The node under a held finger. Points are screen points. */
export interface HeldNode {
  targetId: string;
  start: Point;
  maxDist: number;
  lastPublished: Point;
}

/** Where a pinch began, or began again with another number of fingers. */
interface PinchStart {
  pose: ViewportPose;
  focal: Point;
  factor: number;
  fingers: number;
}

export interface CameraSetup extends Record<Axis, Cell<number>> {
  runtime: CameraRuntime;
  /** One device pixel: poses closer than this are the same. */
  tolerance: number;
  initialViewport?: ViewportPose;
  /** Receives the dragged node's offset in content units. */
  dragTranslation?: Record<keyof Point, Cell<number>>;
}

const ORIGIN: Point = { x: 0, y: 0 };

export function createCamera(setup: CameraSetup, cell: <T>(initial: T) => Cell<T>) {
  const { initialViewport, ...parts } = setup;
  return {
    ...parts,
    geometry: cell<ViewportGeometry>({ width: 0, height: 0, contentWidth: 1, contentHeight: 1 }),
    safeInsets: cell<SafeInsets>({}),
    /** The camera has been placed on a valid geometry; until then the content is invisible. */
    initialized: cell(false),
    enabled: cell(true),
    reducedMotion: cell(false),

    panActive: cell(false),
    pinchActive: cell(false),
    nodeDragActive: cell(false),
    reportedInteraction: cell(false),

    animating: cell(false),
    coasting: cell(false),
    /** Where the last animation of the camera's own leads. */
    destination: cell<ViewportPose | null>(null),
    pendingAxes: cell(0),
    /** Raised by every stop, so that a stopped animation cannot end the one that replaced it. */
    motionGeneration: cell(0),

    cullEnabledSV: cell(false),
    cullWindowSV: cell<CullWindow | null>(null),

    /** Nothing has moved the camera since it was last fitted to the canvas. */
    fitted: cell(false),
    focus: cell<{ rect: LayoutRect; scale?: number } | null>(null),
    /** The command that waits for the first valid geometry. */
    pendingMode: cell<"fit" | "focus" | "restore" | null>(null),
    pendingRestore: cell(initialViewport ? { ...initialViewport } : null),

    /** The first finger landed in the strip that is left to back navigation. */
    edgeTouch: cell(false),
    /** The pan's translation at its last update, and when that came. */
    panLast: cell({ ...ORIGIN, at: 0 }),
    /** Where the pan would have put the camera without the rubber band. */
    panRaw: cell(ORIGIN),
    pinchStart: cell<PinchStart | null>(null),
    dragMeta: cell<HeldNode | null>(null),
    dragTargetsSV: cell<readonly DragTarget[]>([]),

    panUpdates: cell(0),
    pinchUpdates: cell(0),
    workletUpdates: cell(0),
  };
}

export type Camera = ReturnType<typeof createCamera>;

/** The pose that a camera has until it is placed. */
export function seedPose(initial: ViewportPose | undefined): ViewportPose {
  const { scale = 1, x = 0, y = 0 } = initial ?? {};
  return { scale: clampScale(scale), x: Number.isFinite(x) ? x : 0, y: Number.isFinite(y) ? y : 0 };
}

export function poseOf(camera: Record<Axis, Cell<number>>): ViewportPose {
  "worklet";
  const scale = camera.scale.get();
  return { scale: scale > 0 ? scale : 1, x: camera.x.get(), y: camera.y.get() };
}

export function writePose(camera: Camera, pose: ViewportPose): void {
  "worklet";
  camera.scale.set(pose.scale);
  camera.x.set(pose.x);
  camera.y.set(pose.y);
}

export function gestureActive(camera: Camera): boolean {
  "worklet";
  return camera.panActive.get() || camera.pinchActive.get() || camera.nodeDragActive.get();
}

export function increment(counter: Cell<number>): void {
  "worklet";
  counter.set(counter.get() + 1);
}
