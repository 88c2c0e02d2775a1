/*
 * Renders one published scene at step 1 and checks what becomes of each of its four blocks, then
 * makes the remote picture fail and looks for the message that replaces it.
 */
import { expect, test } from "@jest/globals";
import { fireEvent, render, screen, within } from "@testing-library/react-native";
import { resolveStageThemePalette, type StageBlock, type StageScene } from "@velmora/format";
import { StyleSheet } from "react-native";
import { StageCanvasNative } from "@/stage/scene/StageCanvasNative";

const block = (id: string, fields: Partial<StageBlock>): StageBlock => ({
  id,
  role: "point",
  text: id,
  nodeId: null,
  assetId: null,
  ...fields,
});

const SCENE: StageScene = {
  id: "scene",
  title: "开场",
  layout: "sequence",
  speakerNotes: "",
  focusNodeId: null,
  blocks: [
    block("late", { appearAt: 2 }),
    block("focused", { focusAt: 1 }),
    block("remote", { role: "image", text: "远程图", assetId: "https://a.test/1.png" }),
    block("local", { role: "image", assetId: "file:///data/secret.png" }),
  ],
};

test("a published scene unfolds by steps, shows no file of this device, and outlives a broken picture", async () => {
  await render(
    <StageCanvasNative
      scene={SCENE}
      theme={resolveStageThemePalette("paper")}
      mode="play"
      currentStep={1}
      published
      isNarrowPortrait
      compactLandscape={false}
    />,
  );
  // Its appearAt of 2 is past step 1, so the block is left out of the tree, not merely dimmed.
  expect(screen.queryByTestId("jor-stage-block-late")).toBeNull();
  expect(within(screen.getByTestId("jor-stage-block-focused")).queryByText("02")).not.toBeNull();
  // At step 1 the focus is on another block, so this one stays visible but faded.
  expect(
    StyleSheet.flatten(screen.getByTestId("jor-stage-block-remote").props.style),
  ).toMatchObject({ opacity: 0.36 });
  // A file address belongs to this device's storage, so the fallback shows at once, before any
  // picture has failed to load.
  expect(screen.queryByTestId("jor-stage-image-fallback-local")).not.toBeNull();

  // More than one view may carry the label, and the error has to reach the picture among them.
  for (const labelled of screen.getAllByLabelText("远程图")) await fireEvent(labelled, "error");
  expect(screen.queryByText(/图片加载失败/)).not.toBeNull();
});
