import { readFileSync } from "node:fs";
import { gzipSync } from "node:zlib";
import { build, type Plugin } from "esbuild";

const CONTENT_POLICY =
  "default-src 'none'; script-src 'unsafe-inline' 'wasm-unsafe-eval'; connect-src 'none'; img-src 'none'; style-src 'none'; frame-src 'none'";

/** The page may load nothing, so `import text from "packed:file"` inlines a file, gzipped, as base64. */
const packedFiles: Plugin = {
  name: "packed",
  setup(builder) {
    builder.onResolve({ filter: /^packed:/ }, async ({ path, resolveDir, kind }) => {
      const file = await builder.resolve(path.slice("packed:".length), { resolveDir, kind });
      return { path: file.path, errors: file.errors, namespace: "packed" };
    });
    builder.onLoad({ filter: /./, namespace: "packed" }, ({ path }) => ({
      contents: gzipSync(readFileSync(path)),
      loader: "base64",
    }));
  },
};

export async function buildEnginePage(): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: ["engine/page.ts"],
    bundle: true,
    write: false,
    minify: true,
    format: "iife",
    target: "chrome100",
    legalComments: "none",
    // The "web" entry waits to be handed its WebAssembly instead of fetching it.
    alias: { "loro-crdt": "loro-crdt/web/index.js", "loro-crdt/web": "loro-crdt/web" },
    // Libraries work out the addresses of files beside them as they start. None is ever loaded.
    define: { "import.meta.url": '"https://engine.invalid/"' },
    plugins: [packedFiles],
  });
  // Either sequence would change where the HTML parser thinks the script ends.
  const script = outputFiles
    .map(({ text }) => text)
    .join("")
    .replace(/<(\/script|!--)/gi, "\\x3C$1");
  const guard = await build({
    entryPoints: ["engine/pageGuard.ts"],
    bundle: true,
    write: false,
    minify: true,
    target: "chrome51",
  });

  return [
    "<!doctype html><html><head>",
    '<meta charset="utf-8">',
    '<meta name="viewport" content="width=device-width,initial-scale=1">',
    `<meta http-equiv="Content-Security-Policy" content="${CONTENT_POLICY}">`,
    `</head><body><script>"use strict";${script}</script>`,
    `<script>${guard.outputFiles[0]?.text}</script></body></html>`,
  ].join("");
}
