import { setTimeout as pause } from "node:timers/promises";
import { expect, test } from "vitest";
import type { CloudService } from "@/tests/service/service";
import type { Fault } from "@/tests/service/traffic";
import {
  ANNA,
  addTopic,
  BEN,
  entryOf,
  eventually,
  liveDevice,
  portableOn,
  signIn,
  topicsIn,
} from "@/tests/support/cloudDevices";
import { serviceForTest } from "@/tests/support/cloudService";
import { type Device, succeeds } from "@/tests/support/device";
import { type SeededRandom, seededRandom } from "@/tests/support/random";

const STEPS = 150;
const SEEDS: number[] = String(process.env.SYNC_SEEDS ?? "1,2")
  .split(",")
  .map(Number);
/** Several back-offs in a row, on a slow machine. Only a run that never converges takes this long. */
const PATIENCE_MS = 150_000;

const FAULTS: readonly (readonly [RegExp, Fault])[] = [
  [/^(GET|PUT|POST) \/v0\/(documents|trash|shelf)/, { refuse: { status: 503 }, times: 2 }],
  [/^(GET|PUT|POST) \/v0\/(documents|trash|shelf)/, { drop: "after" }],
  [/projection/, { delay: 150 }],
  [/^GET \/v0\/documents$/, { delay: 150 }],
  [/^OPEN/, { drop: "before" }],
  [/^IN UPDATE/, { delay: 100 }],
  [/^IN UPDATE/, { drop: "before" }],
  [/^IN UPDATE/, { refuse: { code: "SERVER_BUSY" } }],
  [/^IN UPDATE/, { refuse: { code: "VERSION_CONFLICT" } }],
  [/^OUT DURABLE_ACK/, { drop: "before" }],
  [/^OUT (UPDATE|DURABLE_ACK)/, { delay: 100 }],
  [/^OUT UPDATE/, { drop: "before" }],
];

interface Member {
  device: Device;
  email: string;
}

/** Three devices of two accounts, two maps, and every topic whose adding was acknowledged. */
class World {
  readonly added = new Map<string, string[]>();
  readonly members: Member[] = [];
  private readonly service: CloudService;
  private readonly random: SeededRandom;

  constructor(service: CloudService, random: SeededRandom) {
    this.service = service;
    this.random = random;
  }

  async populate(): Promise<void> {
    const owner = await liveDevice(this.service);
    this.members.push({ device: owner, email: ANNA });
    for (const email of [ANNA, BEN])
      this.members.push({ device: await liveDevice(this.service, email), email });
    const accountId = this.service.state.accountByEmail(BEN)?.id ?? "";
    for (const title of ["计划", "笔记"]) {
      const id = await owner.createMap(title);
      await succeeds(owner.actions.syncDocumentToCloud());
      await succeeds(
        owner.actions.addDocumentMember({ accountId, role: "editor", expectedEmail: BEN }),
      );
      this.added.set(id, []);
    }
    await this.converged();
  }

  async step(number: number): Promise<void> {
    const { random, service } = this;
    const { device, email } = random.pick(this.members);
    const { online } = device.modules;
    const happenings: [weight: number, happen: () => unknown][] = [
      [50, () => this.add(device, `主题 ${number}`)],
      [10, () => this.writeNote(device, number)],
      [8, () => this.openAny(device)],
      [2, () => device.actions.closeDocument()],
      [6, () => online.setOnline(!online.isDeviceNavigatorOnline())],
      [2, () => device.restart()],
      [3, () => service.dropSockets()],
      [12, () => service.traffic.on(...random.pick(FAULTS))],
      [3, () => void device.actions.syncDocumentToCloud()],
      [1, () => service.expireSignIn(device.model.cloudAccount?.accountId ?? "")],
      [4, () => signIn(device, service, email)],
    ];
    await random.pick(happenings.flatMap(([weight, happen]) => Array(weight).fill(happen)))();
    // Nothing depends on the length of a pause. It lets timers and traffic fall between the steps.
    await pause(random.pick([0, 0, 20, 70, 140]));
  }

  /** The faults end, and everyone comes online and signs in again if that is needed. */
  async calmDown(): Promise<void> {
    const { service } = this;
    service.traffic.reset();
    for (const { device, email } of this.members) {
      if (!device.modules.online.isDeviceNavigatorOnline()) device.modules.online.setOnline(true);
      if (!service.state.sessions.has(device.core.sync.accountSession?.token ?? ""))
        await signIn(device, service, email);
    }
  }

  converged(): Promise<void> {
    return eventually(async () => {
      for (const [id, added] of this.added) {
        for (const { device } of this.members)
          expect(entryOf(device, id)?.syncStatus).toBe("synced");
        const inCloud = this.service.state.documents.get(id)?.history?.portable();
        expect(inCloud && topicsIn(inCloud)).toEqual(added.toSorted());
        for (const { device } of this.members)
          expect(await portableOn(device, id)).toEqual(inCloud);
      }
    }, PATIENCE_MS);
  }

  private openAny(device: Device) {
    const [first = "", second = ""] = this.added.keys();
    return succeeds(device.actions.openDocument(this.random.chance(0.7) ? first : second));
  }

  private async add(device: Device, title: string): Promise<void> {
    if (!device.model.document) await this.openAny(device);
    await addTopic(device, title);
    this.added.get(device.document.id)?.push(title);
  }

  private async writeNote(device: Device, number: number): Promise<void> {
    if (!device.model.document) await this.openAny(device);
    await succeeds(device.actions.setNodeNote(device.document.rootId, `第 ${number} 步的备注`));
  }
}

test.each(SEEDS)(
  "three devices agree and lose no edit, whatever goes wrong (seed %i)",
  async (seed) => {
    const world = new World(await serviceForTest(), seededRandom(seed));
    await world.populate();
    for (let number = 0; number < STEPS; number++) await world.step(number);
    await world.calmDown();
    await world.converged();
  },
  2 * PATIENCE_MS,
);
