// Whoever types on without waiting gets what he would have got by waiting after every key.
import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, test } from "vitest";
import { editWithKeyboard } from "@/tests/support/keyboard";
import { type SeededRandom, seededRandom, seedsOr } from "@/tests/support/random";
import { restoreInput } from "./commands/recovery";

type Platform = Parameters<typeof editWithKeyboard>[0];

async function turns(count: number): Promise<undefined> {
  for (let turn = 0; turn < count; turn++) await nextTurn();
}

/** Types on the topic 负责人, and gives what has become of its branch. */
async function play(platform: Platform, keys: string, haste?: SeededRandom) {
  const screen = await editWithKeyboard(platform);
  const { editor, device } = screen;
  await screen.view.onSelect(screen.topic("负责人"));
  await screen.untilIdle();
  const slowness = haste?.pick([1, 5, 20]) ?? 0;
  if (haste) device.page.intercept = () => turns(haste.int(0, slowness));
  const gap = haste?.pick([0, 1, 4]) ?? 0;
  await screen.type(keys, haste ? () => turns(haste.int(0, gap)) : screen.untilIdle);
  const { editing, recovery, notice } = editor.now;
  if (editing) await screen.type("{Escape}", screen.untilIdle);
  const topics = screen.outline(screen.topic("分工").id);
  screen.stop();
  device.stop();
  return { topics, open: editing?.text, recovery, notice };
}

test.each([
  ["{Tab}(ni你)2{Escape}{Enter}(hao好){Escape}", "负责人(你2() 好()) 协作方()"],
  // In a new topic it has nothing to delete, and in one that is renamed everything.
  ["{Tab}c{Escape}{Enter}{Backspace}ac{Escape}", "负责人(c() ac()) 协作方()"],
  ["{F2}c{Escape}{F2}{Backspace}{Escape}", "() 协作方()"],
  ["{F2}c{Escape}{F2}ab{Backspace}{Backspace}{Escape}", "() 协作方()"],
  ["{Tab}c{Escape}{F2}", "负责人(c()) 协作方()"],
  // A key that opens a title is text from then on.
  ["{Tab}c{Escape}{Enter} {Tab}{Enter}a{Escape}", "负责人(c()  \na()) 协作方()"],
  ["{Tab}a{Blur}b{Escape}{Enter}c{Blur}d{Escape}", "负责人(ab() cd()) 协作方()"],
  ["{F2}c{Blur}b{Escape}", "cb() 协作方()"],
  // The title before closes in the middle of a word.
  ["{F2}c{Escape}{Enter}1(ni你){Escape}", "c() 1你() 协作方()"],
  // A letter that falls on the map.
  ["{Tab}a{Escape}x", "负责人(a()) 协作方()"],
  ["{Tab}a{Escape}x{Enter}(ni你){Escape}", "负责人(a() 你()) 协作方()"],
  // The same title once more, and on.
  ["{F2}(hao好){Escape}{F2}(hao好)b{Escape}", "好b() 协作方()"],
])("%s makes %s at any pace", async (keys, topics) => {
  for (const platform of ["android", "browser"] as const) {
    for (const seed of [undefined, 1, 2, 3]) {
      const outcome = await play(platform, keys, seed === undefined ? seed : seededRandom(seed));
      expect({ platform, seed, ...outcome }).toMatchObject({
        topics,
        recovery: null,
        notice: "",
      });
    }
  }
});

test("only a key that opens a title calls the keyboard, which then moves to that title", async () => {
  const { editor, type, loseRightToEdit, view, topic } = await editWithKeyboard("android");
  await view.onSelect(topic("负责人"));
  await type("{Tab}ab{Escape}{F2}", () => turns(0));
  expect(editor.now).toMatchObject({ editing: { text: "ab" }, typeAhead: null });
  await type("{Escape}", () => turns(0));

  async function staysAway() {
    expect(editor.now.typeAhead).toBeNull();
  }
  void editor.run(() => turns(9));
  await type("x{Escape}", staysAway);
  loseRightToEdit();
  void editor.run(() => turns(9));
  await type("{Enter}", staysAway);
});

test("text for a topic that does not come stays out of other titles, and can be restored", async () => {
  const { editor, device, type, untilIdle, view, topic } = await editWithKeyboard("browser");
  await view.onSelect(topic("项目梳理"));
  await type("{F2}a", untilIdle);
  // The root has no siblings.
  await type("{Escape}{Enter}b", () => turns(0));
  expect(editor.now).toMatchObject({ editing: null, recovery: { kind: "child", text: "b" } });
  await restoreInput(editor);
  expect(editor.now.editing?.text).toBe("b");

  device.page.refuse("setTitle", "写入失败");
  await type("{Escape}{Enter}c", () => turns(0));
  expect(editor.now).toMatchObject({ editing: { text: "b" }, notice: "写入失败" });
});

/** Some topics, each with an opening key before its text, and mostly one that closes it after. */
function randomKeys({ int, pick, chance }: SeededRandom): string {
  const words = ["a", "b", "1", "(ni你)", "(jihua计划)", "(okok)"];
  const parts = [...words, ...words, " ", "{Enter}", "{Tab}", "{Backspace}"];
  function topic() {
    const text = Array.from({ length: int(0, 4) }, () => pick(parts)).join("");
    return pick(["{Tab}", "{Enter}", "{F2}", " "]) + (chance(0.2) ? "{Backspace}" : "") + text;
  }
  const close = () => `{Escape}${chance(0.2) ? pick(["x", "{Delete}"]) : ""}`;
  return Array.from({ length: int(1, 4) }, () => topic() + close()).join("") + topic();
}

test.each(["android", "browser"] as const)("random keys on %s", async (platform) => {
  for (const seed of seedsOr(1, 2, 3, 4, 5, 6, 7, 8)) {
    const random = seededRandom(seed);
    const keys = randomKeys(random);
    const quick = await play(platform, keys, random);
    expect({ seed, keys, ...quick }).toEqual({ seed, keys, ...(await play(platform, keys)) });
  }
});
