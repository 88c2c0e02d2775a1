import type { EngineRequest } from "@velmora/format";
import { buildSync } from "esbuild";
import { type Ref, useEffect, useImperativeHandle, useState } from "react";

/** Bundled as for the page: the engine's libraries are not made for the application's compiler. */
function loadEngine(): typeof import("@/engine/engine") {
  const { outputFiles } = buildSync({
    entryPoints: ["engine/engine.ts"],
    bundle: true,
    platform: "node",
    mainFields: ["module", "main"],
    external: ["loro-crdt"],
    write: false,
  });
  return new Function(
    "require",
    `const module = {}; ${outputFiles[0]?.text}; return module.exports`,
  )(require);
}

interface WebViewProps {
  ref: Ref<{ injectJavaScript(script: string): void }>;
  onMessage(event: { nativeEvent: { data: string } }): void;
  onLoadEnd(): void;
}

/** Takes the place of Android's web view: the scripts that it is sent run against the real engine. */
export function WebView({ ref, onMessage, onLoadEnd }: WebViewProps) {
  const [page] = useState(() => {
    const engine = loadEngine().createEngine();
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
  useEffect(() => page.load(), [page]);
  return null;
}
