import type { CDPSession, Page } from "@playwright/test";
import { benchMaps, closeMap, deviceWith, openMap, withServer } from "./browser";
import { type BenchRow, ratioRow } from "./measure";

const MEGABYTE = 1024 * 1024;

async function webAssemblyBytes(session: CDPSession): Promise<number> {
  const expression = "WebAssembly.Memory.prototype";
  const { result: prototype } = await session.send("Runtime.evaluate", { expression });
  const { objects } = await session.send("Runtime.queryObjects", {
    prototypeObjectId: prototype.objectId ?? "",
  });
  const { result } = await session.send("Runtime.callFunctionOn", {
    objectId: objects.objectId,
    functionDeclaration: "function () { return this.reduce((n, m) => n + m.buffer.byteLength, 0) }",
  });
  return result.value;
}

/** Script objects, the document's nodes, buffers and WebAssembly memory, without the garbage. */
async function bytesInUse(session: CDPSession): Promise<number> {
  await session.send("HeapProfiler.collectGarbage");
  const heap = await session.send("Runtime.getHeapUsage");
  const heapBytes = heap.usedSize + heap.embedderHeapUsedSize + heap.backingStorageSize;
  return heapBytes + (await webAssemblyBytes(session));
}

/** Chromium gives the engine's sandboxed frame a process of its own, as Android does the web view. */
async function megabytesInUse(page: Page): Promise<number> {
  let bytes = 0;
  for (const frame of page.frames()) {
    const session = await page.context().newCDPSession(frame);
    bytes += await bytesInUse(session);
    await session.detach();
  }
  return bytes / MEGABYTE;
}

async function visit(page: Page, id: string): Promise<void> {
  await openMap(page, id);
  await closeMap(page);
}

export function run(): Promise<BenchRow[]> {
  return withServer(async () => {
    const records = await benchMaps(30, 1000);
    await using device = await deviceWith(records);
    const page = await device.start();
    await visit(page, "map-0");
    const afterFirst = await megabytesInUse(page);
    for (const { id } of records.slice(1)) await visit(page, id);
    const work = "Memory, application and engine: after 30 maps of 1,000 topics against the first";
    const row = ratioRow(work, await megabytesInUse(page), afterFirst, 1.3, "MB");
    return [{ ...row, aim: "under 250 MB" }];
  });
}
