/*
 * Runs a presenter, an audience and a remote against one test service and checks that they agree
 * on scene, step and blackout. Most cases begin with startCast, which brings everyone to the same
 * control and then empties the traffic record. They then delay, refuse or drop traffic, and
 * compare what was sent with what each side shows. Sequence numbers tie the cases to that setup:
 * after it, the first new control is number 3.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import {
  fetchStageSession,
  postStageSessionControl,
  type StageControl,
} from "@/cloud/service/stage/cast";
import { classifyInboundUrl } from "@/device/inbound/links";
import type { Exchange } from "@/tests/service/traffic";
import { eventually, holdNext, steppedDevice } from "@/tests/support/cloudDevices";
import { serviceForTest } from "@/tests/support/cloudService";
import { succeeds } from "@/tests/support/device";
import { createStageSession } from "../screen/stageSession";
import { focusOf } from "../screen/stageState";
import { audienceViewOf, createAudience } from "./audience/audience";
import { createRemote, remoteViewOf } from "./remote/remote";

// The cases wait in real time. A reload in followCast alone may be spread over 3 seconds, and a
// retry comes 4 to 7 seconds after a failure.
vi.setConfig({ testTimeout: 60_000 });

/**
 * Matches a control on either way to the service, as a socket frame or as an HTTP POST, so that
 * both land in one list in the order sent.
 */
const CONTROL = /^(IN CONTROL|POST \/v0\/stage\/sessions\/)/;
const SOCKET = /^OPEN \/v0\/stage/;

/**
 * Takes the control out of a body that wraps it, and otherwise takes the body itself. Object()
 * keeps an absent body from throwing here.
 */
function controlOf({ body }: Exchange): StageControl {
  return Object(body).control ?? body;
}

async function openStage() {
  const service = await serviceForTest();
  const device = await steppedDevice(service);
  await device.createMap("计划");
  // Three topics with two indented children each, enough for the moves to index 1, 2 and 3 below.
  const outline = ["设计", "开发", "发布"].map((title) => `${title}\n  ${title}一\n  ${title}二`);
  await succeeds(device.actions.pasteOutlineText(device.document.rootId, outline.join("\n")));
  const { stage } = await succeeds(device.actions.openOrCreateStage());
  const host = { actions: device.actions, onClose() {}, dismissKeyboard() {} };
  const presenter = createStageSession(stage, () => host);
  // Runs after a failed test too, so no presenter stays live into the next one.
  onTestFinished(presenter.hide);
  return { service, presenter };
}

/** A presenter with an audience and a remote, all connected to the stand-in. */
async function startCast() {
  const { service, presenter } = await openStage();
  await presenter.live.onStartLive();
  await eventually(() => expect(presenter.cast.get().liveConnected).toBe(true));
  presenter.live.onArmRemote();
  // The URL is read straight after arming, without a wait, so arming has to set it synchronously.
  // The check on kind also narrows the type, which makes remoteToken available.
  const link = classifyInboundUrl(presenter.cast.get().remoteUrl);
  if (link.kind !== "stage-remote") throw new Error("The remote was not armed.");
  const audience = createAudience(service.base, link.publicationId);
  const remote = createRemote(service.base, link.publicationId, link.remoteToken);
  const guests = [audience.cast, remote.cast];
  // start() connects at once and returns the function that stops it, which is what gets registered
  // for the end of the test.
  for (const guest of guests) onTestFinished(guest.start());

  // Lists the controls since the last traffic reset, so lengths and indexes in the tests count
  // from there.
  const controls = () => service.traffic.sent(CONTROL).map(controlOf);
  function onScreen() {
    const state = presenter.store.get();
    return [focusOf(state).scene?.title, state.position.step];
  }
  // Computed anew at each call, since the view is a plain result that does not follow later
  // changes of the cast.
  const seen = () => audienceViewOf(audience.cast.get(), { mode: "follow", browseIndex: 0 });
  /** Everyone has heard of the newest control, and the audience sees what the presenter sees. */
  const inStep = (sequence: number) =>
    eventually(() => {
      // The sequence has to match exactly. Waiting for a number that a later control has already
      // replaced would time out, so tests pass the newest one expected.
      for (const guest of guests)
        expect(guest.get()).toMatchObject({
          connected: true,
          loading: false,
          session: { sequence },
        });
      expect([seen().scene?.title, seen().step]).toEqual(onScreen());
    });
  /** Once a question has come through, so has every frame that was sent before it. */
  async function drainSockets() {
    // Counted before asking, so the wait ends with this very question. It proves the presenter's
    // socket drained, as the presenter's list is the one watched. Each call leaves one more
    // question behind.
    const count = presenter.cast.get().questions.length + 1;
    await audience.ask("预算多少？");
    await eventually(() => expect(presenter.cast.get().questions).toHaveLength(count));
  }
  // Going live and arming the remote bring the session to sequence 2. The reset below then hides
  // both controls, so tests see their own from epoch 1, sequence 3 on.
  await inStep(2);
  await drainSockets();
  service.traffic.reset();
  return { service, presenter, audience, remote, controls, onScreen, seen, inStep, drainSockets };
}

test("late echoes neither move the presenter back, nor leave a detour, nor start new controls", async () => {
  const { service, presenter, controls, onScreen, inStep, drainSockets } = await startCast();
  await presenter.studio.onDispatchCommand({ type: "scene.detourFromQuestion", text: "支线" });
  await presenter.live.onRepublishLive();
  await drainSockets();
  await eventually(() => expect(controls().at(-1)?.intent).toBe("republish"));
  // The number of the republication is read, not assumed, because the detour and the republication
  // may send more than one control.
  const start = controls().at(-1)?.sequence ?? 0;
  await inStep(start);

  service.traffic.reset();
  // Each session echo now comes 300 ms late, so the five local changes below are all made before
  // the first echo is back.
  service.traffic.on("OUT SESSION", { delay: 300, times: Infinity });
  for (const index of [1, 2, 3]) presenter.move({ type: "goTo", index });
  presenter.live.onToggleBlackout();
  const sceneId = presenter.store.get().script.detourScenes[0]?.id ?? "";
  presenter.move({ type: "enterDetour", sceneId });
  // The wanted screen is taken before any echo arrives, and the subscriptions come after the
  // moves, so the presenter's own changes are not counted as disturbances.
  const [wanted, changed] = [onScreen(), vi.fn()];
  presenter.store.subscribe(changed);
  // An echo from before the blackout would switch it off for a moment. The final state would hide
  // that, so each cast update is checked as it happens.
  presenter.cast.subscribe(() => presenter.cast.get().liveBlackout || changed());

  await inStep(start + 5);
  await drainSockets();
  expect(changed).not.toHaveBeenCalled();
  // Three moves, the blackout and the detour make five controls. A sixth would mean that an echo
  // had been answered with a control.
  expect([onScreen(), controls().length]).toEqual([wanted, 5]);
});

test("without a socket controls go over HTTP, and a lost one is made up for", async () => {
  const { service, presenter, controls, onScreen, inStep, drainSockets } = await startCast();
  const reachable = Promise.withResolvers<void>();
  // The promise keeps new sockets from opening until the test resolves it. It has to be set before
  // the drop, or a quick reconnection could slip through.
  service.traffic.on(SOCKET, { delay: reachable.promise, times: Infinity });
  service.dropSockets();
  await eventually(() => expect(presenter.cast.get().liveConnected).toBe(false));

  // Control 3 is held on its way while control 4 passes it. Released afterwards, it arrives as an
  // old one and must not take the session back.
  const overtaken = holdNext(service, CONTROL);
  presenter.move({ type: "goTo", index: 1 });
  await overtaken.reached();
  presenter.move({ type: "goTo", index: 2 });
  await eventually(() => expect(controls()).toHaveLength(2));
  overtaken.release();
  // Control 5 is refused, so the service stays at index 2 while the presenter already shows index
  // 3.
  service.traffic.on(CONTROL, { refuse: { error: "服务繁忙。" } });
  presenter.move({ type: "goTo", index: 3 });
  const wanted = onScreen();
  await eventually(() => expect(presenter.store.get().notice).toContain("服务繁忙"));

  reachable.resolve();
  await inStep(6);
  await drainSockets();
  expect(onScreen()).toEqual(wanted);
  // 3 was overtaken, 4 applied, 5 refused, and 6 is sent once the socket is back, carrying the
  // place that 5 failed to deliver. The notice goes away with it.
  expect(controls().map(({ sequence }) => sequence)).toEqual([3, 4, 5, 6]);
  expect(presenter.store.get().notice).toBe("");
});

test.each(["before", "after"])(
  "a first control that fails %s the socket opens is sent again",
  async (moment) => {
    const { service, presenter } = await openStage();
    // Moved before going live, so the first control has to carry a scene other than the opening
    // one.
    presenter.move({ type: "goTo", index: 2 });
    const [opening, failing] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
    service.traffic.on(SOCKET, { delay: opening.promise });
    service.traffic.on(CONTROL, { delay: failing.promise, refuse: { error: "服务繁忙。" } });
    // This has to return while both the socket and the first control are still held, as they are
    // released only further down.
    await presenter.live.onStartLive();
    const events = [
      { happen: failing.resolve, seen: () => presenter.store.get().notice === "服务繁忙。" },
      { happen: opening.resolve, seen: () => presenter.cast.get().liveConnected },
    ];
    // Each event is awaited before the next one is released, so the order is certain: the failure
    // first for "before", the open socket first for "after".
    if (moment === "after") events.reverse();
    for (const { happen, seen } of events) {
      happen();
      await eventually(() => expect(seen()).toBe(true));
    }

    const { livePubId } = presenter.cast.get();
    const shownId = focusOf(presenter.store.get()).scene?.id;
    // Asks the service itself, because the presenter's own screen would look right even if the
    // control had never been repeated.
    await eventually(async () =>
      expect(await fetchStageSession(service.base, livePubId ?? "")).toMatchObject({
        sceneId: shownId,
      }),
    );
  },
);

test("a viewer who was cut off during a correction gets it with the connection", async () => {
  const { service, presenter, audience, controls, seen, inStep } = await startCast();
  presenter.move({ type: "goTo", index: 1 });
  await inStep(3);
  const reachable = Promise.withResolvers<void>();
  service.traffic.on(SOCKET, { delay: reachable.promise, times: Infinity });
  service.dropSockets();
  await eventually(() => expect(audience.cast.get().connected).toBe(false));

  const { scene } = focusOf(presenter.store.get());
  // Takes the second block, the one that the last line of the test reads as blocks[1].
  const [, block] = scene?.blocks ?? [];
  if (!scene || !block) throw new Error("The scene is empty.");
  const address = { sceneId: scene.id, blockId: block.id };
  await presenter.studio.onDispatchCommand({ type: "block.setText", ...address, text: "更正" });
  await presenter.live.onRepublishLive();
  await eventually(() => expect(controls().at(-1)?.intent).toBe("republish"));
  // Set after the republication and before the sockets return, so that a fetch made on
  // reconnection fails and the correction has to survive that.
  service.traffic.on(/^GET \/v0\/stage\/publications\/[^/]+$/, { refuse: {} });
  reachable.resolve();
  // By followCast's timers a reload waits up to 3 seconds, and the retry after a refusal up to 7
  // more. That makes 10, well past the one second that waitFor allows by default.
  await vi.waitFor(() => expect(seen().scene?.blocks[1]?.text).toBe("更正"), { timeout: 15_000 });
});

test("a remote whose disarming was lost with the connection is disarmed on its return", async () => {
  const { service, presenter, remote, controls, inStep } = await startCast();
  const reachable = Promise.withResolvers<void>();
  service.traffic.on(SOCKET, { delay: reachable.promise, times: Infinity });
  // The disarming is recorded as sent but is lost before the service handles it, so the remote's
  // token still works there for now.
  service.traffic.on("IN CONTROL", { drop: "before" });
  presenter.live.onDisableRemote();
  await eventually(() => expect(controls()).toHaveLength(1));
  service.dropSockets();
  await eventually(() => expect(presenter.cast.get().liveConnected).toBe(false));
  presenter.move({ type: "goTo", index: 1 });
  await eventually(() => expect(controls()).toHaveLength(2));

  reachable.resolve();
  // The lost disarming was 3 and the move over HTTP was 4. Sequence 5 is therefore a control sent
  // after the reconnection, and it has to repeat the disarming.
  await inStep(5);
  remote.send(remoteViewOf(remote.cast.get()).next);
  await eventually(() => expect(remote.cast.get().error).toContain("遥控口令已失效"));
});

test("the remote steers without being answered, across a handover, until it is disarmed", async () => {
  const { presenter, remote, controls, inStep, drainSockets } = await startCast();
  const view = () => remoteViewOf(remote.cast.get());
  // On the first scene there is nothing to go back to, so the remote offers no control for it.
  expect(view().previous).toBeUndefined();
  remote.send(view().next);
  await inStep(3);
  presenter.live.onHandover();
  await inStep(2);
  remote.send(view().blackoutToggled);
  await inStep(4);
  // Gives a presenter that wrongly answers the remote time to do so, which the list at the end
  // would then show.
  await drainSockets();
  expect(presenter.cast.get().liveBlackout).toBe(true);

  presenter.live.onDisableRemote();
  await inStep(5);
  remote.send(view().previous);
  await eventually(() => expect(remote.cast.get().error).toContain("遥控口令已失效"));
  // No "show" follows a "remote", which is the proof that the presenter does not answer. A
  // handover raises the epoch and counts from 1 again. Within an epoch numbers may skip, as from
  // 2.2 to 2.4, but must rise. Disarming also goes out as "arm-remote", and the last entry is the
  // refused attempt, which still counts as sent.
  expect(controls().map((sent) => `${sent.intent} ${sent.controlEpoch}.${sent.sequence}`)).toEqual([
    "remote 1.3",
    "handover 2.1",
    "show 2.2",
    "remote 2.4",
    "arm-remote 2.5",
    "remote 2.6",
  ]);
});

test("a question becomes a detour, which a blackout does not end, and from which the remote leads back", async () => {
  const { presenter, audience, remote, controls, onScreen, inStep } = await startCast();
  // A step other than 0 is chosen so that the way back is checked for the step as well as the
  // scene.
  presenter.move({ type: "goTo", index: 2, step: 1 });
  const left = onScreen();
  await inStep(3);
  // There is exactly one question here, the one that startCast asked to drain the sockets.
  await Promise.all(presenter.cast.get().questions.map(presenter.live.onTakeQuestion));
  await eventually(() => expect(controls().at(-1)?.intent).toBe("republish"));
  await inStep(controls().at(-1)?.sequence ?? 0);
  remote.send(remoteViewOf(remote.cast.get()).blackoutToggled);
  await eventually(() => expect(presenter.cast.get().liveBlackout).toBe(true));
  expect(onScreen()).toEqual(["问：预算多少？", 0]);
  await eventually(() =>
    expect(audience.cast.get().questions).toMatchObject([{ status: "taken" }]),
  );
  // followCast keeps the last main-line session in "left". The blackout does not overwrite it,
  // since the session before that was already on the detour.
  remote.send(remoteViewOf(remote.cast.get()).next);
  await eventually(() => expect(onScreen()).toEqual(left));
});

test("the service refuses wrong tokens, old epochs and old sequences", async () => {
  const { service, presenter, controls, inStep } = await startCast();
  presenter.live.onHandover();
  await inStep(2);
  // The session stood at sequence 2 before the handover as well, so the wait above may pass at
  // once. Two controls show that the handover and the "show" after it are out.
  await eventually(() => expect(controls()).toHaveLength(2));
  const [last, tokens] = [controls()[1], presenter.cast.link()?.tokens];
  if (!last) throw new Error("No control was sent.");
  const post = (change: Partial<StageControl>, shown = tokens) =>
    postStageSessionControl(service.base, last.publicationId, { ...last, ...change }, shown);

  // Only the author token is wrong; the account token stays the real one, so the refusal can be
  // put down to the former.
  const stranger = { authorToken: "x".repeat(48), accountToken: tokens?.accountToken ?? "" };
  await expect(post({ sequence: 9 }, stranger)).rejects.toMatchObject({ status: 403 });
  // Sequence 9 is new enough in these three cases, so what is refused is the token, the intent or
  // the epoch. The presenter's tokens do not cover a "remote" control.
  await expect(post({ sequence: 9, intent: "remote" })).rejects.toMatchObject({ status: 403 });
  await expect(post({ sequence: 9, controlEpoch: 1 })).rejects.toMatchObject({ status: 409 });
  // A repeated sequence is no error. The service answers with the session it kept, still at step 0
  // and not at 7.
  expect(await post({ step: 7 })).toMatchObject({ applied: false, session: { step: 0 } });
});

test("an audience that missed a republication fetches it, once for each unknown scene", async () => {
  const { service, presenter, audience, controls, seen, inStep, drainSockets } = await startCast();
  // Pushed publications arrive as empty objects, which leaves fetching as the way to a new
  // version.
  service.traffic.on("OUT PUBLICATION", { garble: () => ({}), times: Infinity });
  // The pattern ends after the id, so requests for anything below a publication are not counted.
  const fetches = () => service.traffic.sent(/^GET \/v0\/stage\/publications\/[^/]+$/).length;
  const settled = async () => {
    await drainSockets();
    await eventually(() => expect(audience.cast.get().loading).toBe(false));
  };
  const addDetour = async (text: string) => {
    await presenter.studio.onDispatchCommand({ type: "scene.detourFromQuestion", text });
    return presenter.store.get().script.detourScenes.at(-1)?.id ?? "";
  };

  const published = await addDetour("已发布");
  await presenter.live.onRepublishLive();
  presenter.move({ type: "enterDetour", sceneId: published });
  await eventually(() => expect(controls().at(-1)?.sceneId).toBe(published));
  await inStep(controls().at(-1)?.sequence ?? 0);
  // One fetch by the audience and one by the remote, which follow the cast with the same code.
  await eventually(() => expect(fetches()).toBe(2));

  // With publishing refused, the next detour stays unknown to both guests. Each fetches once more,
  // in vain, which makes 4.
  service.traffic.on(/^PUT \/v0\/stage\/publications/, { refuse: {}, times: Infinity });
  presenter.move({ type: "enterDetour", sceneId: await addDetour("未发布") });
  await eventually(() => expect(fetches()).toBe(4));
  await settled();
  // The blackout brings another session with the same unknown scene. As its id is already among
  // those sought, the count stays at 4.
  presenter.live.onToggleBlackout();
  await eventually(() => expect(audience.cast.get().session?.blackout).toBe(true));
  await settled();
  expect(fetches()).toBe(4);
  // With a session on a scene it lacks, the audience stays on the last scene it knows.
  expect(seen().scene?.id).toBe(published);
});

test("a stop that fails keeps the cast, and an end by the service is told", async () => {
  const { service, presenter, audience } = await startCast();
  // The sheet is open so that the refusal is reported inside it, as sheetError, and not as a
  // notice.
  presenter.store.showSheet("live");
  service.traffic.on(/^DELETE/, { refuse: { status: 400, error: "暂时无法结束。" } });
  await presenter.live.onStopLive();
  expect(presenter.store.get().sheetError).toBe("暂时无法结束。");
  expect(presenter.cast.get().liveConnected).toBe(true);

  // Ends the publication on the service's side, without the presenter asking, so both sides have
  // to learn of it from the service.
  for (const each of service.state.publications.values()) service.state.revokePublication(each);
  await eventually(() => {
    expect(presenter.store.get().notice).toBe("在线投屏场次已被终止或失效。");
    expect([presenter.cast.get().livePubId, audience.cast.get().ended]).toEqual([null, true]);
  });
});

test("a cast that starts after its screen was closed is ended again", async () => {
  const { service, presenter } = await openStage();
  const publishing = holdNext(service, "POST /v0/stage/publications");
  const starting = presenter.live.onStartLive();
  // Makes sure that the request is under way, so the screen closes between publishing and its
  // answer. The hide registered in openStage runs again later and has to bear that.
  await publishing.reached();
  presenter.hide();
  publishing.release();
  await starting;
  // The publication did come into being, so it has to be revoked. No control may have been sent
  // for a screen that is gone.
  expect([...service.state.publications.values()]).toMatchObject([{ revoked: true }]);
  expect(service.traffic.sent(CONTROL)).toEqual([]);
});
