import { type EngineReply, GROUPS_EXTENSION, readGroups } from "@velmora/format";
import { afterEach, expect, test, vi } from "vitest";
import { EngineClient, engineWith } from "@/tests/support/engineClient";
import { type SeededRandom, seededRandom } from "@/tests/support/random";
import { randomEdit } from "@/tests/support/randomEdits";
import { parsePortable } from "./portable";

const SEEDS = Array.from({ length: 12 }, (_, i) => i + 1);
const BRANCHES = "甲\n  甲一\n  甲二\n  甲三\n乙\n  乙一\n丙\n丁";
const UNEXPECTED_FAILURE = "操作未完成，当前内容已保留。";

/** Ids and peers come from the seed too, so that a failing run replays exactly. */
function seedEverything(seed: number): SeededRandom {
  const random = seededRandom(seed);
  vi.stubGlobal("crypto", {
    getRandomValues: (bytes: Uint8Array) => bytes.map(() => random.int(0, 255)),
  });
  return random;
}

afterEach(() => void vi.unstubAllGlobals());

const portableOf = async (engine: EngineClient) => (await engine.bundle()).portable;

async function expectSound(engine: EngineClient) {
  const { documentId: id, snapshotBase64, portable } = await engine.bundle();
  const fresh = new EngineClient();
  await fresh.run("importCloudDocument", { id, snapshotBase64, openAfter: true });
  expect(portable).toEqual(await portableOf(fresh));

  for (const { nodes, relations, extensions } of parsePortable(portable).sheets) {
    const ids = nodes.map((node) => node.id);
    expect(ids).toEqual(expect.arrayContaining(relations.flatMap(({ from, to }) => [from, to])));
    const { boundaries, summaries } = readGroups(extensions?.[GROUPS_EXTENSION]);
    for (const { parentId, startNodeId, endNodeId } of [...boundaries, ...summaries]) {
      const siblings = nodes.find((node) => node.id === parentId)?.children ?? ids.slice(0, 1);
      expect(siblings.slice(siblings.indexOf(startNodeId))).toContain(endNodeId);
      expect(siblings).toContain(startNodeId);
    }
  }
}

test.each(SEEDS)("three devices end with one sound document (seed %i)", async (seed) => {
  const random = seedEverything(seed);
  const first = await engineWith("计划", BRANCHES);
  const devices = [first, new EngineClient(), new EngineClient()];
  for (const device of devices) await device.pullFrom(first);
  const { id } = first.document;
  const inFlight: { to: EngineClient; update: string }[] = [];

  /** An update that comes before those it builds on is refused, and is sent again later. */
  async function deliverOne() {
    const [message] = inFlight.splice(random.int(0, inFlight.length - 1), 1);
    if (!message) return;
    const payload = { id, updatesBase64: [message.update], deltaRecords: true };
    const reply = await message.to.request("importCloudDocument", payload);
    if (reply.ok) return;
    expect(reply.message).toContain("缺少更早的修改");
    inFlight.push(message);
  }

  for (let step = 0; step < 250; step++) {
    const device = random.pick(devices);
    const { versionVectorBase64: remoteVersionVectorBase64 } = await device.bundle();
    const reply: EngineReply = random.chance(0.25)
      ? await device.request(random.pick(["undo", "undo", "redo"] as const), {})
      : await randomEdit(device, random);
    expect(reply.message).not.toBe(UNEXPECTED_FAILURE);

    const { cloudBundle } = await device.ask("exportCloudBundle", {
      id,
      remoteVersionVectorBase64,
    });
    const update = cloudBundle.deltaBase64;
    if (!reply.ok) expect(update).toBe("");
    for (const to of devices) if (update && to !== device) inFlight.push({ to, update });
    while (random.chance(0.75)) await deliverOne();
    if (step % 10 === 0) await expectSound(device);
  }
  while (inFlight.length > 0) await deliverOne();

  const { portable, versionVectorBase64 } = await first.bundle();
  for (const device of devices) {
    await expectSound(device);
    expect(await device.bundle()).toMatchObject({ versionVectorBase64 });
    expect(await portableOf(device)).toEqual(portable);
  }
});

test.each(SEEDS)("undo and redo retrace every step on one device (seed %i)", async (seed) => {
  const random = seedEverything(seed);
  const engine = await engineWith("计划", BRANCHES);
  let last = await engine.bundle();
  const states = [last.portable];
  while (states.length <= 80) {
    await randomEdit(engine, random);
    const now = await engine.bundle();
    if (now.updatedAt !== last.updatedAt) states.push(now.portable);
    last = now;
  }

  for (const state of states.toReversed().slice(1)) {
    await engine.run("undo", {});
    expect(await portableOf(engine)).toEqual(state);
  }
  expect(engine.document.canUndo).toBe(false);
  for (const state of states.slice(1)) {
    await engine.run("redo", {});
    expect(await portableOf(engine)).toEqual(state);
  }
  expect(engine.document.canRedo).toBe(false);

  const copy = new EngineClient();
  const { documentId: id, portable } = last;
  await copy.run("importCloudDocument", { id, portable, openAfter: true });
  expect(await portableOf(copy)).toEqual(portable);
});
