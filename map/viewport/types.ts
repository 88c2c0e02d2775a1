import type { Point } from "@velmora/format";
import type { CullWindow, LayoutRect, ViewportPose } from "@velmora/geometry";

/** A node's box for hit tests. Of two that overlap, the later in the list is on top. */
export interface DragTarget extends LayoutRect {
  id: string;
  draggable: boolean;
}

export interface NodeDragEvent {
  nodeId: string;
  /** The finger, in content units. */
  contentX: number;
  contentY: number;
  /** Its movement since it went down, in content units. */
  dx: number;
  dy: number;
  /** The farthest it has been from there, in screen units. */
  distance: number;
}

/** What the UI thread tells the viewport's owner, each with its argument. */
export interface ViewportReports {
  /** A settled pose, or the last one when the view goes: never during a gesture or an animation. */
  onViewportChange: ViewportPose;
  /** Whether a gesture or an animation is running. */
  onInteractionChange: boolean;
  /** A pan, a pinch or a node drag began while none was active. */
  onUserInteractionStart: undefined;
  onCullWindowChange: CullWindow;
  onNodeDragStart: NodeDragEvent;
  onNodeDragUpdate: NodeDragEvent;
  onNodeDragEnd: NodeDragEvent;
  /** With the node's id. Every drag ends in exactly one of a drop, a cancel and a hold tap. */
  onNodeDragCancel: string;
  onNodeHoldTap: string;
}

export type ViewportCallbacks = {
  [Name in keyof ViewportReports]?: (report: ViewportReports[Name]) => void;
};

/** Counters for automated checks. */
interface ViewportDiagnostics {
  panUpdates: number;
  pinchUpdates: number;
  workletUpdates: number;
  jsSettlements: number;
  interactionActive: boolean;
}

export interface ViewportProbeResult {
  uiFramesWhileJSBlocked: number;
  uiElapsedMs: number;
  jsBlockedMs: number;
  workletRuntime: boolean;
  passed: boolean;
  /** Why nothing was measured, where there is no UI thread. */
  note?: string;
}

interface MoveOptions {
  animated?: boolean;
}

/** The moving commands do nothing during a gesture, and ignore arguments that make no sense. */
export interface NativeMapViewportHandle {
  focusRect(rect: LayoutRect, options?: MoveOptions & { scale?: number }): void;
  /** Unless forced, it does nothing for a rectangle that shows whole already, at no less than the scale. */
  revealRect(
    rect: LayoutRect,
    options?: MoveOptions & { leastScale?: number; force?: boolean },
  ): void;
  /** Keeps what is seen in its place when a new layout has shifted it. */
  followContent(shift: Point): void;
  fitContent(options?: MoveOptions): void;
  /** Fits again, unless the camera has been moved since the last fit. */
  keepFitted(): void;
  /** The camera has its first pose. Before that, there is nothing to hold still. */
  isPlaced(): boolean;
  /** Whether nothing has moved the camera since the last fit. */
  isFitted(): boolean;
  zoomBy(factor: number, options?: MoveOptions): void;
  setScale(nextScale: number, options?: MoveOptions): void;
  /** Unlike the commands above, this one and the next are animated only on request. */
  panToContentPoint(point: Point, options?: MoveOptions): void;
  restoreViewport(viewport: ViewportPose, options?: MoveOptions): void;
  /** The pose at this moment, also in the middle of a move. */
  getViewport(): ViewportPose;
  getDiagnostics(): ViewportDiagnostics;
  probeUIThread(): Promise<ViewportProbeResult>;
}
