/*
 * Sets up the test run and redirects platform imports and the `@/` prefix to files under the
 * project root.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { defineConfig } from "vitest/config";

const root = import.meta.dirname;

/** In Node a platform module is its stand-in under tests/support/platform, else its browser side. */
function platformModule(name: string): string {
  const candidates = [
    `tests/support/platform/${name}.ts`,
    `platform/${name}.web.ts`,
    `platform/${name}.ts`,
  ];
  // The order of the candidates is their priority. With none on disk, the bare name is returned.
  return candidates.map((path) => join(root, path)).find(existsSync) ?? name;
}

export default defineConfig({
  plugins: [
    {
      name: "platform",
      enforce: "pre",
      resolveId: (id) => {
        const name = /^@velmora\/platform\/(.+)$/.exec(id)?.[1];
        // For other imports this is undefined, which leaves them to the resolvers that follow.
        return name && platformModule(name);
      },
    },
  ],
  resolve: { alias: [{ find: /^@\//, replacement: `${root}/` }] },
  test: {
    include: ["**/*.test.ts"],
    exclude: ["**/node_modules/**", "tests/android/**"],
    testTimeout: 60_000,
  },
});
