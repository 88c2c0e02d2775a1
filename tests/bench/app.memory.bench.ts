/*
 * Weighs the application and its engine after one map has been opened and closed, and again after
 * 30. A probe set before the page loads keeps hold of the engine's WebAssembly memory. Each
 * weighing then adds up what the frames of the page hold, so memory that closed maps leave behind
 * shows as a ratio above 1.
 */
import type { Frame, Page } from "@playwright/test";
import { benchMaps, closeMap, deviceWith, openMap, paintedWhen, withServer } from "./browser";
import { type BenchRow, ratioRow } from "./measure";

const MEGABYTE = 1024 * 1024;

/**
 * WebAssembly.instantiate resolves to an object with an instance when given bytes, but to the
 * instance itself when given a compiled module. The probe takes either.
 */
const WATCH_WEB_ASSEMBLY = `{
  const { instantiate } = WebAssembly;
  WebAssembly.instantiate = async (...parts) => {
    const result = await instantiate(...parts);
    window.wasmMemory = (result.instance ?? result).exports.memory;
    return result;
  };
}`;

/** Script objects, the document's nodes, buffers and WebAssembly memory, without the garbage. */
async function bytesInUse(frame: Frame): Promise<number> {
  const session = await frame.page().context().newCDPSession(frame);
  await session.send("HeapProfiler.collectGarbage");
  const heap = await session.send("Runtime.getHeapUsage");
  await session.detach();
  // The top page has no wasmMemory, and reading the name there would throw, so it counts as 0.
  const wasmBytes = await frame.evaluate<number>(
    "parent === window ? 0 : wasmMemory.buffer.byteLength",
  );
  return heap.usedSize + heap.embedderHeapUsedSize + heap.backingStorageSize + wasmBytes;
}

/** Chromium gives the engine's sandboxed frame a process of its own, as Android does the web view. */
async function megabytesInUse(page: Page): Promise<number> {
  const bytes = await Promise.all(page.frames().map(bytesInUse));
  return bytes.reduce((sum, part) => sum + part) / MEGABYTE;
}

async function visit(page: Page, id: string): Promise<void> {
  // The library draws only the rows near the screen.
  const scrollOn = `void (byId("jor-library-list").scrollTop += 100)`;
  // While the row is missing, the condition scrolls the list and yields undefined, so the next
  // frame tries again 100 pixels further. It scrolls down only, so maps are visited in the order
  // the library lists them.
  await paintedWhen(page, `byId("jor-document-${id}") ?? ${scrollOn}`);
  await openMap(page, id);
  await closeMap(page);
}

export function run(): Promise<BenchRow[]> {
  return withServer(async () => {
    const records = await benchMaps(30, 1000);
    await using device = await deviceWith(records);
    const page = await device.start(WATCH_WEB_ASSEMBLY);
    await visit(page, "map-0");
    const afterFirst = await megabytesInUse(page);
    for (const { id } of records.slice(1)) await visit(page, id);
    const work = "Memory, application and engine: after 30 maps of 1,000 topics against the first";
    const row = ratioRow(work, await megabytesInUse(page), afterFirst, 1.3, "MB");
    return [{ ...row, aim: "under 250 MB" }];
  });
}
