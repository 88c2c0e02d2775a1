/*
 * Shows the library with a signed-in model and checks a failed refresh and the update notice.
 */
import { expect, jest, test } from "@jest/globals";
import { act, fireEvent, render, screen } from "@testing-library/react-native";
import { failure } from "@velmora/model";
import { palette } from "@velmora/tokens";
import { frameFor, UiRoot } from "@velmora/ui";
import { createAppController } from "@/app/controller";
import { LibraryScreen } from "@/screens/library/LibraryScreen";
import { signedInModel } from "../support/libraryFixtures";
import { RELEASE } from "../support/updateManifest";

// Browsers have no pull to refresh.
test("pulling the list refreshes the cloud catalogue, and an update is announced", async () => {
  // The real actions are kept except for the refresh, which fails so that its message can be
  // looked for.
  const actions = {
    ...createAppController({}).engine.get().actions,
    refreshCloudCatalog: async () => failure("无法连接云服务"),
  };
  // This one Response answers every fetch, and its body can be read only once.
  jest.spyOn(globalThis, "fetch").mockResolvedValue(new Response(JSON.stringify(RELEASE)));
  await render(
    <UiRoot>
      <LibraryScreen model={signedInModel()} actions={actions} frame={frameFor(palette.light)} />
    </UiRoot>,
  );
  expect(screen.queryByLabelText(/^云端的方案，仅在云端/)).not.toBeNull();

  // The handler is called directly, since no pull gesture takes place in the test.
  await act(() => screen.getByTestId("jor-library-list").props.refreshControl.props.onRefresh());
  expect(screen.queryByText("无法连接云服务")).not.toBeNull();

  // The long timeout leaves room for a notice that does not appear at once.
  await screen.findByText("发现新版本 v1.2.0", {}, { timeout: 50_000 });
  await fireEvent.press(screen.getByTestId("jor-home-update-dismiss"));
  expect(screen.queryByText("发现新版本 v1.2.0")).toBeNull();
});
