import { setImmediate as nextTurn } from "node:timers/promises";
import { createSerialQueue, type DocumentNode, type EngineDocument } from "@velmora/format";
import { type ActionResult, type ActionSuccess, isSeedMap } from "@velmora/model";
import { onTestFinished, vi } from "vitest";
import { InProcessPage } from "./inProcessPage";
import { MemoryStore } from "./memoryStore";

// The module registry is shared, so two devices must not load at the same time.
const inTurn = createSerialQueue();

/** A process of its own: fresh copies of every module, on the given stores. */
function loadModules({ store, credentials, mark }: Device) {
  return inTurn(async () => {
    vi.resetModules();
    (await import("./platform/keyValueStore")).attachKeyValueStore(store);
    (await import("./platform/credentialStore")).attachCredentialStore(credentials);
    (await import("./platform/deviceMark")).attachDeviceMark(mark);
    return {
      app: await import("@/app/controller"),
      pass: await import("@/cloud/sync/pass"),
      storage: await import("@velmora/storage"),
      foreground: await import("./platform/foreground"),
      online: await import("./platform/online"),
      aiSession: await import("@/ai/session"),
      files: await import("./platform/fileBridge"),
    };
  });
}

type Modules = Awaited<ReturnType<typeof loadModules>>;
type Launch = Parameters<Modules["app"]["createAppController"]>[0];

interface Run {
  modules: Modules;
  controller: ReturnType<Modules["app"]["createAppController"]>;
  unmount(): void;
}

/** What survives the end of a process. Whatever that still tries to write goes nowhere. */
function survivorOf(store: MemoryStore): MemoryStore {
  const survivor = new MemoryStore();
  for (const [key, value] of store.entries) survivor.entries.set(key, value);
  return survivor;
}

/** The whole application without its screens. A test may run several side by side. */
export class Device {
  store = new MemoryStore();
  credentials = new MemoryStore();
  /** Another one, for the next start, makes it another phone with the same store. */
  mark: string | undefined;
  page = new InProcessPage();
  private run: Run | undefined;

  constructor() {
    onTestFinished(() => this.stop());
  }

  private get running(): Run {
    if (!this.run) throw new Error("The device is not running");
    return this.run;
  }

  /** This device's own copies; those that a test imports belong to no device. */
  get modules() {
    return this.running.modules;
  }

  get core() {
    return this.running.controller.core;
  }

  get bridge() {
    return this.running.controller.bridge;
  }

  get actions() {
    return this.running.controller.engine.get().actions;
  }

  get model() {
    return this.core.latestModel;
  }

  get liveModel() {
    return this.running.controller.model;
  }

  get document(): EngineDocument {
    if (!this.model.document) throw new Error("No document is open");
    return this.model.document;
  }

  /** The map that the device was given at its first start. */
  get sampleId(): string {
    const sample = this.model.entries.find(({ id }) => isSeedMap(id));
    if (!sample) throw new Error("The device has no sample map");
    return sample.id;
  }

  /** The open sheet's topic of that title. */
  topic(title: string): DocumentNode {
    const node = this.document.nodes.find((candidate) => candidate.title === title);
    if (!node) throw new Error(`No topic is titled ${title}`);
    return node;
  }

  /** Starts the application, and waits until it has come as far as it can. */
  async start(launch?: Launch): Promise<this> {
    const modules = await loadModules(this);
    const controller = modules.app.createAppController(launch);
    const { page } = this;
    this.run = { modules, controller, unmount: controller.mount() };
    controller.engine.subscribe(() => page.load(controller.bridge));
    page.load(controller.bridge);
    await this.settle();
    return this;
  }

  /** Ends the process at once. Stores and page are new objects afterwards, and work again. */
  stop(): void {
    this.store = survivorOf(this.store);
    this.credentials = survivorOf(this.credentials);
    this.page = new InProcessPage();
    this.run?.unmount();
    this.run = undefined;
  }

  restart(): Promise<this> {
    this.stop();
    return this.start();
  }

  /** Waits until the stores and the engine are asked nothing more. Timers are not waited for. */
  async settle(): Promise<void> {
    const activity = () =>
      this.store.operations.length + this.credentials.operations.length + this.page.requests.length;
    let seen: number;
    do {
      seen = activity();
      await nextTurn();
    } while (seen !== activity());
  }

  /** Creates a map with these topics under its root, leaves it open, and returns its id. */
  async createMap(title: string, topics: string[] = []): Promise<string> {
    const { actions } = this;
    await succeeds(actions.createDocument());
    await succeeds(actions.renameDocument(title));
    for (const topic of topics) {
      const { nodeId = "" } = await succeeds(actions.addChild(this.document.rootId));
      await succeeds(actions.setNodeTitle(nodeId, topic));
    }
    return this.document.id;
  }
}

export function startDevice(launch?: Launch): Promise<Device> {
  return new Device().start(launch);
}

/** The result of an operation that must succeed. */
export async function succeeds<Fields>(
  operation: Promise<ActionResult<Fields>> | undefined,
): Promise<ActionSuccess & Fields> {
  const result = await operation;
  if (!result?.ok) throw new Error(result?.message ?? "The operation was not started");
  return result;
}
