/*
 * Plays random steps of one author on two devices and checks that no sentence disappears unless
 * the author saw it go. Each step is taken under the clock of its device, and edits compare the
 * talk before and after to keep `kept`, the set of sentences that must survive. At the end both
 * devices are synced and each must show the whole set. Runs repeat by seed, and the trail of steps
 * becomes the message of a failure.
 */
import type { StageCommand, StagePayload } from "@velmora/format";
import { afterEach, expect, test, vi } from "vitest";
import { runPass, sharedMap, signIn } from "@/tests/support/cloudDevices";
import { type Device, succeeds } from "@/tests/support/device";
import { type SeededRandom, seededRandom, seedsOr } from "@/tests/support/random";

const STEPS = 60;

// A step that throws never reaches its own `mockRestore`, and its shifted clock would carry over
// into the next seed.
afterEach(() => vi.restoreAllMocks());

/** How often the author can find each sentence in the studio. */
function sentencesIn({ scenes }: StagePayload): ReadonlyMap<string, number> {
  // Searches the whole JSON of the scenes, so a sentence counts wherever it stands, be it in
  // notes, block text or a title.
  const found = JSON.stringify(scenes).match(/第\d+句/g) ?? [];
  return new Map(
    Map.groupBy(found, (sentence) => sentence)
      .entries()
      .map(([sentence, places]) => [sentence, places.length]),
  );
}

type World = Awaited<ReturnType<typeof sharedMap>>;

/** One author with two devices, whose clocks are hours apart. */
class Author {
  private readonly kept = new Set<string>();
  private count = 0;
  readonly trail: string[] = [];

  constructor(
    private readonly world: World,
    private readonly random: SeededRandom,
  ) {}

  /** Presents the map, on whatever the device has of it. */
  private async open(device: Device): Promise<StagePayload> {
    const { id, service } = this.world;
    // The device may have no copy of the map, for instance after `removeCopy` or `signOut`. It
    // then goes online, signs in and pulls the map, even if an earlier step had taken it offline.
    if (!device.core.currentRecords?.some((record) => record.id === id)) {
      await this.connect(device);
      await signIn(device, service);
      await succeeds(device.actions.pullCloudDocument(id));
    }
    if (device.model.document?.id !== id) await succeeds(device.actions.openDocument(id));
    return (await succeeds(device.actions.openOrCreateStage({ entering: true }))).stage;
  }

  /** What vanishes while the author looks on was deleted. */
  private async edit(
    device: Device,
    change: (stage: StagePayload) => ReturnType<Device["actions"]["stageUndo"]> | undefined,
  ) {
    const stage = await this.open(device);
    const result = await change(stage);
    // A command that was refused changes nothing, so it must not touch `kept` either.
    if (!result?.ok) return;
    const [before, after] = [sentencesIn(stage), sentencesIn(result.stage)];
    // Fewer places are enough to release a sentence: if it stood in two scenes and one was
    // deleted, the count falls from 2 to 1 and a later loss of the other is no longer held against
    // the app.
    for (const [sentence, places] of before)
      if ((after.get(sentence) ?? 0) < places) this.kept.delete(sentence);
    // An undo can bring a sentence back from nowhere, and from then on it must be kept again.
    for (const sentence of after.keys()) if (!before.has(sentence)) this.kept.add(sentence);
  }

  private command(device: Device, make: (stage: StagePayload) => StageCommand) {
    return this.edit(device, (stage) => device.actions.applyStageCommand(make(stage)));
  }

  private sceneOf(stage: StagePayload) {
    const scene = this.random.pick(stage.scenes);
    return { ...scene, sceneId: scene.id };
  }

  private async connect(device: Device, isOnline = true) {
    device.modules.online.setOnline(isOnline);
    device.core.setModel({ cloudOnline: isOnline });
  }

  async step(): Promise<void> {
    const { random, world } = this;
    const { service, id } = world;
    const name = random.pick(["phone", "tablet"] as const);
    const device = world[name];
    // Binds the real clock before the spy replaces it; calling `Date.now` inside the mock would
    // call the mock again without end.
    const now = Date.now.bind(Date);
    // The phone runs two hours fast and the tablet three hours slow, so the later of two edits can
    // bear a time up to five hours earlier.
    const skew = name === "phone" ? 7_200_000 : -10_800_000;
    const clock = vi.spyOn(Date, "now").mockImplementation(() => now() + skew);
    const sentence = `第${++this.count}句`;
    const steps: Record<string, () => unknown> = {
      note: () =>
        this.command(device, (stage) => {
          const { sceneId, speakerNotes } = this.sceneOf(stage);
          return { type: "scene.setNotes", sceneId, notes: `${speakerNotes}\n${sentence}` };
        }),
      reword: () =>
        this.command(device, (stage) => {
          const { sceneId, blocks } = this.sceneOf(stage);
          // A scene without blocks yields an empty id; should the command fail, `edit` ignores it.
          const blockId = blocks.length > 0 ? random.pick(blocks).id : "";
          return { type: "block.setText", sceneId, blockId, text: sentence };
        }),
      addScene: () =>
        this.command(device, () => ({ type: "scene.detourFromQuestion", text: sentence })),
      deleteScene: () =>
        this.command(device, (stage) =>
          stage.scenes.length > 2
            ? { type: "scene.delete", ...this.sceneOf(stage) }
            : { type: "scene.createBlank", afterSceneId: null },
        ),
      recolour: () => this.command(device, () => ({ type: "theme.set", themeId: "stage-dark" })),
      undo: () => this.edit(device, () => device.actions.stageUndo()),
      rebuild: () =>
        random.chance(0.3) &&
        this.edit(device, () => device.actions.openOrCreateStage({ forceRecreate: true })),
      present: () => this.open(device),
      changeMap: () =>
        this.open(device).then(() =>
          device.actions.pasteOutlineText(device.document.rootId, `主题 ${this.count}`),
        ),
      goOffline: () => this.connect(device, false),
      goOnline: () => this.connect(device),
      sync: () => runPass(device),
      syncAgain: () => runPass(device),
      // The upload arrives but its answer is lost, so the device cannot know that the service has
      // the draft.
      loseAnswer: () => service.traffic.on(/PUT \/v0\/stage\/drafts/, { drop: "after" }),
      restart: async () => {
        // Read before the restart, so that the device comes back with the same connection as
        // before.
        const isOnline = device.model.cloudOnline;
        await device.restart();
        device.modules.foreground.setForeground(false);
        await this.connect(device, isOnline);
      },
      signOut: () => device.actions.logoutCloud({ clearSyncedLocalCopies: random.chance(0.5) }),
      signIn: () => device.model.cloudOnline && signIn(device, service),
      removeCopy: () => random.chance(0.3) && device.actions.removeLocalCloudCopy(id),
    };
    const step = random.pick(Object.keys(steps));
    this.trail.push(`${name}.${step}${/note|reword|addScene/.test(step) ? this.count : ""}`);
    await steps[step]?.();
    clock.mockRestore();
  }

  async expectEverySentence(): Promise<void> {
    const { phone, tablet, service } = this.world;
    service.traffic.reset();
    // Two rounds are needed: the phone's first pass comes before the tablet has sent its changes,
    // and the second fetches them.
    for (const device of [phone, tablet, phone, tablet]) {
      await this.connect(device);
      await signIn(device, service);
      await runPass(device);
    }
    for (const device of [phone, tablet]) {
      const found = sentencesIn(await this.open(device));
      const lost = [...this.kept].filter((sentence) => !found.has(sentence));
      expect(lost, this.trail.join(" ")).toEqual([]);
    }
  }
}

test.each(seedsOr(1, 2, 3))(
  "no order of steps on two devices loses a sentence (seed %i)",
  async (seed) => {
    const author = new Author(await sharedMap(), seededRandom(seed));
    for (let count = 0; count < STEPS; count++) await author.step();
    await author.expectEverySentence();
  },
  60_000,
);
