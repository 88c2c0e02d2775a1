/*
 * Measures how long a title edit on one device takes to show on a second, and how large its update
 * is, for documents of 100 and 10,000 topics. Both devices sign in to one account on a service
 * started here. The writer creates and syncs a document, the reader pulls it, and the edits then
 * go one at a time, each step waiting for the model of a device to show the one before.
 */
import type { ActionResult, AppModel, Core } from "@velmora/model";
import { type CloudService, startCloudService, TEST_PASSWORD } from "../service/service";
import type { startApplication } from "./benchDevice";
import { type BenchRow, percentile } from "./measure";

const EMAIL = "bench@example.com";
const TEXT_DEBOUNCE_MS = 60;
const ALLOWED_MS = 50;
const RUNS = 21;

type Device = ReturnType<typeof startApplication>;

/**
 * Subscribes before the first check, so a change between the two is not missed. There is no
 * timeout: a condition that never holds leaves the promise pending.
 */
function until(core: Core, holds: (model: AppModel) => unknown): Promise<void> {
  return new Promise((resolve) => {
    const check = () => {
      if (!holds(core.latestModel)) return;
      unsubscribe();
      resolve();
    };
    const unsubscribe = core.on("modelChanged", check);
    check();
  });
}

/**
 * Turns a result that is not ok into an exception, so that a failed step ends the benchmark
 * instead of being timed.
 */
async function done(operation: Promise<ActionResult>): Promise<void> {
  const result = await operation;
  if (!result.ok) throw new Error(result.message);
}

async function startDevice({ base }: CloudService): Promise<Device> {
  // Vite is an ES module only, and the benchmarks run as CommonJS.
  const { createViteServer } = await import("vitest/node");
  const vite = await createViteServer({
    configFile: "vitest.config.mts",
    logLevel: "error",
    server: { middlewareMode: true, ws: false, watch: null },
    optimizeDeps: { noDiscovery: true },
  });
  // Each device is loaded by a Vite server of its own, so the modules Vite runs for one keep their
  // state apart from the other's.
  const device: Device = (
    await vite.ssrLoadModule("/tests/bench/benchDevice.ts")
  ).startApplication();
  await vite.close();
  await until(device.core, ({ libraryPhase }) => libraryPhase === "ready");
  await done(device.actions.setCloudApiBase(base));
  await done(device.actions.loginCloud(EMAIL, TEST_PASSWORD));
  return device;
}

function outlineOf(topicCount: number): string {
  return Array.from({ length: topicCount - 1 }, (_, i) => `${i % 20 ? "  " : ""}主题 ${i}`).join(
    "\n",
  );
}

/** The medians of the time from a stored edit to its showing on the reader, and of its update's size. */
async function measure(service: CloudService, writer: Device, reader: Device, topicCount: number) {
  await done(writer.actions.createDocument());
  const { id = "", rootId = "" } = writer.core.latestModel.document ?? {};
  await done(writer.actions.pasteOutlineText(rootId, outlineOf(topicCount)));
  await done(writer.actions.syncDocumentToCloud());
  await done(reader.actions.pullCloudDocument(id));
  // An empty list counts as no too. The reader has to be present before the first edit, or its
  // joining would be timed as well.
  await until(writer.core, ({ collaborators }) => collaborators?.length);

  const times: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    const title = `标题 ${run}`;
    await done(writer.actions.setNodeTitle(rootId, title));
    // The clock starts once the title is stored, so the debounce is part of the time and storing
    // is not.
    const start = performance.now();
    await until(
      reader.core,
      ({ document }) => document?.nodes.find((node) => node.id === rootId)?.title === title,
    );
    times.push(performance.now() - start);
    // Without this wait two titles could share one update, and the last RUNS updates would no
    // longer match the runs.
    await until(writer.core, ({ cleanSyncedIds }) => cleanSyncedIds?.includes(id));
  }
  const sizes = service.traffic
    .sent("IN UPDATE")
    .slice(-RUNS)
    .map(({ body }) => Buffer.from(Object(body).payload.updateBase64, "base64").length);
  return { ms: percentile(times, 0.5), bytes: percentile(sizes, 0.5) };
}

/**
 * The time measured includes the debounce, so the row is reached at 60 + 50 = 110 ms or less.
 */
function arrivalRow(topics: string, ms: number): BenchRow {
  return {
    work: `A title edit on ${topics} topics shows on a second device`,
    measured: `${ms.toFixed(1)} ms`,
    limit: `at most ${ALLOWED_MS} ms after the ${TEXT_DEBOUNCE_MS} ms debounce`,
    reached: ms <= TEXT_DEBOUNCE_MS + ALLOWED_MS,
  };
}

export async function run(): Promise<BenchRow[]> {
  const service = await startCloudService();
  service.state.createAccount(EMAIL, TEST_PASSWORD);
  const [writer, reader] = [await startDevice(service), await startDevice(service)];
  try {
    const small = await measure(service, writer, reader, 100);
    const large = await measure(service, writer, reader, 10_000);
    return [
      arrivalRow("100", small.ms),
      arrivalRow("10,000", large.ms),
      {
        work: "Its update on 10,000 topics, against 100",
        measured: `${large.bytes} bytes against ${small.bytes}`,
        // The counters in it are larger numbers, which take a few bytes more.
        limit: "at most 1.1×",
        reached: large.bytes <= small.bytes * 1.1,
      },
    ];
  } finally {
    // Runs after a failed measurement too, and stops the devices before the service they talk to.
    for (const device of [writer, reader]) device.stop();
    await service.close();
  }
}
