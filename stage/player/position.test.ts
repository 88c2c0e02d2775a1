/*
 * Checks how the player moves through a talk, what its bottom bar says and how the rehearsal clock
 * counts. Moves are written as strings with one character per move; `after` plays such a string
 * from `START`, and `place` condenses the outcome to a scene id and a step, such as a2. The
 * fixture scenes differ in their last step, so that steps and scene changes can be told apart
 * within one string.
 */
import { resolveActiveRoute, type StageScene } from "@velmora/format";
import { expect, test, vi } from "vitest";
import {
  advance,
  dropVanishedDetours,
  type Move,
  type Position,
  type Script,
  START,
  sceneOnScreen,
} from "./position";
import { describeProgress } from "./progress";
import { createRehearsal, describeRehearsal } from "./rehearsal";

/**
 * `lastStep` becomes the `appearAt` of the single block and so the highest step of the scene: a 2
 * gives steps 0, 1 and 2, which the bar shows as 1/3 to 3/3.
 */
function scene(id: string, lastStep: number): StageScene {
  const blocks = [
    { id, role: "point" as const, text: id, nodeId: null, assetId: null, appearAt: lastStep },
  ];
  return { id, title: id, layout: "thesis", blocks, speakerNotes: "", focusNodeId: null };
}

/** The main line a, b, c, and two scenes beside it. */
function scriptWithout(...gone: string[]): Script {
  // The last step is 2 in a, 1 in c and x, and 0 in b and y. The route below names a, b and c even
  // when one of them is gone.
  const scenes = [scene("a", 2), scene("b", 0), scene("c", 1), scene("x", 1), scene("y", 0)];
  const routes = [{ id: "r", name: "主线", sceneIds: ["a", "b", "c"] }];
  return resolveActiveRoute({
    routes,
    activeRouteId: "r",
    scenes: scenes.filter(({ id }) => !gone.includes(id)),
  });
}

const SCRIPT = scriptWithout();
/**
 * Index 9 lies beyond the three main scenes and so exercises the clamping. The letter `s` is taken
 * by the mode switch, so a fixture scene must not have that id.
 */
const MOVES: Record<string, Move> = {
  ">": { type: "forward" },
  "<": { type: "back" },
  "^": { type: "exitDetour" },
  s: { type: "switchMode", mode: "studio" },
  "9": { type: "goTo", index: 9 },
};

/** Any other letter enters the detour of that name. */
const after = (moves: string) =>
  [...moves].reduce(
    (at, name) => advance(at, MOVES[name] ?? { type: "enterDetour", sceneId: name }, SCRIPT),
    START,
  );
const place = (position: Position, script = SCRIPT) =>
  `${sceneOnScreen(position, script)?.id}${position.step}`;

// As an example, `>x>y^` goes a1, x0, x1, y0 and then x0: the outer detour does not remember that
// it had reached step 1.
test.each([
  ["steps come before the next scene", ">>>", "b0"],
  ["the talk stops at its end", ">>>>>>>>", "c1"],
  ["and at its start", "><<", "a0"],
  ["the scene before comes back fully revealed", ">>><", "a2"],
  ["the studio moves by whole scenes", "s>><<", "a0"],
  ["but by steps in a detour", "sx>", "x1"],
  ["a detour ends where it began", ">x>>", "a1"],
  ["also backwards", ">x<", "a1"],
  ["an outer detour starts again", ">x>y^", "x0"],
  ["a jump leaves every detour, and stays in range", "xy9", "c0"],
])("%s", (_, moves, expected) => {
  expect(place(after(moves))).toBe(expected);
});

// The moves run on the full script and the result meets the shorter one afterwards, like an edit
// in the middle of a talk. Without c, the requested index 2 is read as 1, which is b.
test("an edit that removes scenes leaves the presenter on one that exists", () => {
  const edited = (moves: string, ...gone: string[]) => {
    const script = scriptWithout(...gone);
    return place(dropVanishedDetours(after(moves), script), script);
  };
  expect(edited(">xy", "y")).toBe("x0");
  expect(edited(">xy", "x", "y")).toBe("a1");
  expect(edited("9", "c")).toBe("b0");
});

// Parentheses mark a disabled button. An empty step line leaves two spaces in a row, as after
// `xy`, because y has no step beyond its first.
test.each([
  ["", "(上一幕) 1 / 3 第 1/3 步 下一步"],
  [">>", "上一步 1 / 3 第 3/3 步 下一幕"],
  ["9>", "上一步 3 / 3 第 2/2 步 (下一幕)"],
  ["x", "返回主线 补充幕 · 1 第 1/2 步 下一步"],
  ["xy", "返回主线 补充幕 · 2  返回主线"],
  ["s9", "上一幕 3 / 3  (下一幕)"],
])("the bottom bar after %j", (moves, expected) => {
  const { back, forward, counter, stepLine } = describeProgress(after(moves), SCRIPT);
  const shown = ({ label, enabled }: typeof back) => (enabled ? label : `(${label})`);
  expect([shown(back), counter, stepLine, shown(forward)].join(" ")).toBe(expected);
});

test("an empty route leads nowhere", () => {
  expect(describeProgress(START, scriptWithout("a", "b", "c"))).toMatchObject({
    counter: "0 / 0",
    back: { enabled: false },
    forward: { enabled: false },
  });
});

// The fake timers must be in place before `toggle` starts the interval, and the hook restores the
// real ones even if an expectation fails. Against a target of 10 minutes, 600 seconds just meet it
// and 601 exceed it. The last lines reset a running clock, which has to stop as well as go back to
// zero.
test("the rehearsal counts only while it runs, and is over time after its target", ({
  onTestFinished,
}) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const rehearsal = createRehearsal();
  const afterSeconds = (seconds: number) => {
    vi.advanceTimersByTime(seconds * 1000);
    return describeRehearsal(rehearsal.get().seconds, 10);
  };
  rehearsal.toggle();
  expect(afterSeconds(600)).toEqual({ text: "10:00/10:00", overTime: false });
  expect(afterSeconds(1)).toEqual({ text: "10:01/10:00", overTime: true });
  rehearsal.pause();
  expect(afterSeconds(5).text).toBe("10:01/10:00");
  rehearsal.toggle();
  rehearsal.reset();
  expect(afterSeconds(5).text).toBe("00:00/10:00");
});
