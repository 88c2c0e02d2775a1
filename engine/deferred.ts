import { base64ToBytes, decodeUtf8, isRecord } from "@velmora/format";
import { gunzipSync } from "fflate";

function run(packedScript: string): unknown {
  // The content policy lets an inline script run, but not `eval`.
  const script = document.createElement("script");
  script.text = decodeUtf8(gunzipSync(base64ToBytes(packedScript)));
  document.head.appendChild(script).remove();
  return Reflect.get(globalThis, "deferredExports");
}

/** Stands in for a function whose module the page's build has packed. The first call unpacks it. */
export function deferred(packedScript: string, name: string): () => unknown {
  let exported: unknown;
  return () => {
    if (!exported) {
      const exports = run(packedScript);
      exported = isRecord(exports) && exports[name];
    }
    if (typeof exported !== "function") throw new Error("导出组件未能启动，请重试。");
    return exported();
  };
}
