/*
 * Puts the engine through long runs of random edits and checks what comes out. Two tests share
 * network, where act turns a device's edit into an update for the other two, deliver hands updates
 * over late or out of order, and expectAgreement empties the queue before comparing. expectSound
 * checks one device by loading its snapshot elsewhere. The last test stays on one device and walks
 * its history back and forth. The seed is part of each test's name and steers the random choices.
 */
import { type EngineReply, GROUPS_EXTENSION, readGroups } from "@velmora/format";
import { afterEach, expect, test, vi } from "vitest";
import { EngineClient, engineWith } from "@/tests/support/engineClient";
import { type SeededRandom, seedsOr } from "@/tests/support/random";
import { randomEdit } from "@/tests/support/randomEdits";
import { seedEverything } from "@/tests/support/seedEverything";
import { parsePortable } from "./portable";

const SEEDS = seedsOr(1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12);
const BRANCHES = "甲\n  甲一\n  甲二\n  甲三\n乙\n  乙一\n丙\n丁";
const UNEXPECTED_FAILURE = "操作未完成，当前内容已保留。";

afterEach(() => void vi.unstubAllGlobals());

const portableOf = async (engine: EngineClient) => (await engine.bundle()).portable;

async function expectSound(engine: EngineClient) {
  const { documentId: id, snapshotBase64, portable } = await engine.bundle();
  const fresh = new EngineClient();
  await fresh.run("importCloudDocument", { id, snapshotBase64, openAfter: true });
  // A fresh client that was given nothing but the snapshot must show the same content, so none of
  // it may live only in the running engine.
  expect(portable).toEqual(await portableOf(fresh));

  for (const { nodes, relations, extensions } of parsePortable(portable).sheets) {
    const ids = nodes.map((node) => node.id);
    expect(ids).toEqual(expect.arrayContaining(relations.flatMap(({ from, to }) => [from, to])));
    const { boundaries, summaries } = readGroups(extensions?.[GROUPS_EXTENSION]);
    for (const { parentId, startNodeId, endNodeId } of [...boundaries, ...summaries]) {
      // If no node has this parentId, the one member allowed is the sheet's first node.
      const siblings = nodes.find((node) => node.id === parentId)?.children ?? ids.slice(0, 1);
      expect(siblings.slice(siblings.indexOf(startNodeId))).toContain(endNodeId);
      // With a start that is not among the siblings, indexOf gives -1 and the slice above holds
      // just the last sibling, so this check is what rules that case out.
      expect(siblings).toContain(startNodeId);
    }
  }
}

/** Three devices with one document, whose updates arrive late and in any order. */
async function network(random: SeededRandom) {
  const first = await engineWith("计划", BRANCHES);
  const devices = [first, new EngineClient(), new EngineClient()];
  for (const device of devices) await device.pullFrom(first);
  const { id } = first.document;
  const inFlight: { to: EngineClient; update: string }[] = [];

  /** An update that comes before those it builds on is refused, and is sent again later. */
  async function deliver(index: number) {
    const [message] = inFlight.splice(index, 1);
    if (!message) return;
    const payload = { id, updatesBase64: [message.update], deltaRecords: true };
    const reply = await message.to.request("importCloudDocument", payload);
    if (reply.ok) return;
    // Missing earlier changes is the one refusal expected. The message goes back to its old place,
    // which keeps the queue in the order of sending; expectAgreement needs that.
    expect(reply.message).toContain("缺少更早的修改");
    inFlight.splice(index, 0, message);
  }

  async function act(device: EngineClient, action: () => Promise<EngineReply>) {
    // Read before the action, so the delta exported afterwards holds just what the action changed.
    const { versionVectorBase64: remoteVersionVectorBase64 } = await device.bundle();
    const reply = await action();
    expect(reply.message).not.toBe(UNEXPECTED_FAILURE);
    const { cloudBundle } = await device.ask("exportCloudBundle", {
      id,
      remoteVersionVectorBase64,
    });
    const update = cloudBundle.deltaBase64;
    if (!reply.ok) expect(update).toBe("");
    for (const to of devices) if (update && to !== device) inFlight.push({ to, update });
    // A chance of 0.8 means four attempts per action on average, each among the six oldest
    // messages. An action adds two messages at most, so the queue tends to stay short.
    while (random.chance(0.8)) await deliver(random.int(0, Math.min(inFlight.length - 1, 5)));
  }

  async function expectAgreement() {
    // The oldest message can be applied: whatever it builds on was sent earlier and has left the
    // queue. Without that order the loop might never end, since a refused message returns to index
    // 0.
    while (inFlight.length > 0) await deliver(0);
    const { portable, versionVectorBase64 } = await first.bundle();
    for (const device of devices) {
      await expectSound(device);
      expect(await device.bundle()).toMatchObject({ portable, versionVectorBase64 });
    }
  }

  return { first, devices, act, expectAgreement };
}

const TRAVELS = ["undo", "undo", "redo"] as const;

test.each(SEEDS)("three devices end with one sound document (seed %i)", async (seed) => {
  const random = seedEverything(seed);
  const { devices, act, expectAgreement } = await network(random);
  for (let step = 0; step < 250; step++) {
    const device = random.pick(devices);
    await act(device, () =>
      random.chance(0.25) ? device.request(random.pick(TRAVELS), {}) : randomEdit(device, random),
    );
    // Updates are still under way here, so a device has to be sound at a halfway stage too.
    if (step % 10 === 0) await expectSound(device);
  }
  await expectAgreement();
});

/** All different, but made of the same few words. */
const SENTENCES = ["", "我们", "我们改为", "改为"].flatMap((who) =>
  ["周五", "周一", "下周一", "下周五"].flatMap((when) =>
    ["发布", "内部发布", "发布新版", "评审", "内部评审", "评审后发布", "再发布🌊"].map(
      (what) => `${who}${when}${what}。`,
    ),
  ),
);

function textsOf(device: EngineClient) {
  const { id: nodeId, title, note, stagePrivateNote } = device.document.nodes[1] ?? {};
  if (!nodeId) throw new Error("The first branch is gone.");
  // Cuts after each full stop and keeps an unfinished rest as a piece of its own, which then fails
  // the comparison with SENTENCES. Empty text has no match and gives an empty list.
  const split = (text = "") => text.match(/[^。]*。|[^。]+$/g) ?? [];
  return [
    {
      sentences: split(title),
      write: (title: string) => device.run("setTitle", { nodeId, title }),
    },
    { sentences: split(note), write: (note: string) => device.run("setNote", { nodeId, note }) },
    {
      sentences: split(stagePrivateNote),
      write: (privateNote: string) =>
        device.run("setNodeStagePrivacy", { nodeId, visibility: "public", privateNote }),
    },
  ];
}

const sentencesOn = (device: EngineClient) => textsOf(device).flatMap(({ sentences }) => sentences);

test.each(SEEDS)("what a device wrote and nobody deleted survives (seed %i)", async (seed) => {
  const random = seedEverything(seed);
  const { first, devices, act, expectAgreement } = await network(random);
  // The title 甲 is not in SENTENCES, so it goes first. The test also counts on no undo bringing it
  // back after the document is closed and reopened.
  await act(first, () => first.run("setTitle", { nodeId: first.idOf("甲"), title: "" }));
  await expectAgreement();
  const { id } = first.document;
  await first.run("close", {});
  await first.run("open", { id });

  const unused = [...SENTENCES];
  /** Who has deleted each sentence. When two have, it stays away until both take that back. */
  const deletedBy = new Map<string, Set<EngineClient>>();
  /** The sentences that each device has written or deleted: all that its undo may touch. */
  const handled = new Map(devices.map((device) => [device, new Set<string>()]));

  function edit(device: EngineClient) {
    const { sentences, write } = random.pick(textsOf(device));
    const at = random.int(0, sentences.length);
    if (random.chance(0.05)) return write("");
    if (random.chance(0.25)) return write(sentences.toSpliced(at, 1).join(""));
    // Taken out of unused, so no sentence is written as new twice and a change in its count can be
    // traced.
    const fresh = unused.splice(random.int(0, unused.length - 1), 1);
    return write(sentences.toSpliced(at, 0, ...fresh).join(""));
  }

  while (unused.length > 0) {
    const device = random.pick(devices);
    await act(device, async () => {
      const before = sentencesOn(device);
      const travels = random.chance(0.35);
      const reply = await (travels ? device.request(random.pick(TRAVELS), {}) : edit(device));
      const after = sentencesOn(device);
      expect(SENTENCES).toEqual(expect.arrayContaining(after));
      for (const sentence of new Set([...before, ...after])) {
        const count = (all: string[]) => all.filter((one) => one === sentence).length;
        if (count(after) === count(before)) continue;
        if (travels) expect(handled.get(device)).toContain(sentence);
        handled.get(device)?.add(sentence);
        const deleters = deletedBy.get(sentence) ?? new Set();
        deletedBy.set(sentence, deleters);
        // A higher count means the device wrote the sentence or took its deletion back; a lower
        // one marks it as a deleter. A new sentence starts with an empty set and so counts as
        // standing.
        if (count(after) > count(before)) deleters.delete(device);
        else deleters.add(device);
      }
      return reply;
    });
  }
  await expectAgreement();
  const standing = [...deletedBy].flatMap(([sentence, { size }]) => (size === 0 ? sentence : []));
  expect(sentencesOn(first)).toEqual(expect.arrayContaining(standing));
  expect(SENTENCES).toEqual(expect.arrayContaining(sentencesOn(first)));
});

test.each(SEEDS)("undo and redo retrace every step on one device (seed %i)", async (seed) => {
  const random = seedEverything(seed);
  const engine = await engineWith("计划", BRANCHES);
  let last = await engine.bundle();
  const states = [last.portable];
  while (states.length <= 80) {
    await randomEdit(engine, random);
    const now = await engine.bundle();
    // An edit that leaves updatedAt alone is taken to have no undo step, so it must not add a
    // state.
    if (now.updatedAt !== last.updatedAt) states.push(now.portable);
    last = now;
  }

  // The last state is the present one, hence slice(1). The 80 undos end at the start, and canUndo
  // then shows that no step is left over.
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

  // This goes through the portable form rather than a snapshot: after so many edits it must
  // survive an import unchanged.
  const copy = new EngineClient();
  const { documentId: id, portable } = last;
  await copy.run("importCloudDocument", { id, portable, openAfter: true });
  expect(await portableOf(copy)).toEqual(portable);
});
