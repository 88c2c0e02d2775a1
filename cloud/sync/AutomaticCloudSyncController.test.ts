/*
 * Pins down when the sync controller runs its passes, on a fake clock that starts at 0. `setUp`
 * supplies a pass that logs its start time, reason and forced flag, so a whole schedule is
 * compared as a list of strings. The random source is fixed at 0, which keeps the delays exact.
 */
import type { SyncPassResult } from "@velmora/model";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { AutomaticCloudSyncController } from "./AutomaticCloudSyncController";

beforeEach(() => vi.useFakeTimers({ now: 0 }));
afterEach(() => vi.useRealTimers());

const wait = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds);

/** Each pass takes 100 ms, and ends with the next of `endings`. */
function setUp(endings: (SyncPassResult["status"] | "throws")[] = []) {
  const passes: string[] = [];
  const device = { online: true, reported: [] as boolean[] };
  const controller = new AutomaticCloudSyncController({
    canRun: () => true,
    isOnline: () => device.online,
    onOnlineStateChange: (online) => device.reported.push(online),
    random: () => 0,
    async runPass({ reason, forceCatalogRefresh }) {
      passes.push(`${Date.now()} ${reason}${forceCatalogRefresh ? " forced" : ""}`);
      await new Promise((resolve) => setTimeout(resolve, 100));
      const status = endings.shift() ?? "synced";
      if (status === "throws") throw new Error("broken");
      return { status };
    },
  });
  return { controller, passes, device };
}

test("a burst of edits is one pass, and requests during a pass are one more", async () => {
  const { controller, passes } = setUp();
  controller.requestSync();
  await wait(500);
  controller.requestSync();
  await wait(950);
  controller.requestSync({ forceCatalogRefresh: true });
  controller.requestSync({ immediate: true, reason: "manual" });
  await wait(10_000);
  // The edit at 500 restarts the 900 ms wait, hence 1400. That pass ends at 1500, and the two
  // requests made at 1450 become one pass 120 ms later, with the second's reason and the first's
  // forced flag.
  expect(passes).toEqual(["1400 edit", "1620 manual forced"]);
});

test("failures back off up to 30 s, edits wait for the retry, and success resets it", async () => {
  const failure = "transient-error";
  const { controller, passes } = setUp([failure, "throws", "offline", failure, "idle", failure]);
  controller.requestSync();
  await wait(2000);
  controller.requestSync();
  await wait(68_000);
  controller.requestSync();
  await wait(60_000);
  // Counted from the end of each failed pass, the waits are 4, 8, 16 and 30 s: 1000 to 5000, 5100
  // to 13,100, 13,200 to 29,200 and 29,300 to 59,300. "idle" counts as success, so the next
  // failure waits 4 s again, from 71,000 to 75,000.
  expect(passes).toEqual([
    "900 edit",
    ...[5000, 13_100, 29_200, 59_300].map((time) => `${time} retry forced`),
    "70900 edit",
    "75000 retry forced",
  ]);
});

test("offline it only reports and waits; coming online runs a pass at once", async () => {
  const { controller, passes, device } = setUp();
  device.online = false;
  controller.requestSync({ immediate: true });
  await wait(5000);
  expect(device.reported).toEqual([false, false]);

  device.online = true;
  controller.notifyOnline();
  await wait(60_000);
  // Coming online at 5000 gives one pass 120 ms later; the request made offline gets none of its
  // own.
  expect(passes).toEqual(["5120 online forced"]);
  expect(device.reported.at(-1)).toBe(true);
});

test("an expired sign-in stops everything until it is reset and asked again", async () => {
  const { controller, passes } = setUp(["auth-error"]);
  controller.start();
  controller.requestSync();
  await wait(2000);
  controller.requestSync({ immediate: true, forceCatalogRefresh: true });
  controller.notifyOnline();
  await wait(98_000);
  expect(controller.isAuthPaused()).toBe(true);

  controller.resetAuthPause();
  controller.requestSync({ immediate: true, reason: "login" });
  await wait(1000);
  // Neither the requests at 2000 nor a poll ran before the reset at 100,000. The login pass is
  // forced although its request does not say so.
  expect(passes).toEqual(["900 edit", "100120 login forced"]);
});

test("it polls in the foreground only, and leaves no timer behind", async () => {
  const { controller, passes } = setUp(["transient-error"]);
  controller.start();
  await wait(45_950);
  // The first pass is still running here and fails at 46,000, yet no retry follows in the
  // background.
  controller.setAppActive(false);
  await wait(154_050);
  controller.setAppActive(true);
  await wait(45_950);
  controller.requestSync();
  controller.dispose();
  // Lets the last pass end at 246,000, since its own 100 ms timer would otherwise be counted
  // below. The edit requested during it must not run after `dispose`.
  await wait(100);
  expect(passes).toEqual(["45900 poll forced", "200120 foreground forced", "245900 poll forced"]);
  expect(vi.getTimerCount()).toBe(0);
});
