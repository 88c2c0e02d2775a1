// Installs the dependencies unless they match the lock file. Plain JavaScript, because it runs on
// whatever Node the machine has: every later script runs on the Node that it installs.
import { execSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";

const STAMP = "node_modules/.lock-digest";
const digest = createHash("sha256").update(readFileSync("package-lock.json")).digest("hex");

if (!existsSync(STAMP) || readFileSync(STAMP, "utf8") !== digest) {
  const command = existsSync("node_modules") ? "install" : "ci";
  execSync(`npm ${command} --include=dev --no-audit --no-fund --loglevel=error`, {
    stdio: "inherit",
  });
  writeFileSync(STAMP, digest);
}
