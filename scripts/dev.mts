// Serves the application and reloads it on change. The engine page is a text that was built from the
// engine and the packages they share, so it is built anew when one of those changes.
import { spawn } from "node:child_process";
import { watch } from "node:fs";
import { run } from "./run.mts";

const GENERATE = "npm run generate";
const SOURCES = [
  "engine",
  ...["format", "geometry", "markdown", "tokens"].map((name) => `packages/${name}/src`),
];
/** Editors write several files in a row. */
const PAUSE_MS = 300;

run(GENERATE);
let timer: NodeJS.Timeout | undefined;
for (const folder of SOURCES) {
  watch(folder, { recursive: true }, (_event, file) => {
    if (!file || !/(?<!\.test)\.ts$/.test(file)) return;
    clearTimeout(timer);
    timer = setTimeout(() => spawn(GENERATE, { shell: true, stdio: "inherit" }), PAUSE_MS);
  });
}

const options = process.argv.slice(2).join(" ");
const server = spawn(`node scripts/expo.mts start --web ${options}`, {
  shell: true,
  stdio: "inherit",
});
server.on("exit", (code) => process.exit(code ?? 0));
