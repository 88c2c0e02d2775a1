/*
 * Puts the application together from the runtime state, the start-up logic, the routines and the
 * table of actions, and returns the parts that the views use. The runtime object itself becomes
 * the core, so routines, actions and bridge callbacks all work on the same state. A restart of the
 * engine is passed on through the engine observable.
 */
import { createObservable } from "@velmora/format";
import type { Core } from "@velmora/model";
import { AppRuntimeState } from "./AppRuntimeState";
import { collectOrphanImageCache, countStoredImages, loadDocumentAssetDataUris } from "./images";
import { createOperationTable } from "./operations/operationTable";
import { runBackgroundEngineOperation } from "./pipeline/backgroundRunner";
import { runAction, runDocumentOperation } from "./pipeline/documentRunner";
import { applyBackgroundEngineReply, applyEngineReply } from "./pipeline/publish";
import { Hydration } from "./startup/Hydration";
import { mountAppLifecycle } from "./startup/lifecycle";

/** The runtime itself, so that its state stays live, with the root's routines bound to it. */
function asCore(runtime: AppRuntimeState, hydration: Hydration): Core {
  // The type demands each member of Core that the runtime state lacks, so a routine added there
  // fails to compile until it is bound here.
  const routines: Omit<Core, keyof AppRuntimeState> = {
    loadStartupState: () => hydration.loadStartupState(),
    requestEngine: async (...request) => {
      // While an engine is being replaced, a request waits here instead of going to the old one.
      await runtime.engineReplaced;
      return runtime.bridge.requestEngine(...request);
    },
    // The empty task does nothing itself; its promise settles once it has had its turn in the
    // queue.
    engineQueueSettled: () => runtime.enqueueEngineTask(async () => {}),
    runDocumentOperation: (...operation) => runDocumentOperation(runtime, ...operation),
    runAction: (...operation) => runAction(runtime, ...operation),
    runBackgroundEngineOperation: (...operation) =>
      runBackgroundEngineOperation(runtime, ...operation),
    applyEngineReply: (reply) => applyEngineReply(runtime, reply),
    applyBackgroundEngineReply: (reply) => applyBackgroundEngineReply(runtime, reply),
    loadDocumentAssetDataUris: (document) => loadDocumentAssetDataUris(runtime, document),
    countStoredImages: () => countStoredImages(runtime),
    collectOrphanImageCache: (options) => collectOrphanImageCache(runtime, options),
  };
  // The assignment changes the runtime in place and returns it; a spread would copy the fields as
  // they are now.
  return Object.assign(runtime, routines);
}

/** The whole application but its views. Nothing happens before `mount`. */
export function createAppController({ qaFailNextWrite = false } = {}) {
  const runtime = new AppRuntimeState({
    // These callbacks name hydration, which is created a few lines below. That works because they
    // run later, not while the runtime is being constructed.
    onReady: () => void hydration.hydrateEngine(),
    onFailure: (message) => hydration.handleEngineFailure(message),
  });
  runtime.failNextWriteArmed = qaFailNextWrite;
  const hydration: Hydration = new Hydration(runtime);
  const core = asCore(runtime, hydration);
  const actions = createOperationTable(core, () => hydration.retry());

  const { bridge, model } = runtime;
  const engine = createObservable({ generation: bridge.engineGeneration, actions });
  // Screens that derived something from the table learn this way that the engine is a new one.
  core.on("engineRestarted", () => {
    // The functions stay the same, but the copied table has a new identity, which a comparison by
    // reference notices.
    engine.set({ generation: bridge.engineGeneration, actions: { ...actions } });
  });

  return { core, bridge, model, engine, mount: () => mountAppLifecycle(runtime, hydration) };
}

export type AppController = ReturnType<typeof createAppController>;
