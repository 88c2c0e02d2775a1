/*
 * Runs the engine inside the test process: an injected script calls a function on a small window
 * object, and the answer goes back as text through onMessage.
 */
import type { EngineRequest } from "@velmora/format";
import { type Ref, useEffect, useImperativeHandle, useState } from "react";
import { loadOutsideSandbox } from "./outsideSandbox";

/**
 * Shared by all mounts, so the engine is bundled once. Each mounted view still creates its own
 * engine from it.
 */
let engineModule: typeof import("@/engine/engine") | undefined;

interface WebViewProps {
  ref: Ref<{ injectJavaScript(script: string): void }>;
  onMessage(event: { nativeEvent: { data: string } }): void;
  onLoadEnd(): void;
}

/** Takes the place of Android's web view: the scripts that it is sent run against the real engine. */
export function WebView({ ref, onMessage, onLoadEnd }: WebViewProps) {
  // Made on the first render and kept, so the engine's state outlives re-renders. The callbacks of
  // that first render are kept with it.
  const [page] = useState(() => {
    engineModule ??= loadOutsideSandbox<typeof import("@/engine/engine")>("engine/engine.ts");
    const engine = engineModule.createEngine();
    const post = (data: string) => onMessage({ nativeEvent: { data } });
    const window = {
      nativeEngineAnnounceReady: () => post(JSON.stringify({ event: "ready", version: 1 })),
      nativeEngineRequest: async (request: EngineRequest) => post(await engine.handle(request)),
    };
    return {
      load: onLoadEnd,
      injectJavaScript: (script: string) => new Function("window", script)(window),
    };
  });
  useImperativeHandle(ref, () => page, [page]);
  // Effects run after the imperative handle is set, so the owner can already inject scripts when
  // it hears of the load.
  useEffect(() => page.load(), [page]);
  return null;
}
