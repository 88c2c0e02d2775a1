// The engine and the stand-in service are not Android code. They run on Node's own globals, outside
// the sandbox in which Jest has put React Native's.
import { runInThisContext } from "node:vm";
import { buildSync } from "esbuild";

export const node: typeof globalThis = runInThisContext("globalThis");

export const requireOutsideSandbox = node.process
  .getBuiltinModule("module")
  .createRequire(__filename);

export function loadOutsideSandbox<Module>(entry: string): Module {
  const { outputFiles } = buildSync({
    entryPoints: [entry],
    bundle: true,
    platform: "node",
    mainFields: ["module", "main"],
    external: ["loro-crdt", "ws"],
    write: false,
  });
  const run = runInThisContext(
    `(require) => { const module = {}; ${outputFiles[0]?.text}; return module.exports; }`,
  );
  return run(requireOutsideSandbox);
}
