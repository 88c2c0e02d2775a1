/*
 * Drives the native map viewport with synthetic gestures and layout events on fake timers, then
 * reads the callbacks it made. Each test calls mount, which renders the viewport, gives it a size
 * and lets its timers run. Gestures then go to handlers found by test ID, and 500 ms must pass
 * before the mocks are read. The mocks are made by each mount, so their counts start from zero in
 * every test.
 */
import { beforeEach, expect, jest, test } from "@jest/globals";
import { act, fireEvent, render, screen } from "@testing-library/react-native";
import { createRef } from "react";
import { GestureHandlerRootView, State } from "react-native-gesture-handler";
import { fireGestureHandler, getByGestureTestId } from "react-native-gesture-handler/jest-utils";
import { NativeMapViewport } from "@/map/viewport/NativeMapViewport";
import type { NativeMapViewportHandle } from "@/map/viewport/types";

const TARGETS = [{ id: "设计", x: 100, y: 100, width: 100, height: 48, draggable: true }];

beforeEach(() => void jest.useFakeTimers());

const frames = () => act(() => jest.advanceTimersByTimeAsync(500));

async function mount() {
  const handle = createRef<NativeMapViewportHandle>();
  const owner = {
    onViewportChange: jest.fn(),
    onNodeDragEnd: jest.fn(),
    onNodeDragCancel: jest.fn(),
  };
  await render(
    <GestureHandlerRootView>
      <NativeMapViewport
        {...owner}
        ref={handle}
        testID="jor-map"
        contentWidth={3000}
        contentHeight={3000}
        initialViewport={{ scale: 1, x: 0, y: 0 }}
        dragEnabled
        dragTargets={TARGETS}
      />
    </GestureHandlerRootView>,
  );
  const layout = { x: 0, y: 0, width: 400, height: 800 };
  // No layout pass runs under Jest, so the viewport learns its size only from this event.
  await fireEvent(screen.getByTestId("jor-map"), "layout", { nativeEvent: { layout } });
  await frames();
  return { handle, ...owner };
}

test("the camera follows a pan and a command, and reports each pose once", async () => {
  const { handle, onViewportChange } = await mount();
  fireGestureHandler(getByGestureTestId("jor-map-pan"), [
    { state: State.ACTIVE, translationX: 0 },
    { state: State.ACTIVE, translationX: -100 },
    { state: State.END, translationX: -100, velocityX: 0 },
  ]);
  handle.current?.zoomBy(2);
  await frames();
  // The pan moves x to -100. Doubling the scale then keeps the middle of the 400 by 800 view in
  // place: x becomes 200 - 2 * (200 + 100) = -400, and y becomes 400 - 2 * 400 = -400.
  expect(onViewportChange.mock.calls).toEqual([
    [{ scale: 1, x: 0, y: 0 }],
    [{ scale: 1, x: -100, y: 0 }],
    [{ scale: 2, x: -400, y: -400 }],
  ]);
});

// The pair in each row counts the calls of onNodeDragEnd and onNodeDragCancel, in that order.
test.each([
  ["a released drag is a drop", State.END, [1, 0]],
  ["a drag that the system takes away is a cancel", State.CANCELLED, [0, 1]],
])("%s", async (_, state, calls) => {
  const { onNodeDragEnd, onNodeDragCancel } = await mount();
  fireGestureHandler(getByGestureTestId("jor-map-node-drag"), [
    { state: State.ACTIVE, x: 150, y: 120 },
    { state: State.ACTIVE, x: 150, y: 300 },
    { state, x: 150, y: 300 },
  ]);
  await frames();
  expect([onNodeDragEnd, onNodeDragCancel].map(({ mock }) => mock.calls.length)).toEqual(calls);
});
