/*
 * Tests when a left document is closed and when an action navigates. The table drives a bare
 * RouteClosing through lists of events under fake timers. The other tests put a real Shell and the
 * wrapped actions on a test device, and look at the navigation, the notice and the open document.
 */
import type { ImportReport } from "@velmora/format";
import type { AppActions } from "@velmora/model";
import { afterEach, expect, test, vi } from "vitest";
import { startDevice } from "@/tests/support/device";
import { navigatingActions } from "./navigatingActions";
import { RouteClosing } from "./routeClosing";
import { Shell } from "./Shell";

afterEach(() => void vi.useRealTimers());

const EVENTS = {
  removed: (routes: RouteClosing) => routes.routesChanged([], false),
  removedWithoutMotion: (routes: RouteClosing) => routes.routesChanged([], true),
  sliding: (routes: RouteClosing) => routes.closingStarted("route"),
  slidOut: (routes: RouteClosing) => routes.closingEnded("route"),
  stays: (routes: RouteClosing) => routes.stays("route"),
  libraryShown: (routes: RouteClosing) => routes.libraryShown(),
  closedByEditor: (routes: RouteClosing) => routes.record("route", { guardedClose: true }),
  anotherOpens: (routes: RouteClosing) => routes.dropRemoved(),
  // This has to outlast both timers of RouteClosing. The longer one is pageExit + 180, so a
  // pageExit above 220 would leave the touches held in the row of "sliding" and "timePasses".
  timePasses: () => vi.advanceTimersByTime(400),
};

// In the row with "slidOut" after "removed", that event closes the document and forgets the record
// with its timer, so "libraryShown" and "timePasses" find nothing and the count stays 1.
test.each<[(keyof typeof EVENTS)[], number]>([
  [["removed"], 0],
  [["removed", "timePasses"], 1],
  [["removedWithoutMotion"], 1],
  [["removed", "libraryShown"], 1],
  [["removed", "slidOut", "libraryShown", "timePasses"], 1],
  [["sliding", "slidOut", "removed"], 1],
  [["sliding", "stays"], 0],
  [["sliding", "timePasses"], 0],
  [["closedByEditor", "removed", "timePasses"], 0],
  [["removed", "anotherOpens", "slidOut", "timePasses"], 0],
])("after %j the document is closed %i times, and touches pass", (events, closes) => {
  vi.useFakeTimers();
  const close = vi.fn();
  const routes = new RouteClosing(close);
  // Both facts are needed for a close. "closedByEditor" later merges guardedClose into this same
  // record, which keeps the id and the permission.
  routes.record("route", { documentId: "map", allowed: true });
  for (const event of events) EVENTS[event](routes);
  // A key left in the list would keep the library inert, so every row must end with none.
  expect([close.mock.calls.length, routes.closingRouteKeys.get()]).toEqual([closes, []]);
});

test("an operation navigates only when it has opened a document to work on", async () => {
  const device = await startDevice();
  const navigate = vi.fn();
  const shell = new Shell(device.liveModel, device.actions, navigate);
  // An empty text yields one warning and any other text yields none, which exercises both answers
  // of importedCleanly.
  const importFromText: AppActions["importFromText"] = async (text) => {
    const report: ImportReport = {
      format: "markdown",
      sheetCount: 1,
      nodeCount: 1,
      warnings: text ? [] : ["空"],
    };
    return { ok: true, report };
  };
  const actions = navigatingActions(shell, {
    ...device.actions,
    importFromText,
  });

  // An old notice is set first, to show that these actions clear it. None may navigate: the
  // capture stays, the document is missing, and the import has a warning.
  shell.set({ libraryNotice: "旧消息" });
  await actions.quickCapture("想法");
  await actions.openDocument("missing");
  await actions.importFromText("");
  expect([navigate.mock.calls.length, shell.state.get().libraryNotice]).toEqual([0, ""]);

  await actions.importFromText("# 标题");
  await actions.quickCapture("另一个想法", undefined, true);
  // One call is from the clean import, the other from the capture with openAfter.
  expect(navigate).toHaveBeenCalledTimes(2);
  expect(shell.state.get().initialSelectNodeId).toBe(device.topic("另一个想法").id);
});

test("a new map that a retry has saved is closed, since no editor shows it", async () => {
  const device = await startDevice();
  const shell = new Shell(device.liveModel, device.actions, () => {});
  const actions = navigatingActions(shell, device.actions);
  // With writes failing, the creation fails too, and with no route recorded the editor flag drops
  // back to false.
  device.store.failWhen = ({ kind }) => kind === "write";
  await actions.createDocument();
  expect(shell.routes.editorPresent.get()).toBe(false);

  device.store.failWhen = undefined;
  await actions.retry();
  // The retry saves the map and the shell closes it again, so no document is open while the
  // library lists two entries.
  expect([device.model.document, device.model.entries.length]).toEqual([null, 2]);
  // This creation succeeds, so the flag stays raised although no route has been recorded yet.
  await actions.createDocument();
  expect(shell.routes.editorPresent.get()).toBe(true);
});
