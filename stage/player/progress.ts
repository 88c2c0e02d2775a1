/*
 * Turns a position into the labels, counters and enabled states of the bottom bar. It holds no
 * movement rules of its own: a button is enabled if trying its move with `advance` gives a
 * different object.
 */
import { getSceneStepCount } from "@velmora/format";
import { advance, mainIndexOf, type Position, type Script, sceneOnScreen } from "./position";

/** What the bottom bar says about a position. */
export function describeProgress(position: Position, script: Script) {
  const { mode, step, detours } = position;
  const lastStep = getSceneStepCount(sceneOnScreen(position, script));
  const count = script.mainScenes.length;
  // The `min` matters for an empty main line, where the clamped index 0 would otherwise read as
  // scene 1 of 0.
  const number = Math.min(count, mainIndexOf(position, script) + 1);

  // `hasStep` tells whether a step remains in this button's direction. In a detour without one,
  // the label announces the way out instead of a scene.
  function button(
    type: "back" | "forward",
    hasStep: boolean,
    stepLabel: string,
    sceneLabel: string,
  ) {
    const onward = mode === "play" && hasStep ? stepLabel : sceneLabel;
    return {
      label: detours.length > 0 && !hasStep ? "返回主线" : onward,
      enabled: advance(position, { type }, script) !== position,
    };
  }

  // Steps count from 0 and are shown from 1, so step 0 of a scene with last step 2 reads 1/3. The
  // `min` keeps a step left over from a longer version of the scene within the total.
  return {
    back: button("back", step > 0, "上一步", "上一幕"),
    forward: button("forward", step < lastStep, "下一步", "下一幕"),
    counter: detours.length > 0 ? `补充幕 · ${detours.length}` : `${number} / ${count}`,
    stepLine:
      mode === "play" && lastStep > 0
        ? `第 ${Math.min(step, lastStep) + 1}/${lastStep + 1} 步`
        : "",
  };
}
