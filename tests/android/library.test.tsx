import { expect, jest, test } from "@jest/globals";
import { act, fireEvent, render, screen } from "@testing-library/react-native";
import { failure } from "@velmora/model";
import { palette } from "@velmora/tokens";
import { frameFor, UiRoot } from "@velmora/ui";
import { createAppController } from "@/app/controller";
import { LibraryScreen } from "@/screens/library/LibraryScreen";
import { signedInModel } from "../support/libraryFixtures";

jest.mock(
  "react-native-safe-area-context",
  () => jest.requireActual<{ default: object }>("react-native-safe-area-context/jest/mock").default,
);
jest.mock("@velmora/platform/keyValueStore", () =>
  jest.requireActual("../support/platform/keyValueStore"),
);
jest.mock("@velmora/platform/online", () => jest.requireActual("../support/platform/online"));

// Browsers have no pull to refresh.
test("pulling the list refreshes the cloud catalogue, and an update is announced", async () => {
  const actions = {
    ...createAppController({}).engine.get().actions,
    refreshCloudCatalog: async () => failure("无法连接云服务"),
  };
  const updater = {
    bannerVisible: true,
    snapshot: { available: { versionName: "1.2.0" } },
    dismissBanner: jest.fn(),
  };
  await render(
    <UiRoot>
      <LibraryScreen
        model={signedInModel()}
        actions={actions}
        frame={frameFor(palette.light)}
        androidUpdater={updater}
      />
    </UiRoot>,
  );
  expect(screen.queryByLabelText(/^云端的方案，仅在云端/)).not.toBeNull();

  await act(() => screen.getByTestId("jor-library-list").props.refreshControl.props.onRefresh());
  expect(screen.queryByText("无法连接云服务")).not.toBeNull();

  expect(screen.queryByText("发现新版本 v1.2.0")).not.toBeNull();
  await fireEvent.press(screen.getByTestId("jor-home-update-dismiss"));
  expect(updater.dismissBanner).toHaveBeenCalledTimes(1);
});
