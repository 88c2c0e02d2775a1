/*
 * Shows its children as one large layer, placed by the shared values of a camera. Layout events
 * and content sizes go to the UI thread as geometry, gestures and the wheel change the pose there,
 * and animated styles read both without a React render. A parent steers the same camera through
 * the handle on `ref`. The children reach the layer by context, around the memoised surface that
 * owns the gestures.
 */
import { centeredTransformTranslation } from "@velmora/geometry";
import { clippedView, subscribeWheel } from "@velmora/platform/mapSurface";
import {
  type ComponentRef,
  createContext,
  memo,
  type ReactNode,
  type Ref,
  use,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
} from "react";
import { type LayoutChangeEvent, StyleSheet, View } from "react-native";
import { GestureDetector } from "react-native-gesture-handler";
import Animated, { useAnimatedStyle } from "react-native-reanimated";
import { scheduleOnUI } from "react-native-worklets";
import type { Camera } from "./camera";
import { applyGeometry } from "./commands";
import { endPinch, turnWheel } from "./panAndPinch";
import type { NativeMapViewportHandle } from "./types";
import { type CameraInputs, useCamera } from "./useCamera";
import { useUIThreadProbe } from "./useUIThreadProbe";
import { useViewportGestures } from "./useViewportGestures";
import { createViewportHandle } from "./viewportHandle";

interface NativeMapViewportProps extends CameraInputs {
  ref?: Ref<NativeMapViewportHandle>;
  testID?: string;
  /** The canvas, in content units. */
  contentWidth: number;
  contentHeight: number;
  children?: ReactNode;
  onLayoutSize?: (size: { width: number; height: number }) => void;
}

/** Keeps the camera's geometry current, and returns the handler that measures the viewport. */
function useGeometry(camera: Camera, props: NativeMapViewportProps) {
  // An empty canvas counts as one unit wide and high, so the camera is never given a content size
  // of zero.
  const contentWidth = Math.max(1, props.contentWidth);
  const contentHeight = Math.max(1, props.contentHeight);
  // Kept in a ref because measuring needs no render. It is zero by zero until the first layout,
  // and the effect below may send it like that.
  const size = useRef({ width: 0, height: 0 });
  useLayoutEffect(() => {
    scheduleOnUI(applyGeometry, camera, { ...size.current, contentWidth, contentHeight });
  }, [camera, contentWidth, contentHeight]);

  return ({ nativeEvent }: LayoutChangeEvent) => {
    const { width, height } = nativeEvent.layout;
    const last = size.current;
    const change = Math.max(Math.abs(width - last.width), Math.abs(height - last.height));
    // Compared with the last accepted size, not the last one heard, so small steps add up: at a
    // tolerance of 0.5, two steps of 0.3 pass on the second. A first layout of zero by zero is
    // dropped here too, and `onLayoutSize` does not hear of it.
    if (change < camera.tolerance) return;
    size.current = { width, height };
    // The camera is told before the parent, which may answer the new size with a command.
    scheduleOnUI(applyGeometry, camera, { width, height, contentWidth, contentHeight });
    props.onLayoutSize?.({ width, height });
  };
}

/** Returns the reference for the view whose wheel moves the camera. */
function useWheel(camera: Camera, enabled: boolean) {
  const view = useRef<ComponentRef<typeof View>>(null);
  useEffect(() => {
    if (!enabled) return;
    // The unsubscriber is returned as the effect's cleanup, so a disabled viewport no longer hears
    // the wheel.
    return subscribeWheel(view.current, {
      onStep: (step) => scheduleOnUI(turnWheel, camera, step),
      // A wheel has no fingers to lift, so its end settles the camera the way the end of a pinch
      // does.
      onEnd: () => scheduleOnUI(endPinch, camera),
    });
  }, [camera, enabled]);
  return view;
}

/** The canvas changes with every edit and the gestures hardly ever, so it goes past them. */
const Canvas = createContext<ReactNode>(null);
const CanvasSlot = () => use(Canvas);

function ContentLayer({ camera }: { camera: Camera }) {
  const { geometry, initialized, scale, x, y } = camera;
  // A view scales about its centre, so its size and its transform must change in the same frame.
  const size = useAnimatedStyle(() => ({
    width: geometry.get().contentWidth,
    height: geometry.get().contentHeight,
  }));
  // The pose places the canvas's top left corner, but the view scales about its centre. A canvas
  // 3000 wide at scale 0.2 would have its left edge at 1200, so an x of -100 takes a shift of
  // -1300. Until the camera is initialised the layer is transparent, which hides a pose that is
  // not yet meant to be seen.
  const look = useAnimatedStyle(() => {
    const { contentWidth, contentHeight } = geometry.get();
    const pose = { scale: scale.get(), x: x.get(), y: y.get() };
    const shift = centeredTransformTranslation(pose, contentWidth, contentHeight);
    return {
      opacity: initialized.get() ? 1 : 0,
      transform: [{ translateX: shift.x }, { translateY: shift.y }, { scale: pose.scale }],
    };
  });
  return (
    <Animated.View collapsable={false} style={[styles.content, size, look]}>
      <CanvasSlot />
    </Animated.View>
  );
}

interface SurfaceProps {
  camera: Camera;
  enabled: boolean;
  dragEnabled: boolean;
}

const Surface = memo(function Surface({ camera, enabled, dragEnabled }: SurfaceProps) {
  const gestures = useViewportGestures(camera, enabled, dragEnabled);
  // The detector wraps a view that fills the viewport, not the canvas, so a gesture may also begin
  // beside a small map.
  return (
    <GestureDetector gesture={gestures}>
      <View collapsable={false} style={StyleSheet.absoluteFill}>
        <ContentLayer camera={camera} />
      </View>
    </GestureDetector>
  );
});

/**
 * Shows the map's canvas through a camera that pans and zooms on the UI thread. The script thread
 * hears only of settled poses, new culling windows and node drags.
 */
export function NativeMapViewport(props: NativeMapViewportProps) {
  const { ref, testID, children, disabled = false, dragEnabled = false } = props;
  const { camera, settlements } = useCamera(props);
  const onLayout = useGeometry(camera, props);
  const view = useWheel(camera, !disabled);
  const probe = useUIThreadProbe();
  useImperativeHandle(ref, () => createViewportHandle(camera, settlements, probe), [
    camera,
    settlements,
    probe,
  ]);

  return (
    <View ref={view} testID={testID} onLayout={onLayout} style={styles.viewport}>
      <Canvas value={children}>
        <Surface camera={camera} enabled={!disabled} dragEnabled={dragEnabled} />
      </Canvas>
    </View>
  );
}

const styles = StyleSheet.create({
  viewport: { flex: 1, ...clippedView },
  content: { position: "absolute", left: 0, top: 0 },
});
