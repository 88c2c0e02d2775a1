import { spawnSync } from "node:child_process";

/** Runs a command in the foreground, and ends this process with its status when it fails. */
export function run(command: string, env: Record<string, string> = {}): void {
  const { status } = spawnSync(command, {
    shell: true,
    stdio: "inherit",
    env: { EXPO_OFFLINE: "1", EXPO_NO_TELEMETRY: "1", ...process.env, ...env },
  });
  if (status !== 0) process.exit(status ?? 1);
}
