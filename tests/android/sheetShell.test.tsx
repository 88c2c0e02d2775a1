/*
 * Renders a screen with an open sheet over it and sends the keyboard and back button events that
 * Android would, looking at the tree after each. The steps share one render, so each starts from
 * the state that the last one left.
 */
import { expect, jest, test } from "@jest/globals";
import { act, render, screen } from "@testing-library/react-native";
import { palette } from "@velmora/tokens";
import { frameFor, SheetShell, UiRoot } from "@velmora/ui";
import { DeviceEventEmitter, Dimensions, Text } from "react-native";

test("a sheet hides the screen, tightens above the keyboard and closes on the back button", async () => {
  const onClose = jest.fn();
  await render(
    <UiRoot>
      <Text>文库</Text>
      <SheetShell
        visible
        reducedMotion
        frame={frameFor(palette.light)}
        title="设置"
        subtitle="外观"
        onClose={onClose}
      >
        <Text>内容</Text>
      </SheetShell>
    </UiRoot>,
  );
  // The query passes over views that are hidden from accessibility.
  expect(screen.queryByText("文库")).toBeNull();
  expect(screen.queryByText("外观")).not.toBeNull();

  // The reported height leaves out the navigation bar, which decides here.
  const endCoordinates = { screenY: 450, height: Dimensions.get("window").height - 450 - 24 };
  // In a window 1000 high the keyboard would report 526, although 550 are covered below its top at
  // 450.
  await act(() => DeviceEventEmitter.emit("keyboardDidShow", { endCoordinates }));
  expect(screen.queryByText("外观")).toBeNull();
  await act(() => DeviceEventEmitter.emit("keyboardDidHide", {}));
  expect(screen.queryByText("外观")).not.toBeNull();

  await act(() => DeviceEventEmitter.emit("hardwareBackPress"));
  expect(onClose).toHaveBeenCalledTimes(1);
});
