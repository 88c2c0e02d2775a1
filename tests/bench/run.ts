// Prints one table from every tests/bench/*.bench.ts, or from those whose name holds an argument.
// Those named app.* drive the production build in Chromium; the others run one part in Node.
import { readdirSync } from "node:fs";
import type { BenchRow } from "./measure";

async function main() {
  const filters = process.argv.slice(2);
  const files = readdirSync("tests/bench")
    .filter((file) => file.endsWith(".bench.ts"))
    .filter((file) => filters.length === 0 || filters.some((filter) => file.includes(filter)));

  console.log("| Work | Measured | Must reach | Reached | Aim |\n|---|---|---|---|---|");
  for (const file of files) {
    const bench: { run(): Promise<BenchRow[]> } = await import(`./${file}`);
    for (const { work, measured, limit, reached, aim = "" } of await bench.run()) {
      console.log(`| ${work} | ${measured} | ${limit} | ${reached ? "yes" : "NO"} | ${aim} |`);
    }
  }
}

void main();
