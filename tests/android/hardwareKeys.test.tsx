/*
 * Sends key, focus and touch events to views inside a KeySurface and records what subscribers are
 * told. The tests cover repeats, the place a key came from, and which surface holds the keys when
 * one replaces another.
 */
import { expect, jest, test } from "@jest/globals";
import { fireEvent, render, screen } from "@testing-library/react-native";
import {
  claimHardwareKeys,
  type KeyPress,
  KeySurface,
  keyArea,
  subscribeHardwareKeys,
} from "@velmora/platform/hardwareKeys";
import { View } from "react-native";

test("a key that stays down repeats, and one that is pressed again does not", async () => {
  const presses: KeyPress[] = [];
  // push returns the new length, so this listener returns true for each press.
  const unsubscribe = subscribeHardwareKeys((press) => presses.push(press) > 0);
  await render(
    <KeySurface>
      <View testID="focused" />
    </KeySurface>,
  );
  const nativeEvent = { key: "Backspace", code: "Backspace" };
  // The events carry no repeat flag, so it has to be worked out: the second down has no up before
  // it and counts as a repeat, while the third follows an up and does not.
  for (const event of ["keyDown", "keyDown", "keyUp", "keyDown"]) {
    await fireEvent(screen.getByTestId("focused"), `${event}Capture`, { nativeEvent });
  }
  unsubscribe();
  expect(presses.map(({ repeat }) => repeat)).toEqual([false, true, false]);
});

test("a key from a key area says so, and the next one from elsewhere does not", async () => {
  const places: unknown[] = [];
  const unsubscribe = subscribeHardwareKeys(({ inKeyArea }) => places.push(inKeyArea) > 0);
  await render(
    <KeySurface>
      <View testID="inspector" {...keyArea} />
      <View testID="map" />
    </KeySurface>,
  );
  const nativeEvent = { key: "Tab" };
  const send = async (place: string, ...events: string[]) => {
    // A key press is added to whatever events are sent, so the five calls below give exactly five
    // places.
    for (const event of [...events, "keyDownCapture"]) {
      await fireEvent(screen.getByTestId(place), event, { nativeEvent, stopPropagation() {} });
    }
  };
  // An event goes down to the focused view, and back.
  await send("inspector", "focusCapture", "focus");
  await send("map", "focusCapture", "focus");
  await send("inspector", "focusCapture", "focus");
  // No focus event comes with this touch; the inspector is still the current place.
  await send("inspector", "touchStart");
  // After a touch, no other view need get the focus.
  await send("map", "touchStart");
  unsubscribe();
  expect(places).toEqual([true, false, true, true, false]);
});

test("a surface that appeared before the last one went takes the keys", async () => {
  // Spying on the prototype counts the focus calls of both surfaces together.
  const focus = jest.spyOn(View.prototype, "focus");
  const last = await render(<KeySurface>{null}</KeySurface>);
  await render(<KeySurface>{null}</KeySurface>);
  // The old surface goes after the new one has come, so its departure must not clear the new one's
  // claim.
  await last.unmount();
  claimHardwareKeys();
  expect(focus).toHaveBeenCalledTimes(1);
});
