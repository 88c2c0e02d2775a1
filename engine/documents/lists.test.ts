// Checklists and price lists that several people write to at once.
import { expect, test } from "vitest";
import { EngineClient, engineWith } from "@/tests/support/engineClient";
import { type SeededRandom, seededRandom } from "@/tests/support/random";

const SEEDS = String(process.env.LIST_SEEDS ?? "1,2,3,4,5,6").split(",").map(Number);
const GOODS = [
  ..."牛奶 鸡蛋 面包 退烧药 相机 充电器 护照 雨伞 毛巾 牙刷 牙膏 拖鞋 帽子 墨镜 防晒霜 水壶".split(" "),
  ..."饼干 苹果 香蕉 橙子 胡萝卜 土豆 番茄 洋葱 大米 面条 酱油 食盐 白糖 花生油 纸巾 洗衣液".split(" "),
  ..."手电筒 电池 创可贴 口罩 耳机 数据线 身份证 钱包 钥匙 睡袋 帐篷 地图 笔记本 铅笔 橡皮 尺子".split(" "),
];
const PRICES = ["3000", "3,500.00", "12.5", "45", "14:00", "5月12日", "2026-12-27", "v1.2", "12.5%", "三", "十二"];

interface Texts {
  write(device: EngineClient, text: string, base?: string): Promise<unknown>;
  read(device: EngineClient): string;
}

const nodeOf = (device: EngineClient) => device.document.nodes[1];
const nodeId = (device: EngineClient) => nodeOf(device)?.id ?? "";
const PLACES: Record<string, Texts> = {
  note: {
    write: (device, note, base) => device.run("setNote", { nodeId: nodeId(device), note, base }),
    read: (device) => nodeOf(device)?.note ?? "",
  },
  speakerNote: {
    write: (device, privateNote, base) =>
      device.run("setNodeStagePrivacy", { nodeId: nodeId(device), privateNote, base }),
    read: (device) => nodeOf(device)?.stagePrivateNote ?? "",
  },
};

const nameIn = (line: string) => GOODS.filter((name) => line.includes(name)).join("+");

/** One person's change to the list. */
function changed(text: string, random: SeededRandom, unused: string[]): string {
  const lines = text ? text.split("\n") : [];
  const at = random.int(0, Math.max(0, lines.length - 1));
  const line = lines[at];
  const added = () => `- [ ] ${unused.pop()} ${random.pick(PRICES)}`;
  if (!line || lines.length < 4) return [...lines, added()].join("\n");
  switch (random.pick(["add", "add", "tick", "tick", "delete", "move", "price", "detail", "front"])) {
    case "add":
      return lines.toSpliced(random.int(0, lines.length), 0, ...(random.chance(0.3) ? [added(), added()] : [added()])).join("\n");
    case "tick":
      return lines.with(at, line.includes("[ ]") ? line.replace("[ ]", "[x]") : line.replace("[x]", "[ ]")).join("\n");
    case "delete":
      return lines.toSpliced(at, 1).join("\n");
    case "move": {
      const rest = lines.toSpliced(at, 1);
      return rest.toSpliced(random.int(0, rest.length), 0, line).join("\n");
    }
    case "price":
      return lines.with(at, line.replace(/\S+$/, random.pick(PRICES))).join("\n");
    case "front":
      return lines.with(at, line.replace(/\] (?!（急)/, "] （急）")).join("\n");
    default:
      return lines.with(at, line.replace(/(?<!好的) (\S+)$/, "，要好的 $1")).join("\n");
  }
}

const linesByName = (text: string) =>
  new Map((text ? text.split("\n") : []).map((line) => [nameIn(line), line]));

function expectEachAsLeft(before: string, versions: string[], merged: string) {
  const [start, end] = [linesByName(before), linesByName(merged)];
  const left = versions.map(linesByName);
  const story = JSON.stringify({ before, versions, merged }, null, 1);
  for (const name of new Set([start, ...left, end].flatMap((lines) => [...lines.keys()]))) {
    const changes = left.map((lines) => lines.get(name)).filter((line) => line !== start.get(name));
    const distinct = [...new Set(changes)];
    if (distinct.length <= 1) {
      const expected = changes.length > 0 ? distinct[0] : start.get(name);
      expect(end.get(name), `${name} in ${story}`).toBe(expected);
    } else {
      const price = end.get(name)?.split(" ").at(-1);
      const prices = [start, ...left].map((lines) => lines.get(name)?.split(" ").at(-1));
      expect(prices, `${name} in ${story}`).toContain(price);
      expect(end.get(name), story).toMatch(/^- \[[ x]\] (（急）)?\p{L}+(，要好的)? \S+$/u);
    }
  }
  expect(merged ? merged.split("\n").length : 0, story).toBe(end.size);
}

test.each(Object.keys(PLACES).flatMap((place) => SEEDS.map((seed) => [place, seed] as const)))(
  "%s: a line that one person alone touched ends as they left it (seed %i)",
  async (place, seed) => {
    const { write, read } = PLACES[place] as Texts;
    const random = seededRandom(seed);
    const unused = [...GOODS].sort(() => random.next() - 0.5);
    const first = await engineWith("计划", "清单");
    const devices = [first, new EngineClient(), new EngineClient()].slice(0, random.int(2, 3));
    for (const device of devices) await device.pullFrom(first);
    const settle = async () => {
      for (const device of devices) if (device !== first) await first.pullFrom(device);
      for (const device of devices) if (device !== first) await device.pullFrom(first);
      for (const device of devices) expect(read(device)).toBe(read(first));
    };
    let text = "";
    for (let i = 0; i < 7; i++) text += `${i ? "\n" : ""}- [ ] ${unused.pop()} ${random.pick(PRICES)}`;
    await write(first, text);
    await settle();

    while (unused.length > 14) {
      const before = read(first);
      const versions: string[] = [];
      for (const device of devices) {
        for (let edits = random.int(0, 3); edits > 0; edits--) {
          if (random.chance(0.2)) await device.request(random.pick(["undo", "redo"]), {});
          else await write(device, changed(read(device), random, unused));
        }
        versions.push(read(device));
      }
      await settle();
      expectEachAsLeft(before, versions, read(first));
    }
  },
);
