// Checklists, price lists and titles with numbers in them, which several people write to at once.
import { afterEach, expect, test, vi } from "vitest";
import { EngineClient, engineWith } from "@/tests/support/engineClient";
import { type SeededRandom, seedsOr } from "@/tests/support/random";
import { seedEverything } from "@/tests/support/seedEverything";

/**
 * Each seed makes one test case, so a failing run can be repeated from the seed in its title.
 */
const SEEDS = seedsOr(1, 2, 3, 4, 5, 6);
/**
 * 48 names, none of them part of another: linesByName finds a line's name by searching for it, and
 * an overlap would give one line two names.
 */
const GOODS =
  "牛奶 鸡蛋 面包 退烧药 相机 充电器 护照 雨伞 毛巾 牙刷 牙膏 拖鞋 帽子 墨镜 防晒霜 水壶 饼干 苹果 香蕉 橙子 胡萝卜 土豆 番茄 洋葱 大米 面条 酱油 食盐 白糖 花生油 纸巾 洗衣液 手电筒 电池 创可贴 口罩 耳机 数据线 身份证 钱包 钥匙 睡袋 帐篷 地图 笔记本 铅笔 橡皮 尺子".split(
    " ",
  );
/** Alike enough for any two to give a third when their digits are mixed. */
const VALUES =
  "3000 3500 4000 45 5 4 14:00 14:30 15:00 5月12日 5月13日 6月12日 2026-12-27 2027-12-28 3,500.00 3,600.50 v1.2 v2.3 12.5% 三 十二".split(
    " ",
  );

afterEach(() => void vi.unstubAllGlobals());

interface Place {
  write(device: EngineClient, text: string, base?: string): Promise<unknown>;
  read(device: EngineClient): string;
}

/**
 * Goes by position, since the title test rewrites the very name that the fallback looks for.
 */
const topicOf = (device: EngineClient) => device.document.nodes[1] ?? device.topic("清单");
const TITLE: Place = {
  write: (device, title, base) =>
    device.run("setTitle", { nodeId: topicOf(device).id, title, base }),
  read: (device) => topicOf(device).title,
};
/**
 * Looked up by test name. The lookup may give undefined as far as the types know, so the callers
 * fall back to TITLE.
 */
const NOTES: Record<string, Place> = {
  "a note": {
    write: (device, note, base) =>
      device.run("setNote", { nodeId: topicOf(device).id, note, base }),
    read: (device) => topicOf(device).note ?? "",
  },
  "a speaker note": {
    write: (device, privateNote, base) =>
      device.run("setNodeStagePrivacy", { nodeId: topicOf(device).id, privateNote, base }),
    read: (device) => topicOf(device).stagePrivateNote ?? "",
  },
};

/** Devices that edit one text in rounds. In some they are offline, in some they type at once. */
async function writers(random: SeededRandom, { write, read }: Place, text: string) {
  const first = await engineWith("计划", "清单");
  const others = [new EngineClient(), new EngineClient()].slice(0, random.int(1, 2));
  const devices = [first, ...others];

  // The first device collects from all the others before it passes anything on; with the loops
  // joined into one, an earlier device would miss what a later one brought.
  async function settle() {
    for (const device of others) await first.pullFrom(device);
    for (const device of others) await device.pullFrom(first);
    for (const device of others) expect(read(device)).toBe(read(first));
  }

  // Runs one round of edits from a settled text. It returns that text, what each writer meant to
  // leave, in device order, and what the merge made of them.
  async function round(change: (text: string) => string) {
    const before = read(first);
    const versions: string[] = [];
    const typeAtOnce = random.chance(0.3);
    for (const device of devices) {
      // Typing at once: the new text is composed from before, the device then receives what the
      // earlier writers sent, and writes its now outdated text with before as the base. The
      // version kept is the typed text, because reading it back would mix in the others' work.
      if (typeAtOnce) {
        let typed = before;
        for (let edits = random.int(0, 3); edits > 0; edits--) typed = change(typed);
        if (device !== first) await device.pullFrom(first);
        await write(device, typed, before);
        if (device !== first) await first.pullFrom(device);
        versions.push(typed);
        continue;
      }
      // Offline: each edit builds on the device's own text, and nothing is pulled until the round
      // settles.
      for (let edits = random.int(0, 3); edits > 0; edits--) {
        if (random.chance(0.2)) await device.request(random.pick(["undo", "redo"]), {});
        else await write(device, change(read(device)));
      }
      // Read back and not computed, since an undo or redo may have led to any earlier state.
      versions.push(read(device));
    }
    await settle();
    return { before, versions, merged: read(first) };
  }

  for (const device of others) await device.pullFrom(first);
  await write(first, text);
  // So that undo does not take back the text as a whole.
  const { id } = first.document;
  await first.run("close", {});
  await first.run("open", { id });
  await settle();
  return round;
}

/**
 * The part after the last space: "- [ ] 牛奶 3000" gives "3000". Without a space it is the whole
 * text, and a missing line gives "".
 */
const valueIn = (line = "") => line.slice(line.lastIndexOf(" ") + 1);

/** Checks each named piece: as its only writer left it, or with a value that one of them wrote. */
function expectEachAsLeft(
  { before, versions, merged }: { before: string; versions: string[]; merged: string },
  piecesOf: (text: string) => Map<string, string>,
  shape: RegExp,
) {
  const story = JSON.stringify({ before, versions, merged }, null, 1);
  const [start, end, ...left] = [before, merged, ...versions].map(piecesOf);
  if (!start || !end) throw new Error("Nothing was written.");
  for (const name of new Set([start, end, ...left].flatMap((pieces) => [...pieces.keys()]))) {
    // Undefined stands for a piece that a writer removed, so a removal counts as a change, while a
    // name absent both before and after does not.
    const changes = left.map((pieces) => pieces.get(name)).filter((it) => it !== start.get(name));
    const piece = end.get(name);
    // The same change made by two writers counts as one. With start 3000 and versions 3000 and
    // 3500, the merge must hold the 3500 piece exactly.
    if (new Set(changes).size < 2) {
      expect(piece, `${name} in ${story}`).toBe(changes.length > 0 ? changes[0] : start.get(name));
    } else {
      // A missing piece fails here, so when one writer removes a line and another changes it, the
      // line has to stay.
      expect(piece, story).toMatch(shape);
      expect(changes.map(valueIn).concat(valueIn(start.get(name))), story).toContain(
        valueIn(piece),
      );
    }
  }
}

/** When both add the same detail and one also corrects the amount, the two stand side by side. */
const LINE = /^- \[[ x]\] (（急）)?\p{L}+(，要好的)? \S+?(，要好的 \S+)?$/u;

/** One person's change to a list. */
function changeList(text: string, random: SeededRandom, unused: string[]): string {
  // Splitting an empty text would give one empty line, not none.
  const lines = text ? text.split("\n") : [];
  const at = random.int(0, Math.max(0, lines.length - 1));
  const line = lines[at];
  const added = () => `- [ ] ${unused.pop()} ${random.pick(VALUES)}`;
  // A short list can only grow, so removals never use it up.
  if (!line || lines.length < 4) return [...lines, added()].join("\n");
  const rest = lines.toSpliced(at, 1);
  const place = random.int(0, lines.length);
  // The choices are functions so that just the chosen one runs; otherwise each call would use up
  // names from unused. The two lookarounds keep a mark or a detail from being added twice.
  const changed = random.pick([
    () => lines.toSpliced(place, 0, added()),
    () => lines.toSpliced(place, 0, added(), added()),
    () => rest,
    () => rest.toSpliced(place, 0, line),
    () => lines.with(at, line.replace(/\[.\]/, line.includes("[ ]") ? "[x]" : "[ ]")),
    () => lines.with(at, line.replace(/\S+$/, random.pick(VALUES))),
    () => lines.with(at, line.replace(/\] (?!（急）)/, "] （急）")),
    () => lines.with(at, line.replace(/(?<!好的) (\S+)$/, "，要好的 $1")),
  ])();
  return changed.join("\n");
}

const linesByName = (text: string) => {
  const lines = text ? text.split("\n") : [];
  const byName = new Map(
    lines.map((line) => [GOODS.filter((name) => line.includes(name)).join("+"), line]),
  );
  // Two lines of the same goods share one key, so a line that the merge doubled leaves the map
  // smaller than the list.
  expect(byName.size, text).toBe(lines.length);
  return byName;
};

test.each(Object.keys(NOTES).flatMap((place) => SEEDS.map((seed) => [place, seed] as const)))(
  "in %s, a line that one person alone touched ends as they left it (seed %i)",
  async (name, seed) => {
    const random = seedEverything(seed);
    const unused = [...GOODS].sort(() => random.next() - 0.5);
    const list = unused.splice(0, 7).map((goods) => `- [ ] ${goods} ${random.pick(VALUES)}`);
    const round = await writers(random, NOTES[name] ?? TITLE, list.join("\n"));
    // A round uses at most 3 devices × 3 edits × 2 new lines = 18 names, so with more than 18 left
    // none can run out halfway.
    while (unused.length > 18) {
      const outcome = await round((text) => changeList(text, random, unused));
      expectEachAsLeft(outcome, linesByName, LINE);
    }
  },
);

test.each(SEEDS)("undo and redo retrace every change of a list (seed %i)", async (seed) => {
  const random = seedEverything(seed);
  const unused = [...GOODS];
  const device = await engineWith("计划", "清单");
  const { write, read } = NOTES["a note"] ?? TITLE;
  // Starts with the empty note. Texts that come out unchanged are not recorded, as no undo step is
  // expected for them. For "", A, B the undos must show A and "", the redos A and B.
  const states = [""];
  while (unused.length > 18) {
    await write(device, changeList(read(device), random, unused));
    if (read(device) !== states.at(-1)) states.push(read(device));
  }
  for (const state of states.toReversed().slice(1)) {
    await device.run("undo", {});
    expect(read(device)).toBe(state);
  }
  for (const state of states.slice(1)) {
    await device.run("redo", {});
    expect(read(device)).toBe(state);
  }
});

test.each(SEEDS)("a title holds only values that somebody wrote (seed %i)", async (seed) => {
  const random = seedEverything(seed);
  const facts = ["出发", "集合", "预算", "人数"].map((name) => `${name} ${random.pick(VALUES)}`);
  const round = await writers(random, TITLE, facts.join("，"));
  // Keyed by the word before the space. The full-width comma parts the facts, so 3,500.00 with its
  // plain comma stays in one piece.
  const factsByName = (text: string) =>
    new Map(text.split("，").map((fact) => [fact.split(" ")[0] ?? "", fact]));
  for (let i = 0; i < 15; i++) {
    const outcome = await round((text) => {
      const all = text.split("，");
      const at = random.int(0, all.length - 1);
      // Changes the value and keeps the name, so the same four facts exist in every round.
      return all.with(at, `${all[at]?.split(" ")[0]} ${random.pick(VALUES)}`).join("，");
    });
    expectEachAsLeft(outcome, factsByName, /^\p{L}+ \S+$/u);
  }
});
