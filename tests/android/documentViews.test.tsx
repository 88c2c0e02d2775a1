/*
 * Runs the map and the outline through the same tests, then checks the map's drawing around its
 * camera. The mount helper renders a view with stand-alone inputs, and update renders it again
 * with changes. Counting the calls of shownTitle tells which topics were drawn again.
 */
import { beforeEach, describe, expect, jest, test } from "@jest/globals";
import { act, fireEvent, render, screen } from "@testing-library/react-native";
import { palette } from "@velmora/tokens";
import { frameFor } from "@velmora/ui";
import { createRef } from "react";
import { GestureHandlerRootView } from "react-native-gesture-handler";
import type { DocumentViewInputs, InlineEdit } from "@/map/documentViewInputs";
import { MapView } from "@/map/MapView";
import { OutlineView } from "@/map/outline/OutlineView";
import * as topicText from "@/map/topic/topicText";
import { manyTopics, sheetOf, topicsAt } from "../support/viewScene";

// Every drawing of a topic's content asks for its title.
const shownTitle = jest.spyOn(topicText, "shownTitle");

beforeEach(() => void jest.useFakeTimers());

/**
 * Changes given to update are laid over the first inputs, not over earlier changes: after update({
 * busy: true }), an update without busy sets it back to false. Props that are not named keep their
 * identity, which the redraw test relies on.
 */
async function mount(View: typeof MapView, first: Partial<DocumentViewInputs>) {
  const inputs: DocumentViewInputs = {
    document: sheetOf(topicsAt("a", "a1", "b")),
    frame: frameFor(palette.light),
    busy: false,
    collapsedIds: new Set(),
    selectedId: null,
    editing: null,
    nodeInputRef: createRef(),
    viewportRef: createRef(),
    setEditing: jest.fn(),
    onSelect: jest.fn(),
    onEdit: jest.fn(),
    onMore: jest.fn(),
    onViewportChange: jest.fn(),
    onLocateReady: jest.fn(),
    ...first,
  };
  const view = (changes?: Partial<DocumentViewInputs>) => (
    <GestureHandlerRootView>
      <View {...inputs} {...changes} />
    </GestureHandlerRootView>
  );
  await render(view());
  return {
    inputs,
    update: (changes: Partial<DocumentViewInputs>) => screen.rerender(view(changes)),
  };
}

// The last column is the exact number of topics out of 2000 that may be drawn before any layout
// event: 1 on the map and 65 in the outline.
describe.each([
  ["map", MapView, 1],
  ["outline", OutlineView, 65],
])("the %s", (_, View, firstDrawn) => {
  test("draws few topics of a large sheet before it knows its size", async () => {
    await mount(View, { document: sheetOf(manyTopics(2000)) });
    expect(screen.getAllByTestId(/^jor-node-n\d+$/)).toHaveLength(firstDrawn);
  });

  test("redraws only the renamed topic, through a save and with new callbacks", async () => {
    const { inputs, update } = await mount(View, {});
    // Topic a becomes a new object and the others stay the same objects, so a view can tell by
    // identity which one changed.
    const nodes = inputs.document.nodes.map((node) =>
      node.id === "a" ? { ...node, title: "一个长得多的新标题" } : node,
    );
    // Forgets the calls of the first drawing, so that the ones counted below come from the two
    // updates.
    shownTitle.mockClear();
    await update({ busy: true });
    await update({ document: { ...inputs.document, nodes }, onSelect: jest.fn() });
    // One call in all: neither turning busy on and off nor the new onSelect may redraw a topic,
    // and the rename redraws a once.
    expect(shownTitle.mock.calls.map(([{ id }]) => id)).toEqual(["a"]);
  });

  test("gives a tap to the mode in force, and ignores it while busy", async () => {
    const modes = { onCompleteConnect: jest.fn(), onToggleMultiSelect: jest.fn() };
    const { inputs, update } = await mount(View, modes);
    // Each state gets one tap on b. The busy tap must reach no callback, the second goes to
    // onCompleteConnect, the third to onToggleMultiSelect and the last to onSelect, so each list
    // below has a single entry.
    const states = [{ busy: true }, { connectingFromId: "a" }, { multiSelectActive: true }, {}];
    for (const state of states) {
      await update(state);
      await fireEvent.press(screen.getByTestId("jor-node-b"));
    }
    const node = expect.objectContaining({ id: "b" });
    // Completing a connection passes the id alone, while the other two callbacks receive the whole
    // node.
    expect(modes.onCompleteConnect.mock.calls).toEqual([["b"]]);
    expect(modes.onToggleMultiSelect.mock.calls).toEqual([[node]]);
    expect(jest.mocked(inputs.onSelect).mock.calls).toEqual([[node]]);
  });

  test("lets a late change of the field reach neither a closed edit nor another topic's", async () => {
    const editing = { id: "a", text: "a", initial: "a" };
    // The states that may be current when the change arrives: the same edit, no edit, and an edit
    // of another topic.
    const edits: (InlineEdit | null)[] = [editing, null, { ...editing, id: "b" }];
    let results = edits;
    await mount(View, {
      editing,
      setEditing: (change) => {
        // The updater is run on all three states. A plain value would leave results as it was and
        // fail the test, since it could not look at the current edit.
        if (typeof change === "function") results = edits.map(change);
      },
    });
    await fireEvent.changeText(screen.getByTestId("jor-node-input"), "新");
    // Only the first state takes the new text; null stays null and the edit of b keeps its own.
    expect(results).toEqual([{ ...editing, text: "新" }, ...edits.slice(1)]);
  });
});

test("the map draws the topics around the camera once it is laid out", async () => {
  const initialViewport = { scale: 1, x: -700, y: 0 };
  await mount(MapView, { document: sheetOf(manyTopics(2000)), initialViewport });
  const layout = { x: 0, y: 0, width: 400, height: 800 };
  // No real layout happens in the test, so the size of the map is supplied by hand.
  await fireEvent(screen.getByTestId("jor-map"), "layout", { nativeEvent: { layout } });
  // The timers are fake, so time has to be moved on before the topics around the camera appear.
  await act(() => jest.advanceTimersByTimeAsync(500));
  expect(screen.queryByTestId("jor-node-n585")).not.toBeNull();
  expect(screen.queryByTestId("jor-node-n1999")).toBeNull();
});
