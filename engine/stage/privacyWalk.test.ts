import type { StageCommand, Subtree } from "@velmora/format";
import { expect, test, vi } from "vitest";
import { EngineClient, engineWith } from "@/tests/support/engineClient";
import { seededRandom, seedsOr } from "@/tests/support/random";
import { stageOf } from "@/tests/support/stageClient";

vi.setConfig({ testTimeout: 120_000 });

const SEEDS = seedsOr(1, 2, 3, 4);
const STEPS = 60;
const OUTLINE = [0, 1, 2, 2, 1, 0, 1, 1, 2, 0, 1, 1, 0, 1]
  .map((depth, index) => `${"  ".repeat(depth)}题${index}号`)
  .join("\n");

/** What the user has seen of each topic, from which follows whether its words are secret. */
class Witness {
  private readonly wasPrivate = new Map<string, boolean>();
  private readonly pastedAs = new Map<string, string[]>();
  private readonly undone = new Set<string>();
  private shown = new Set<string>();

  look({ document }: EngineClient, afterUndo = false): void {
    const shown = new Set(document.nodes.map(({ id }) => id));
    for (const id of this.shown) if (afterUndo && !shown.has(id)) this.undone.add(id);
    for (const { id, parentId = "", stageVisibility } of document.nodes) {
      this.wasPrivate.set(id, stageVisibility === "private" || !!this.wasPrivate.get(parentId));
      this.undone.delete(id);
    }
    this.shown = shown;
  }

  notePaste({ document }: EngineClient, { nodes }: Subtree): void {
    const pasted = document.nodes.filter(({ id }) => !this.shown.has(id));
    nodes.forEach(({ id }, index) => {
      this.pastedAs.set(id, [...(this.pastedAs.get(id) ?? []), pasted[index]?.id ?? ""]);
    });
  }

  isSecret(id: string): boolean {
    if (this.wasPrivate.get(id) && !this.undone.has(id)) return true;
    return !this.shown.has(id) && (this.pastedAs.get(id) ?? []).some((as) => this.isSecret(as));
  }
}

test.each(SEEDS)("no order of steps lets private text out (seed %i)", async (seed) => {
  const random = seededRandom(seed);
  const engine = await engineWith("计划", OUTLINE);
  const originals = engine.document.nodes.slice(1);
  for (const { id: nodeId, title } of originals) {
    await engine.run("setNote", {
      nodeId,
      note: `${title}的笔记。${"很长".repeat(random.int(0, 99))}`,
    });
  }
  let talk = await stageOf(engine);
  const witness = new Witness();
  let clipboard: { subtree: Subtree; isCut: boolean } | undefined;

  const idAmong = (items: { id: string }[] = []) => (items.length ? random.pick(items).id : "");
  const topic = () => idAmong(talk.engine.document.nodes.slice(1));
  const scene = (sceneId: string) => talk.stage.scenes.find(({ id }) => id === sceneId);
  const mark = (visibility: "public" | "private") => () =>
    talk.engine.request("setNodeStagePrivacy", { nodeId: topic(), visibility });
  const take = (action: "copySubtree" | "cutSubtree") => async () => {
    const { extras } = await talk.engine.request(action, { nodeId: topic() });
    if (extras?.subtree) clipboard = { subtree: extras.subtree, isCut: action === "cutSubtree" };
  };
  async function paste() {
    if (!clipboard) return;
    const { subtree, isCut } = clipboard;
    const { ok } = await talk.engine.request("pasteSubtree", { parentId: topic(), subtree });
    if (ok && isCut) witness.notePaste(talk.engine, subtree);
  }
  // A refusal is as good an outcome as any.
  const command = (make: (at: { sceneId: string; blockId: string }) => StageCommand) => () => {
    const sceneId = idAmong(talk.stage.scenes);
    const blockId = idAmong(scene(sceneId)?.blocks);
    return talk.apply(make({ sceneId, blockId })).catch(() => undefined);
  };
  const copyScene = command((at) => ({ type: "scene.copy", ...at, mode: "independent" }));

  const steps = Object.entries({
    hide: mark("private"),
    hideAnother: mark("private"),
    show: mark("public"),
    showAnother: mark("public"),
    move: () => talk.engine.request("moveNode", { nodeId: topic(), parentId: topic() }),
    copy: take("copySubtree"),
    cut: take("cutSubtree"),
    paste,
    cutAndPaste: async () => {
      await take("cutSubtree")();
      witness.look(talk.engine);
      await paste();
    },
    delete: () => talk.engine.request("deleteNode", { nodeId: topic() }),
    undo: () => talk.engine.request("undo", {}),
    undoAgain: () => talk.engine.request("undo", {}),
    redo: () => talk.engine.request("redo", {}),
    copyScene,
    linkScene: command((at) => ({ type: "scene.copy", ...at, mode: "linked" })),
    detach: command((at) => ({ type: "block.detach", ...at })),
    merge: command((at) => ({
      type: "scene.merge",
      ...at,
      intoSceneId: idAmong(talk.stage.scenes),
    })),
    repair: command((at) => ({
      type: "scene.overflow",
      ...at,
      action: random.pick(["split", "note", "condense"] as const),
    })),
    typeNotes: command(({ sceneId }) => ({
      type: "scene.setNotes",
      sceneId,
      notes: `${scene(sceneId)?.speakerNotes}补一句`,
    })),
    stageUndo: () => talk.step("stageUndo").catch(() => undefined),
    reopen: () => talk.reopen(),
    restart: async () => {
      const next = new EngineClient();
      await next.pullFrom(talk.engine);
      talk = await stageOf(next, talk.stage.serialized);
    },
  });

  /** What the audience of a cast has, which began before the first step. */
  let { published } = await engine.ask("projectStagePublication", {});
  async function cast(reader: EngineClient): Promise<string> {
    const { documentId, sheetId, serialized, scenes } = talk.stage;
    const revision = await reader.ask("reviseStagePublication", {
      ...{ publicationId: "pub-1", documentId, sheetId, published },
      ...(random.chance(0.3) && { shown: { serialized, sceneId: idAmong(scenes) } }),
      ...(random.chance(0.5) && { keptNodeIds: [] }),
    });
    // A version that says nothing new is not sent.
    if (random.chance(0.5)) published = revision.published;
    return JSON.stringify(revision.stagePublication.publication);
  }

  for (let count = 0; count < 6; count++) await copyScene();
  witness.look(engine);
  const trail: string[] = [];
  while (trail.length < STEPS) {
    const [name, step] = random.pick(steps);
    trail.push(name);
    // The studio is only ever open on a stage that has followed the map.
    if (name === "typeNotes") await talk.reopen();
    await step();
    witness.look(talk.engine, name.startsWith("undo"));

    // Read on another device, so that looking teaches this one nothing.
    const reader = new EngineClient();
    await reader.pullFrom(talk.engine);
    const files = await (await stageOf(reader, talk.stage.serialized)).outgoing({
      withNotes: true,
      withArchives: trail.length % 20 === 0,
    });
    const outgoing = files + (await cast(reader));
    const leaked = originals.filter(
      ({ id, title }) => witness.isSecret(id) && outgoing.includes(title),
    );
    expect(
      leaked.map(({ title }) => title),
      trail.join(" "),
    ).toEqual([]);
  }
});
