/*
 * Draws one sheet as a map that can be panned, with its minimap and drag feedback. The inputs and
 * the view's size yield a layout; the interaction hook adds presses and dragging to it, and the
 * drawn map supplies the shapes and topics to render. The viewport reports back: its pose goes to
 * the minimap and the caller, its motion to the measuring queue and the tap gate. The gate, the
 * shared camera and the drag translation are each one object that several of these parts use
 * together.
 */
import type { Point } from "@velmora/format";
import type { MapCanvas, ViewportPose } from "@velmora/geometry";
import { Pressable } from "@velmora/platform/Pressable";
import { isDarkColor, palette } from "@velmora/tokens";
import { Aside, frameFor, ShownAfterPaint, touches, useSettled } from "@velmora/ui";
import { type ComponentProps, memo, useCallback, useEffect, useMemo, useState } from "react";
import { StyleSheet, useWindowDimensions, View } from "react-native";
import { makeMutable } from "react-native-reanimated";
import { coveredBy, isOnScreen } from "./cameraScene";
import { GroupControls } from "./canvas/GroupControls";
import { MapCanvasEdges, RaisedRelations } from "./canvas/MapCanvasEdges";
import { MapRelationLabels } from "./canvas/MapRelationLabels";
import { TopicLayer } from "./canvas/TopicLayer";
import type { SheetLayout } from "./canvas/useSheetLayout";
import type { DocumentViewInputs } from "./documentViewInputs";
import { DragGhost, DragStatus } from "./drag/DragFeedback";
import { canDrag } from "./drag/dragSession";
import { GestureProbe } from "./GestureProbe";
import { isLargeNativeMap } from "./minimap/largeMap";
import { NativeMapMinimap } from "./minimap/NativeMapMinimap";
import { createTapGate } from "./tapGate";
import { useDrawnMap } from "./useDrawnMap";
import { useLatest } from "./useLatest";
import { useMapInteraction } from "./useMapInteraction";
import { useMeasuredLayout } from "./useMeasuredLayout";
import { useViewSize, type ViewSize } from "./useViewSize";
import { useCameraShared } from "./viewport/cameraRuntime";
import { VIEW_MARGIN } from "./viewport/commands";
import { NativeMapViewport } from "./viewport/NativeMapViewport";

function useSafeInsets(inputs: DocumentViewInputs) {
  const { topClearance: top = 0, leftClearance: left = 0, rightClearance: right = 0 } = inputs;
  // Only the bottom has a least margin; the other sides may be 0.
  const bottom = Math.max(VIEW_MARGIN, inputs.bottomClearance ?? 0);
  // Depends on the four numbers, so new inputs with the same clearances keep the same object.
  return useMemo(() => ({ top, bottom, left, right }), [top, bottom, left, right]);
}

function useLargeMapReport(inputs: DocumentViewInputs, { positions, width, height }: MapCanvas) {
  const latest = useLatest(inputs);
  const nodeCount = positions.length;
  const large = isLargeNativeMap({ nodeCount, contentWidth: width, contentHeight: height });
  // Reports once after mounting and then when the answer flips, not at each change of the map. The
  // handler is looked up at that moment, so a new one causes no extra report.
  useEffect(() => {
    latest().onLargeMapChange?.(large);
  }, [latest, large]);
}

interface MinimapProps
  extends Pick<ComponentProps<typeof NativeMapMinimap>, "cameraShared" | "settledViewport"> {
  inputs: DocumentViewInputs;
  layout: SheetLayout;
  size: ViewSize;
}

function Minimap({ inputs, layout, size, ...camera }: MinimapProps) {
  // Positions, width and height are all taken from this one canvas, so that they fit each other
  // even while the layout is still changing.
  const canvas = useSettled(layout.canvas);
  const { viewportRef } = inputs;
  const latest = useLatest(inputs);
  const safeInsets = useSafeInsets(inputs);
  // The ref is read at the time of the call, so this does nothing while no viewport is mounted.
  const navigate = useCallback(
    (point: Point, options: { animated: boolean }) =>
      viewportRef.current?.panToContentPoint(point, options),
    [viewportRef],
  );
  // Stays the same function although it calls the newest handler.
  const close = useCallback(() => latest().onCloseMinimap?.(), [latest]);
  // A map's own theme may be light in a dark application, or dark in a light one.
  const colors = isDarkColor(layout.paint.canvas) ? palette.dark : palette.light;
  // Without a right inset, the left one sets the distance from the right edge: with left 80 and
  // right 0 it is 80, unless VIEW_MARGIN is larger.
  return (
    <NativeMapMinimap
      {...camera}
      frame={frameFor(colors)}
      paint={layout.paint}
      positions={canvas.positions}
      contentWidth={canvas.width}
      contentHeight={canvas.height}
      viewportWidth={size.width}
      viewportHeight={size.height}
      safeInsets={safeInsets}
      selectedId={inputs.selectedId}
      highlightedNodeIds={inputs.highlightedNodeIds}
      compact={inputs.compactMinimap}
      reducedMotion={inputs.reducedMotion}
      bottomOffset={safeInsets.bottom + 4}
      rightOffset={Math.max(VIEW_MARGIN, safeInsets.right || safeInsets.left)}
      onNavigatePoint={navigate}
      onClose={close}
    />
  );
}

/** Reaches a whole view beyond the canvas, for a small map leaves most of the view empty. */
function Backdrop({ size, onPress }: { size: ViewSize; onPress: () => void }) {
  // The longer side counts in all directions: a view of 400 by 800 gets an inset of -800 on each
  // edge.
  return (
    <Pressable
      aria-hidden
      focusable={false}
      onPress={() => onPress()}
      style={{ position: "absolute", inset: -Math.max(size.width, size.height) }}
    />
  );
}

/** One sheet as a map. Mount a fresh one for each sheet and each focused topic. */
export const MapView = memo(function MapView(inputs: DocumentViewInputs) {
  const { frame, editing, busy, selectedGroup, initialViewport, viewportRef } = inputs;
  const { colors } = frame;
  // Null until the view has been laid out. The backdrop and the minimap wait for it, and so does
  // the gesture probe.
  const [size, onLayoutSize] = useViewSize();
  const screen = useWindowDimensions();
  // Made once and kept, since measuring, presses and camera events must all speak to the same
  // gate.
  const [gate] = useState(() => createTapGate());
  const { layout, queue, camera } = useMeasuredLayout(inputs, size, gate);
  const { paint, projection, canvas } = layout;
  const { beforeDrop, beforeFreePlacement, locate } = camera;
  const scene = { inputs, projection, canvas, beforeDrop, beforeFreePlacement, locate };
  // What is left in watch are the touch watchers for the outer view and the drag handlers for the
  // viewport.
  const { drag, presses, ...watch } = useMapInteraction(scene, gate);
  const drawn = useDrawnMap(inputs, canvas, drag, size);
  useLargeMapReport(inputs, canvas);

  const cameraShared = useCameraShared(initialViewport);
  // Shared values change without a render, so the ghost can follow the finger while React stays
  // idle. The viewport and the ghost must get the same pair.
  const [dragTranslation] = useState(() => ({ x: makeMutable(0), y: makeMutable(0) }));
  const [settledViewport, setSettledViewport] = useState(initialViewport);
  // The context carries only whether collapsing is possible, so a new handler function does not
  // rebuild it.
  const canCollapse = inputs.onToggleCollapse !== undefined;
  // Kept the same until one of its parts changes, so that a render caused by a new pose alone
  // gives the topics no new context.
  const context = useMemo(
    () => ({ ...presses, frame, paint, canCollapse, onNodeMeasure: queue.report }),
    [presses, frame, paint, canCollapse, queue],
  );

  const onViewportChange = (pose: ViewportPose) => {
    setSettledViewport(pose);
    const selected = canvas.byId.get(inputs.selectedId ?? "");
    // The pose that the map opens with comes before its size.
    const isAway = selected && !isOnScreen(selected, pose, size ?? screen);
    // The caller gets an id only if the selected topic is on this canvas and out of sight;
    // otherwise undefined.
    const awayFromId = isAway ? selected.node.id : undefined;
    inputs.onViewportChange(pose, inputs.document.activeSheetId, awayFromId);
  };
  // The queue hears of both the start and the end of a movement, the gate only of the end here. It
  // learns of the start through onUserInteractionStart.
  const onInteractionChange = (active: boolean) => {
    queue.setMoving(active);
    if (!active) gate.cameraRested();
  };

  // Later children lie on top. While a topic is edited, the backdrop sits above the edges but
  // below the topics, so it catches presses on empty ground and leaves the topics their own. Press
  // handlers are passed on only where the inputs have one, so without it the child gets undefined.
  // The ghost belongs to the viewport's content, whereas the minimap, the drag status and the
  // probe are its siblings and do not move with the camera.
  return (
    <View {...watch.touchWatchers} style={[frame.styles.flex, { backgroundColor: paint.canvas }]}>
      <NativeMapViewport
        {...watch.dragHandlers}
        ref={viewportRef}
        testID="jor-map"
        contentWidth={canvas.width}
        contentHeight={canvas.height}
        initialViewport={initialViewport}
        cameraShared={cameraShared}
        safeInsets={coveredBy({ inputs, canvas })}
        disabled={editing !== null}
        cullEnabled
        dragEnabled={canDrag(inputs, drag !== null)}
        dragTargets={drawn.dragTargets}
        dragTranslation={dragTranslation}
        onLayoutSize={onLayoutSize}
        onCullWindowChange={drawn.onCullWindowChange}
        onViewportChange={onViewportChange}
        onInteractionChange={onInteractionChange}
        onUserInteractionStart={gate.gestureStarted}
      >
        <MapCanvasEdges
          canvas={drawn.shapes}
          paint={paint}
          cullWindow={drawn.cullWindow}
          selectedIds={drawn.emphasisedIds}
          selectedGroup={selectedGroup}
        />
        {editing && size && inputs.onBackgroundPress && (
          <Backdrop size={size} onPress={inputs.onBackgroundPress} />
        )}
        <View
          aria-disabled={busy}
          collapsable={false}
          style={[StyleSheet.absoluteFill, touches["box-none"]]}
        >
          <TopicLayer
            inputs={inputs}
            layout={layout}
            topics={drawn.topics}
            drag={drag}
            context={context}
            onFocusEdit={locate}
          />
          <RaisedRelations canvas={drawn.shapes} paint={paint} cullWindow={drawn.cullWindow} />
          <GroupControls
            canvas={drawn.shapes}
            paint={paint}
            selectedGroup={selectedGroup}
            onPressBoundary={inputs.onPressBoundary && presses.onPressBoundary}
            onPressSummary={inputs.onPressSummary && presses.onPressSummary}
          />
          <MapRelationLabels
            renderedRelations={drawn.shapes.relations}
            paint={paint}
            onRelationPress={inputs.onRelationPress && presses.onRelationPress}
          />
        </View>
        {drag?.moved && (
          <DragGhost
            drag={drag}
            canvas={canvas}
            colors={colors}
            paint={paint}
            translation={dragTranslation}
          />
        )}
      </NativeMapViewport>
      <ShownAfterPaint when={Boolean(inputs.minimapOpen && size)}>
        <Aside when={inputs.typing}>
          {size && (
            <Minimap
              inputs={inputs}
              layout={layout}
              size={size}
              cameraShared={cameraShared}
              settledViewport={settledViewport}
            />
          )}
        </Aside>
      </ShownAfterPaint>
      {drag && (
        <DragStatus
          drag={drag}
          canvas={canvas}
          colors={colors}
          canPlaceFreely={inputs.onSetNodeCanvasOffset !== undefined}
          topClearance={inputs.topClearance ?? 0}
        />
      )}
      {inputs.qaGestureProbe && (
        <GestureProbe
          viewportRef={viewportRef}
          idle={size !== null && !editing && !busy}
          settledViewport={settledViewport}
          colors={colors}
        />
      )}
    </View>
  );
});
