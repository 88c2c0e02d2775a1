import { expect, jest, test } from "@jest/globals";
import { act, fireEvent, render, screen, waitFor } from "@testing-library/react-native";
import { UiRoot } from "@velmora/ui";
import { DeviceEventEmitter } from "react-native";
import { App } from "@/app/App";
import { EngineHost } from "@/app/bridge/EngineHost";
import { createAppController } from "@/app/controller";
import { StacklessPresentation } from "@/screens/shell/StacklessPresentation";

jest.mock("@velmora/platform/keyValueStore", () =>
  jest.requireActual("../support/platform/keyValueStore"),
);
jest.mock("@velmora/platform/credentialStore", () =>
  jest.requireActual("../support/platform/credentialStore"),
);
jest.mock("@velmora/platform/online", () => jest.requireActual("../support/platform/online"));
jest.mock("@velmora/platform/random", () => jest.requireActual("@/platform/random.web"));
jest.mock("react-native-webview", () => jest.requireActual("../support/InProcessWebView"));
jest.mock(
  "react-native-safe-area-context",
  () => jest.requireActual<{ default: object }>("react-native-safe-area-context/jest/mock").default,
);

const PATIENCE = { timeout: 60_000 };

async function press(testID: string) {
  await waitFor(
    () => expect(screen.getByTestId(testID).props.accessibilityState?.disabled).toBeFalsy(),
    PATIENCE,
  );
  await fireEvent.press(screen.getByTestId(testID));
}

const pressBack = () => act(async () => DeviceEventEmitter.emit("hardwareBackPress"));

test("the application opens a map, takes edits from touch and keys, and stores them", async () => {
  const { unmount } = await render(<App />);
  await press("jor-document-jor-doc-seed");
  await press("jor-view-outline");

  await press("jor-add-child");
  await fireEvent.changeText(await screen.findByTestId("jor-node-input", {}, PATIENCE), "来自安卓");
  await pressBack();
  await screen.findByText("来自安卓", {}, PATIENCE);

  await press("jor-view-map");
  const layout = { x: 0, y: 0, width: 400, height: 800 };
  await fireEvent(screen.getByTestId("jor-map"), "layout", { nativeEvent: { layout } });
  const nativeEvent = { key: "Unidentified", code: "KeyF", ctrlKey: true };
  await fireEvent(screen.getByTestId("jor-editor"), "keyDownCapture", { nativeEvent });
  await fireEvent.changeText(screen.getByTestId("jor-doc-find-input"), "安卓");
  expect(screen.getByTestId("jor-doc-find-count").props.children).toBe("1/1");

  await pressBack();
  await pressBack();
  await waitFor(() => expect(screen.queryByTestId("jor-editor")).toBeNull(), PATIENCE);

  // A new root has a new engine, which knows only what was stored.
  await unmount();
  await render(<App />);
  await press("jor-document-jor-doc-seed");
  await press("jor-view-outline");
  await screen.findByText("来自安卓", {}, PATIENCE);
});

test("without a stack the editor closes its document itself", async () => {
  const { model, engine, bridge, mount } = createAppController();
  const unmount = mount();
  await render(
    <UiRoot>
      <StacklessPresentation
        liveModel={model}
        actions={engine.get().actions}
        qaGestureProbe={false}
      />
      <EngineHost bridge={bridge} generation={0} />
    </UiRoot>,
  );
  await press("jor-new");
  await press("jor-back");
  await screen.findByTestId("jor-new", {}, PATIENCE);
  expect(model.get().document).toBeNull();
  await act(async () => unmount());
});
