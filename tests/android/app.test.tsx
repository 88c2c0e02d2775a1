/*
 * Drives the Android application through presses, typed text and the back button, and checks what
 * the user then sees. The first two tests start it with startApp, while the last mounts a
 * controller, the stackless screen and an engine host by hand.
 */
import { expect, test } from "@jest/globals";
import { act, fireEvent, render, screen, waitFor } from "@testing-library/react-native";
import { UiRoot } from "@velmora/ui";
import { EngineHost } from "@/app/bridge/EngineHost";
import { createAppController } from "@/app/controller";
import { StacklessPresentation } from "@/screens/shell/StacklessPresentation";
import { find, layOutMap, ofSeed, press, pressBack, startApp } from "./support/user";

test("the application opens a map, takes edits from touch and keys, and stores them", async () => {
  const { unmount } = await startApp();
  await press(ofSeed("document"));
  await press("view-outline");

  await press("add-child");
  await fireEvent.changeText(await screen.findByTestId("jor-node-input"), "来自安卓");
  // The back button, not a done button, ends this edit, and the typed title must still be kept.
  await pressBack();
  await screen.findByText("来自安卓");

  await press("view-map");
  await layOutMap();
  // The key has no usable name here, so Ctrl+F has to be recognised by its physical code.
  const nativeEvent = { key: "Unidentified", code: "KeyF", ctrlKey: true };
  await fireEvent(screen.getByTestId("jor-editor"), "keyDownCapture", { nativeEvent });
  await fireEvent.changeText(screen.getByTestId("jor-doc-find-input"), "安卓");
  expect(screen.getByTestId("jor-doc-find-count").props.children).toBe("1/1");

  await pressBack();
  await pressBack();
  await waitFor(() => expect(screen.queryByTestId("jor-editor")).toBeNull());

  // A new root has a new engine, which knows only what was stored.
  await unmount();
  await startApp();
  await press(ofSeed("document"));
  await press("view-outline");
  await screen.findByText("来自安卓");
});

test("a word that looks unfinished does not hold up the next topic, or the end", async () => {
  async function typeAhead(text: string) {
    await find("node-input");
    await fireEvent.changeText(screen.getByTestId("jor-type-ahead"), text);
  }
  await startApp();
  await press("new", "view-outline", "add-child");
  await typeAhead("plan");
  // "plan" is held in the type-ahead field and the topic's own input does not take the focus yet.
  // Adding a sibling must still store the word. "2026" is not held: there the input takes the
  // focus.
  expect(screen.getByTestId("jor-node-input").props.autoFocus).toBe(false);
  await press("keyboard-add-sibling");
  await screen.findByText("plan");
  await typeAhead("2026");
  await waitFor(() => expect(screen.getByTestId("jor-node-input").props.autoFocus).toBe(true));
  await press("node-done");
  await screen.findByText("2026");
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
  await press("new");
  await press("back");
  await screen.findByTestId("jor-new");
  // With no navigation stack to remove the screen, going back must clear the document in the model
  // as well as show the library.
  expect(model.get().document).toBeNull();
  await act(async () => unmount());
});
