import { readFileSync } from "node:fs";
import { resolve } from "node:path";
import { gzipSync } from "node:zlib";
import { type BuildOptions, build, type Plugin } from "esbuild";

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

async function bundle(options: BuildOptions): Promise<string> {
  const { outputFiles } = await build({
    bundle: true,
    minify: true,
    format: "iife",
    target: "chrome100",
    legalComments: "none",
    // Libraries work out the addresses of files beside them as they start. None is ever loaded.
    define: { "import.meta.url": '"https://engine.invalid/"' },
    ...options,
    write: false,
  });
  return outputFiles.map(({ text }) => text).join("");
}

/** MathJax imports its default font even when it is given another. */
const oneFormulaFont: Plugin = {
  name: "one-formula-font",
  setup(builder) {
    builder.onResolve({ filter: /^#default-font\// }, ({ path, resolveDir, kind }) => {
      const ours = path.replace("#default-font/", "@mathjax/mathjax-tex-font/js/");
      return builder.resolve(ours, { resolveDir, kind });
    });
  },
};

/**
 * Modules that most starts never need, each with the one function that it exports. Merely to parse
 * their libraries would delay every start, so they stay packed texts until that function is called.
 */
const DEFERRED = new Map([
  [resolve("packages/markdown/src/mathJax.ts"), "createTypesetter"],
  [resolve("engine/drawing/pdfLibrary.ts"), "loadPdfLibrary"],
  [resolve("engine/stage/export/deckLibrary.ts"), "createDeck"],
]);

const deferredModules: Plugin = {
  name: "deferred",
  setup(builder) {
    builder.onLoad({ filter: /\.ts$/ }, async ({ path }) => {
      const name = DEFERRED.get(path);
      if (!name) return undefined;
      const options = { globalName: "deferredExports", plugins: [oneFormulaFont] };
      const packed = gzipSync(await bundle({ entryPoints: [path], ...options })).toString("base64");
      return {
        contents: `import { deferred } from "./deferred";
          export const ${name} = deferred("${packed}", "${name}");`,
        resolveDir: resolve("engine"),
      };
    });
  },
};

/** The bundler spares regular expressions. One wide character doubles the page's size in memory. */
const escapeToAscii = (script: string) =>
  script.replace(
    /[\x80-\uffff]/g,
    (unit) => `\\u${unit.charCodeAt(0).toString(16).padStart(4, "0")}`,
  );

export async function buildEnginePage(): Promise<string> {
  const bundled = await bundle({
    entryPoints: ["engine/page.ts"],
    // The "web" entry waits to be handed its WebAssembly instead of fetching it.
    alias: { "loro-crdt": "loro-crdt/web/index.js", "loro-crdt/web": "loro-crdt/web" },
    plugins: [packedFiles, deferredModules],
  });
  // Either sequence would change where the HTML parser thinks the script ends.
  const script = escapeToAscii(bundled).replace(/<(\/script|!--)/gi, "\\x3C$1");
  const guard = await bundle({ entryPoints: ["engine/pageGuard.ts"], target: "chrome51" });

  return [
    "<!doctype html><html><head>",
    '<meta charset="utf-8">',
    '<meta name="viewport" content="width=device-width,initial-scale=1">',
    `<meta http-equiv="Content-Security-Policy" content="${CONTENT_POLICY}">`,
    `</head><body><script>"use strict";${script}</script>`,
    `<script>${guard}</script></body></html>`,
  ].join("");
}
