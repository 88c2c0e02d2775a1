/*
 * Starts the document engine inside a web view and connects it to the native host. The host calls
 * two functions on window, and replies and events go back as text through postMessage. Both
 * functions wait for the same start, so a request that comes early is held until the engine is
 * ready.
 */
import loroWasm from "packed:loro-crdt/web/loro_wasm_bg.wasm";
import { base64ToBytes, ENGINE_PROTOCOL_VERSION, type EngineEvent } from "@velmora/format";
import initLoro from "loro-crdt/web/loro_wasm.js";
import { createEngine } from "./engine";
import { reportStartFailure } from "./startFailure";

declare global {
  interface Window {
    ReactNativeWebView: { postMessage(text: string): void };
    nativeEngineRequest(request: unknown): void;
    nativeEngineAnnounceReady(): void;
  }
}

const post = (text: string) => window.ReactNativeWebView.postMessage(text);
const postEvent = (event: EngineEvent) => post(JSON.stringify(event));
const reportBreakdown = () =>
  postEvent({ event: "error", message: "文档引擎已停止工作，请重试。本机原数据已保留。" });

/**
 * A Response serves twice as an adapter: from bytes to a stream, then from the unzipped stream to
 * a buffer.
 */
function unpack(packed: string): Promise<ArrayBuffer> {
  const stream = new Response(base64ToBytes(packed)).body;
  return new Response(stream?.pipeThrough(new DecompressionStream("gzip"))).arrayBuffer();
}

async function startEngine() {
  await initLoro({ module_or_path: await unpack(loroWasm) });
  return createEngine(reportBreakdown);
}

const started = startEngine();

window.nativeEngineAnnounceReady = () => {
  started.then(
    () => postEvent({ event: "ready", version: ENGINE_PROTOCOL_VERSION }),
    reportStartFailure,
  );
};

window.nativeEngineRequest = (request) => {
  started
    .then(async (engine) => {
      post(await engine.handle(request));
      // The page has a thread of its own, so it can get ready while the host is busy drawing.
      setTimeout(engine.warmUp);
    })
    .catch(reportStartFailure);
};
