/*
 * Replaces the web view with a plain view, then plays its callbacks by hand: which addresses it
 * may load, a message from the page and the loss of its process.
 */
import { expect, jest, test } from "@jest/globals";
import { fireEvent, render, screen } from "@testing-library/react-native";
import { BUILD_SETTINGS } from "@velmora/platform/buildSettings";
import { EngineBridge } from "@/app/bridge/EngineBridge";
import { EngineHost } from "@/app/bridge/EngineHost";

// The props are passed on to the view, which lets the test call them. View is required inside the
// factory because Jest lifts the mock above the imports.
jest.mock("react-native-webview", () => {
  const { View } = jest.requireActual<typeof import("react-native")>("react-native");
  return { WebView: (props: object) => <View testID="web-view" {...props} /> };
});

test("the web view stays on the engine page, and its events reach the bridge", async () => {
  const listener = { onReady: jest.fn(), onFailure: jest.fn() };
  await render(<EngineHost bridge={new EngineBridge(listener)} generation={0} />);
  const webView = screen.getByTestId("web-view", { includeHiddenElements: true });

  const base = BUILD_SETTINGS.engineBaseUrl;
  // The third address begins with the base, so a check of the prefix alone would wrongly let it
  // load.
  const addresses = [base, "about:blank", `${base}other`, "https://example.com/", "file:///data"];
  expect(addresses.filter((url) => webView.props.onShouldStartLoadWithRequest({ url }))).toEqual([
    base,
    "about:blank",
  ]);

  await fireEvent(webView, "message", { nativeEvent: { data: '{"event":"ready","version":1}' } });
  expect(listener.onReady).toHaveBeenCalledTimes(1);
  // A lost process must show up as a failure with a message for the user, rather than as silence.
  await fireEvent(webView, "renderProcessGone");
  expect(listener.onFailure).toHaveBeenCalledWith("文档暂时不可用，当前输入已保留。请重试。");
});
