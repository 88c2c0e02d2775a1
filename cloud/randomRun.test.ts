/*
 * Drives three devices of two accounts through a seeded run of random user actions, sign-outs and
 * service faults, and then checks that they agree with the service and that nothing acknowledged
 * was lost. World keeps the ledger: steps record what a map must still contain, purges strike out
 * what was given up, and the service's events tell which maps vanished or came back. The order
 * counts. Populating sets up shared maps, the steps disturb them, calming down ends the faults,
 * and only then can the checks wait for agreement.
 */
import { setTimeout as pause } from "node:timers/promises";
import type { PortableDocument } from "@velmora/format";
import { expect, test } from "vitest";
import type { CloudService } from "@/tests/service/service";
import type { Fault } from "@/tests/service/traffic";
import {
  ANNA,
  addTopic,
  BEN,
  entryOf,
  eventually,
  giveRole,
  isSynced,
  libraryOn,
  liveDevice,
  portableOn,
  rowOn,
  signIn,
  topicsIn,
  trashOn,
} from "@/tests/support/cloudDevices";
import { serviceForTest } from "@/tests/support/cloudService";
import { type Device, succeeds } from "@/tests/support/device";
import { type SeededRandom, seededRandom, seedsOr } from "@/tests/support/random";

/**
 * Steps are numbered from 0 to 199, so STEPS itself is a number no step has used, which the typing
 * after the run takes.
 */
const STEPS = 200;
/** Several back-offs in a row, on a slow machine. Only a run that never converges takes this long. */
const PATIENCE_MS = 150_000;

const FAULTS: readonly (readonly [RegExp, Fault])[] = [
  [/^(GET|PUT|POST) \/v0\/(documents|trash|shelf)/, { refuse: { status: 503 }, times: 2 }],
  [/^(GET|PUT|POST) \/v0\/(documents|trash|shelf)/, { drop: "after" }],
  [/^DELETE \/v0\/documents/, { refuse: { status: 503 }, times: 2 }],
  [/^DELETE \/v0\/documents/, { drop: "after" }],
  [/^GET .*\/assets\//, { refuse: { status: 500 }, times: 2 }],
  [/projection/, { delay: 150 }],
  [/^GET \/v0\/documents$/, { delay: 150 }],
  [/^GET \/v0\/trash$/, { delay: 150 }],
  [/^OPEN/, { drop: "before" }],
  [/^IN UPDATE/, { delay: 100 }],
  [/^IN UPDATE/, { drop: "before" }],
  [/^IN UPDATE/, { refuse: { code: "SERVER_BUSY" } }],
  [/^IN UPDATE/, { refuse: { code: "VERSION_CONFLICT" } }],
  [/^OUT DURABLE_ACK/, { drop: "before" }],
  [/^OUT (UPDATE|DURABLE_ACK)/, { delay: 100 }],
  [/^OUT UPDATE/, { drop: "before" }],
];

/** A checklist grows line by line, and each line stays as it was written. */
const LINE = /^- \[[ x]\] 事项 \d+，\d+ 元$/;

function linesIn({ sheets }: PortableDocument): string[] {
  return sheets.flatMap(({ nodes }) => nodes.flatMap(({ note }) => note?.text.split("\n") ?? []));
}

const writtenIn = (portable: PortableDocument) => [...topicsIn(portable), ...linesIn(portable)];

interface Member {
  device: Device;
  email: string;
}

/** What the users were told about one map, and may therefore rely on. */
interface Promises {
  /** Each topic or line whose adding was acknowledged, and the device that it was added on. */
  written: Map<string, Device>;
  /** The devices that hold a presentation of it which the cloud never got. */
  drafts: Set<Device>;
  /** It is a copy that said so. */
  lacksImages?: boolean;
  /** It is a copy made to stay on this device. */
  keptOn?: Device;
}

/** One step's choices. They depend on the seed alone, never on how far the devices have come. */
interface Turn extends Member {
  /**
   * Goes into the added words, so that a text such as 主题 17 comes from one step only and a second
   * one in the same map means a doubled edit.
   */
  number: number;
  random: SeededRandom;
}

/** Three devices of two accounts, whose users do whatever the library offers them. */
class World {
  private readonly maps = new Map<string, Promises>();
  private readonly seenIds = new Set<string>();
  private readonly members: Member[] = [];
  private readonly service: CloudService;
  /** The map whose purge is being confirmed under a warning that names the cloud. */
  private confirmedId: string | undefined;
  private readonly goneUnasked: string[] = [];
  /**
   * Ids stay in here for good, so that a later event for an existing document with such an id
   * shows that a purged map has come back.
   */
  private readonly purgedIds = new Set<string>();
  private readonly returnedIds: string[] = [];

  constructor(service: CloudService) {
    this.service = service;
    service.state.on("accessChanged", ({ id }) => {
      // The event also comes for documents that still exist, so only one that is missing from the
      // service counts as purged. If its purge was not being confirmed, it goes to goneUnasked,
      // which must stay empty. Either way nothing more is expected of the map.
      if (service.state.documents.has(id)) {
        if (this.purgedIds.has(id)) this.returnedIds.push(id);
        return;
      }
      this.purgedIds.add(id);
      if (id !== this.confirmedId) this.goneUnasked.push(id);
      this.maps.delete(id);
    });
  }

  async populate(): Promise<void> {
    const owner = await liveDevice(this.service);
    this.members.push({ device: owner, email: ANNA });
    for (const email of [ANNA, BEN])
      this.members.push({ device: await liveDevice(this.service, email), email });
    for (const { device } of this.members) this.seenIds.add(device.sampleId);
    for (const title of ["计划", "笔记", "相册"]) {
      const id = await owner.createMap(title);
      await this.attachImage(owner, title);
      await succeeds(owner.actions.syncDocumentToCloud());
      giveRole(this.service, id, BEN, "editor");
      this.follow(id);
    }
    await eventually(() => {
      for (const id of this.maps.keys())
        for (const { device } of this.members)
          expect(entryOf(device, id)?.syncStatus).toBe("synced");
    }, PATIENCE_MS);
  }

  async step(number: number, random: SeededRandom): Promise<void> {
    const { service } = this;
    const turn = { ...random.pick(this.members), number, random };
    const { device, email } = turn;
    const { online } = device.modules;
    // Nothing depends on the length of a pause. It lets timers and traffic fall between the steps.
    const rest = random.pick([0, 0, 20, 70, 140]);
    const happenings: [weight: number, happen: () => unknown][] = [
      [44, () => this.add(turn)],
      [9, () => this.addLine(turn)],
      [3, () => this.editing(turn, () => this.attachImage(device, `图 ${number}`))],
      [4, () => this.type(turn)],
      [2, () => this.draft(turn)],
      [8, () => this.open(turn)],
      [2, () => device.actions.closeDocument()],
      [5, () => this.trash(turn)],
      [8, () => this.restore(turn)],
      [3, () => this.purge(turn)],
      [4, () => this.changeRole(turn)],
      [3, () => this.copy(turn)],
      [2, () => device.actions.logoutCloud({ clearSyncedLocalCopies: random.chance(0.5) })],
      [6, () => online.setOnline(!online.isDeviceNavigatorOnline())],
      [2, () => device.settle().then(() => device.restart())],
      [3, () => service.dropSockets()],
      [12, () => service.traffic.on(...random.pick(FAULTS))],
      [3, () => void this.syncOpenMap(device)],
      [1, () => service.expireSignIn(device.model.cloudAccount?.accountId ?? "")],
      [7, () => signIn(device, service, email)],
    ];
    // Each function is put in as often as its weight says. The weights add up to 131, so adding a
    // topic fills 44 of the 131 places.
    await random.pick(happenings.flatMap(([weight, happen]) => Array(weight).fill(happen)))();
    await pause(rest);
  }

  /** The faults end, everyone is online and signed in, and all get their rights back. */
  async calmDown(): Promise<void> {
    const { service } = this;
    service.traffic.reset();
    for (const { device, email } of this.members) {
      if (!device.modules.online.isDeviceNavigatorOnline()) device.modules.online.setOnline(true);
      // Asks the service, not the device, since a device can still hold a token whose session the
      // service has ended.
      if (!service.state.sessions.has(device.core.sync.accountSession?.token ?? ""))
        await signIn(device, service, email);
    }
    // The last role drawn may have been viewer, with which the edits that Ben's device still holds
    // could not go out.
    for (const id of this.sharedIds) giveRole(service, id, BEN, "editor");
  }

  async expectPromisesKept(): Promise<void> {
    expect(this.goneUnasked).toEqual([]);
    await eventually(async () => {
      for (const { device } of this.members) await this.tidyUp(device);
      for (const [id, promises] of this.maps) await this.expectWhole(id, promises);
    }, PATIENCE_MS);
  }

  /** A map is deleted for good while somebody is in the middle of a word, who then ends it. */
  async expectPurgedToStayAway(random: SeededRandom): Promise<void> {
    // The first member is the owner's device from populate. The writer is Anna's other device or
    // Ben's, so the purge has to reach either the same account or another one.
    const [first, ...others] = this.members;
    if (!first) throw new Error("The world is empty");
    const [owner, writer] = [first.device, random.pick(others)];
    const id = await owner.createMap("通知");
    await isSynced(owner, id);
    giveRole(this.service, id, BEN, "editor");
    await succeeds(writer.device.actions.pullCloudDocument(id));
    await this.type({ ...writer, number: STEPS, random });
    this.confirmedId = id;
    await succeeds(owner.actions.deleteDocument(id));
    await succeeds(owner.actions.purgeTrashDocument(id));
    await eventually(() =>
      expect(writer.device.model.cloudDocuments.map((row) => row.id)).not.toContain(id),
    );
    await addTopic(writer.device, "写完的话");
    // Waits for either outcome: the writer's device lets go of its sync mark, or the map has come
    // back. The second ends the wait too, so that the next expectation fails at once and names the
    // id.
    const isSettled = () => this.returnedIds.length > 0 || !writer.device.core.sync.syncMarks[id];
    await eventually(() => expect(isSettled()).toBe(true), PATIENCE_MS);
    // Filled from the beginning, so a map that came back during the steps fails the run here as
    // well.
    expect(this.returnedIds, "purged maps that came back").toEqual([]);
  }

  /** Restores what is in the trash, and retries what shows as failed. Nothing else gets any help. */
  private async tidyUp(device: Device): Promise<void> {
    for (const { id } of trashOn(device)) await device.actions.restoreTrashDocument(id);
    for (const { id, syncStatus } of libraryOn(device)) {
      // A paused map may not pass for synced. The expectation throws inside eventually, so a state
      // that is only passing gets another try.
      if (device.model.pausedLocalOnlyIds?.includes(id))
        expect(["local-only", "error"]).toContain(syncStatus);
      if (syncStatus === "error") await device.actions.syncDocumentToCloud(id);
      // An edited copy stays in the library, so only the account sheet shows its map in the trash.
      if (this.service.state.documents.get(id)?.deletedAt && syncStatus === "local-only")
        await device.actions.restoreCloudDocument(id);
    }
  }

  private async expectWhole(id: string, { written, drafts, lacksImages, keptOn }: Promises) {
    const document = this.service.state.documents.get(id);
    // Holds both ways: a copy kept on a device must not reach the cloud, and any other map still
    // followed must be there.
    expect(document === undefined, `${id} is off the cloud`).toBe(keptOn !== undefined);
    const whole = keptOn ? await portableOn(keptOn, id) : document?.history?.portable();
    if (!whole) throw new Error(`${id} has no content`);
    // Compared with its own set, the list fails as soon as a text occurs twice, as when an edit is
    // applied again after a lost answer.
    expect(writtenIn(whole)).toEqual([...new Set(writtenIn(whole))]);
    expect(writtenIn(whole)).toEqual(expect.arrayContaining([...written.keys()]));
    // Lines put into one note on several devices at once must not run into each other, even where
    // no promise covers them.
    for (const line of linesIn(whole)) expect(line).toMatch(LINE);

    for (const asset of lacksImages ? [] : whole.assets) {
      const image = keptOn
        ? await keptOn.modules.storage.loadMobileAssetAsync(asset.id)
        : document?.images.get(asset.id);
      expect(image, `an image of ${id}`).toBeTruthy();
    }
    // Once the cloud has any draft of the map, the devices are no longer asked for theirs. Until
    // then each device that saved one must still have it.
    for (const { modules } of document?.drafts.size ? [] : drafts)
      expect(await modules.storage.readSavedStageAsync(id), `a draft of ${id}`).not.toBeNull();

    for (const { device } of this.members) {
      // A device takes part only if its account is a member. For a copy kept on one device there
      // is no cloud document, so the loop passes over all of them.
      if (!document?.members.has(device.model.cloudAccount?.accountId ?? "")) continue;
      const { syncStatus } = rowOn(device, id) ?? {};
      // There is no copy on the device to compare. A map with no row at all does not get by here:
      // its status is undefined and the next line fails.
      if (syncStatus === "cloud-only") continue;
      expect(syncStatus, id).toBe("synced");
      expect(await portableOn(device, id)).toEqual(whole);
    }
  }

  private follow(id: string, promises?: Partial<Promises>): void {
    this.seenIds.add(id);
    this.maps.set(id, { written: new Map(), drafts: new Set(), ...promises });
  }

  /**
   * Maps that both accounts belong to in the cloud. Roles are handed out for these alone, so a
   * copy that belongs to one account is not shared by the run.
   */
  private get sharedIds(): string[] {
    const { documents } = this.service.state;
    return [...this.maps.keys()].filter((id) => documents.get(id)?.members.size === 2);
  }

  /** One of the rows that are ours to follow, mostly an early one so that the devices meet there. */
  private choose<Row extends { id: string }>({ random }: Turn, rows: Row[]): Row | undefined {
    const ours = [...this.maps.keys()].flatMap((id) => rows.filter((row) => row.id === id));
    // Squaring pulls the draw toward the front of the rows, which stand in the order of maps: of
    // four rows, a draw of 0.6 gives 0.36 * 4 = 1.44 and so the second, not the third. With no
    // rows the result is undefined.
    return ours[Math.floor(random.next() ** 2 * ours.length)];
  }

  private async open(turn: Turn): Promise<void> {
    const { actions } = turn.device;
    const row = this.choose(turn, libraryOn(turn.device));
    if (row?.syncStatus === "cloud-only") await actions.pullCloudDocument(row.id);
    else if (row) await actions.openDocument(row.id);
  }

  private async editing(turn: Turn, edit: (rootId: string, id: string) => Promise<unknown>) {
    if (!turn.device.model.document) await this.open(turn);
    const { document } = turn.device.model;
    if (document && !document.readonly) await edit(document.rootId, document.id);
  }

  private add(turn: Turn): Promise<void> {
    const { device, number } = turn;
    return this.editing(turn, async (rootId, id) => {
      const { ok } = await device.actions.pasteOutlineText(rootId, `主题 ${number}`);
      // Only an ok makes a promise. The map may be a sample or may have been purged while the edit
      // ran, and then there is nothing to record it in.
      if (ok) this.maps.get(id)?.written.set(`主题 ${number}`, device);
    });
  }

  private addLine(turn: Turn): Promise<void> {
    const { device, number, random } = turn;
    return this.editing(turn, async (rootId, id) => {
      const note = device.document.nodes.find((node) => node.id === rootId)?.note ?? "";
      const lines = note ? note.split("\n") : [];
      const line = `- [ ] 事项 ${number}，${random.int(1, 9999)} 元`;
      const list = lines.toSpliced(random.int(0, lines.length), 0, line).join("\n");
      const { ok } = await device.actions.setNodeNote(rootId, list, undefined, note);
      if (ok) this.maps.get(id)?.written.set(line, device);
    });
  }

  /** Leaves words in a field of the open map. A deletion elsewhere has to wait for them. */
  private type(turn: Turn): Promise<void> {
    const { device, number } = turn;
    return this.editing(turn, async (rootId, id) => {
      const text = `输入 ${number}`;
      const { getOrCreateJournalCell } = device.modules.storage;
      getOrCreateJournalCell(id).write({ kind: "node", id: rootId, text, initial: "" });
    });
  }

  private draft(turn: Turn): Promise<void> {
    return this.editing(turn, async (_, id) => {
      const updatedAt = new Date().toISOString();
      await turn.device.modules.storage.saveStageAsync(id, JSON.stringify({ updatedAt }));
      this.maps.get(id)?.drafts.add(turn.device);
    });
  }

  /** Asked for a local copy, or for what is left of a purged map, it would upload that. */
  private async syncOpenMap({ model, actions }: Device): Promise<void> {
    const promises = this.maps.get(model.document?.id ?? "");
    if (!promises || promises.keptOn) return;
    await actions.syncDocumentToCloud();
  }

  private attachImage(device: Device, content: string) {
    device.modules.files.deviceFiles.willPick("照片.png", Buffer.from(content));
    return device.actions.attachNodeImage(device.document.rootId);
  }

  private async trash(turn: Turn): Promise<void> {
    const { actions } = turn.device;
    const row = this.choose(turn, libraryOn(turn.device));
    if (!row || row.cloudRole === "viewer") return;
    // deleteDocument notes a deletion as owed before it calls the cloud and answers ok even if
    // that call fails, so here it has to succeed. The cloud-only way may fail, and its answer is
    // ignored.
    if (row.syncStatus === "cloud-only") await actions.trashCloudDocument(row.id);
    else await succeeds(actions.deleteDocument(row.id));
  }

  private async restore(turn: Turn): Promise<void> {
    const row = this.choose(turn, trashOn(turn.device));
    if (row) await turn.device.actions.restoreTrashDocument(row.id);
  }

  private async purge(turn: Turn): Promise<void> {
    const { device } = turn;
    const row = this.choose(turn, trashOn(device));
    if (!row) return;
    const { id } = row;
    // The warning on such a row covers the cloud copy too. For any other row, a document that
    // vanishes from the service counts as gone unasked.
    if (row.inCloudTrash || row.owedToCloudTrash) this.confirmedId = id;
    const { ok } = await device.actions.purgeTrashDocument(id);
    this.confirmedId = undefined;
    const promises = this.maps.get(id);
    if (!ok || !promises) return;

    // With its copy, the user has given up whatever only this device had.
    const history = this.service.state.documents.get(id)?.history;
    const inCloud = history && writtenIn(history.portable());
    if (!inCloud) this.maps.delete(id);
    // Words from this device that never got to the cloud went with its copy. If it wrote 主题 17 and
    // 主题 20 and the cloud has only the first, the promise for 20 is struck out. Words from other
    // devices stay owed.
    for (const [words, author] of promises.written)
      if (author === device && !inCloud?.includes(words)) promises.written.delete(words);
    promises.drafts.delete(device);
  }

  private changeRole({ random }: Turn): void {
    const role = random.pick(["viewer", "editor", "editor"] as const);
    if (this.sharedIds.length > 0) giveRole(this.service, random.pick(this.sharedIds), BEN, role);
  }

  private async copy(turn: Turn): Promise<void> {
    const { device, random } = turn;
    const wantsLocal = random.chance(0.4);
    const row = this.choose(turn, libraryOn(device));
    if (!row || row.syncStatus === "cloud-only") return;
    const staysLocal = wantsLocal && device.model.cloudHeldIds?.includes(row.id);
    const result = await (staysLocal
      ? device.actions.setDocumentLocalOnly(row.id, true)
      : device.actions.duplicateDocument(row.id));
    if (!result.ok) return;
    const copy = device.model.entries.find(({ id }) => !this.seenIds.has(id));
    if (!copy) throw new Error("The copy is not in the library");
    this.follow(copy.id, {
      lacksImages: result.incomplete,
      keptOn: staysLocal ? device : undefined,
    });
  }
}

test.each(seedsOr(4, 5))(
  "three devices agree, and nothing is lost unasked, whatever goes wrong (seed %i)",
  async (seed) => {
    const world = new World(await serviceForTest());
    // Gives each step a seed of its own, so that a step which draws more numbers does not shift
    // the choices of those after it.
    const seeds = seededRandom(seed);
    await world.populate();
    for (let number = 0; number < STEPS; number++)
      await world.step(number, seededRandom(seeds.int(0, 2 ** 31)));
    await world.calmDown();
    await world.expectPromisesKept();
    await world.expectPurgedToStayAway(seeds);
  },
  2 * PATIENCE_MS,
);
