/*
 * Runs both clients of the sync socket against a test service and checks what ends up in the cloud
 * and in the engines. `sharedMap` builds the common start: one map at version 1 and two signed-in
 * users who share its history. The one-shot tests push bundles from there and look at the version
 * or the kind of failure that comes back. The live tests join both users through `goLive`, which
 * records the channel's callbacks in an `events` list and merges remote updates into the user's
 * engine. `service.traffic` is the lever of most failure cases, since it can drop, refuse or
 * rewrite frames.
 */
import { type CloudBundle, createSerialQueue } from "@velmora/format";
import type { CloudAccount } from "@velmora/model";
import { afterEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { serviceForTest } from "@/tests/support/cloudService";
import { EngineClient, engineWith } from "@/tests/support/engineClient";
import { ScriptedSocket } from "@/tests/support/scriptedSocket";
import { ensureCloudDocumentCreated, fetchCloudProjection } from "../service/documents";
import { addDocumentCollaborator, updateDocumentCollaboratorRole } from "../service/members";
import { MobileLiveSyncChannel } from "./MobileLiveSyncChannel";
import { pushCloudUpdateViaWebSocket as push } from "./oneShotPush";

// Both clients of the sync socket, with real engines, against the stand-in service.

const eventually = (check: () => unknown) => vi.waitFor(check, { timeout: 30_000, interval: 10 });

/** Lin's map is in the cloud at version 1. Zhou may edit it, and has a copy. */
async function sharedMap() {
  // The order matters: the document has to exist before the push, and the push with base "0" is
  // what makes version 1. Zhou's copy is pulled from Lin's engine, so both have one history and
  // later edits can merge. `first` is returned because its version vector marks what the cloud
  // holds, and the tests export against it.
  const service = await serviceForTest();
  const lin = {
    account: service.signIn("lin@a.cn"),
    engine: await engineWith("计划", "设计\n开发"),
  };
  const zhou = { account: service.signIn("zhou@a.cn"), engine: new EngineClient() };
  const first = await lin.engine.bundle();
  const { accountId, email } = zhou.account;
  const id = first.documentId;
  await ensureCloudDocumentCreated(lin.account, id, "计划");
  await push(lin.account, first, "0");
  await addDocumentCollaborator(lin.account, id, {
    accountId,
    role: "editor",
    expectedEmail: email,
  });
  await zhou.engine.pullFrom(lin.engine);
  return { ...service, id, first, lin, zhou };
}

type User = { account: CloudAccount; engine: EngineClient };

/** Renames a topic, and exports what the given vector lacks. */
async function rename({ engine }: User, from: string, title: string, since: string | undefined) {
  // The topic is found by its present title, so a second rename of the same topic must name the
  // title that the first one gave it.
  await engine.run("setTitle", { nodeId: engine.idOf(from), title });
  const payload = { id: engine.document.id, remoteVersionVectorBase64: since };
  return (await engine.ask("exportCloudBundle", payload)).cloudBundle;
}

describe("the one-shot push", () => {
  // Also runs after a failed test. Fake timers left behind would stop the polling of the tests
  // that follow, which use real sockets and real waiting.
  afterEach(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });

  test("merges with what others wrote, and is safe to repeat after a lost answer", async () => {
    const { id, first, lin, zhou, traffic } = await sharedMap();
    const lins = await rename(lin, "设计", "产品设计", first.versionVectorBase64);
    const zhous = await rename(zhou, "开发", "前端开发", first.versionVectorBase64);
    // The service has stored the update by the time its answer is dropped, so the client sees a
    // network error for a push that worked. The repeat gets version 2 rather than 3, which shows
    // that it was recognised and not stored twice. Zhou's push is then the one that makes version
    // 3.
    traffic.on("OUT DURABLE_ACK", { drop: "before" });
    await expect(push(lin.account, lins, "1")).rejects.toMatchObject({ kind: "network" });
    expect(await push(lin.account, lins, "1")).toEqual({ durableVersion: "2" });
    expect(await push(zhou.account, zhous, "1")).toEqual({ durableVersion: "3" });

    // Zhou's update still names base 1 although the cloud was at 2. An older base is accepted, and
    // the merge is left to the document's history.
    expect(traffic.sent("IN UPDATE").at(-1)?.body).toMatchObject({
      payload: { updateBase64: zhous.deltaBase64, baseVersion: "1" },
    });
    const { loroSnapshotBase64: snapshotBase64 } = await fetchCloudProjection(lin.account, id);
    await lin.engine.run("importCloudDocument", { id, snapshotBase64 });
    expect(lin.engine.outline()).toBe("计划(产品设计 前端开发)");
  });

  test("a refusal has the kind of its cause, and changes nothing in the cloud", async () => {
    const { id, first, lin, zhou, traffic } = await sharedMap();
    // `unsent` holds the step from 设计 to 一, and `dependent` is exported against the vector after
    // it, so it holds just the step from 一 to 二. The cloud has never seen the first step and
    // cannot apply the second. `foreign` is the bundle of another map under this map's id, so its
    // history has a different origin.
    const unsent = await rename(lin, "设计", "一", first.versionVectorBase64);
    const dependent = await rename(lin, "一", "二", unsent.versionVectorBase64);
    const foreign = { ...(await (await engineWith("别的")).bundle()), documentId: id };
    // The caught failure becomes the value to read. A push that unexpectedly succeeds has neither
    // field and gives "undefined undefined", which fails the comparison.
    const refused = async (account: CloudAccount, bundle: CloudBundle, base = "1") => {
      const { kind, code } = await push(account, bundle, base).catch((failure) => failure);
      return `${kind} ${code}`;
    };
    await updateDocumentCollaboratorRole(lin.account, id, zhou.account.accountId, "viewer");

    expect(await refused(lin.account, dependent)).toBe("conflict NEED_DEPENDENCIES");
    // Base 9 is ahead of the cloud, which is at version 1, whereas a base that is merely behind
    // would be accepted.
    expect(await refused(lin.account, unsent, "9")).toBe("conflict BASE_VERSION_MISMATCH");
    expect(await refused(lin.account, foreign)).toBe("permanent LINEAGE_MISMATCH");
    expect(await refused(lin.account, { ...unsent, deltaBase64: "AAAA" })).toBe(
      "permanent UPDATE_INVALID",
    );
    expect(await refused(zhou.account, unsent)).toBe("permission READ_ONLY");
    expect(await refused({ ...lin.account, token: "old" }, unsent)).toBe("auth UNAUTHORIZED");
    // The rejection is rewritten to have spaces around its code and a retryable flag. The client
    // is expected to trim the code and to report the failure as transient.
    traffic.on("IN HELLO", { refuse: { code: "NEW" } });
    traffic.on("OUT REJECT", {
      garble: (frame) => ({ ...frame, payload: { code: " NEW ", retryable: true } }),
    });
    expect(await refused(lin.account, unsent)).toBe("transient NEW");

    // After seven refusals the next good push makes version 2, so none of them moved the cloud's
    // version.
    await push(lin.account, unsent, "1");
    expect(await fetchCloudProjection(lin.account, id)).toMatchObject({
      durableVersion: "2",
      versionVectorBase64: unsent.versionVectorBase64,
    });
  });

  test("takes only its own acknowledgement, and waits 30 s for each step", async () => {
    const { first, lin } = await sharedMap();
    // The fake clock starts after `sharedMap`, which needs real time for its network calls, and
    // before the push, so that the push's own timeouts are set on it.
    vi.useFakeTimers();
    ScriptedSocket.install();
    const outcome = push(lin.account, first, "1").catch((failure) => failure);
    const socket = ScriptedSocket.latest;
    // Opening takes 29 s and the next step another 29 s. That is 58 s in all, more than one limit
    // of 30 s, so the push survives only if the limit starts afresh with each step.
    await vi.advanceTimersByTimeAsync(29_000);
    socket.onopen?.();
    await vi.advanceTimersByTimeAsync(29_000);
    // None of these frames may settle the push. The first acknowledgement comes before any
    // SYNC_STATE, and the second SYNC_STATE must not send the update again, which the list of sent
    // kinds confirms. The rest name another document, session, request or batch.
    for (const frame of [
      { kind: "DURABLE_ACK" },
      { kind: "SYNC_STATE" },
      { kind: "SYNC_STATE" },
      { kind: "REJECT", documentId: "#catalog" },
      { kind: "DURABLE_ACK", sessionId: "other" },
      { kind: "DURABLE_ACK", requestId: "other" },
      { kind: "DURABLE_ACK", payload: { batchIds: ["other"] } },
    ]) {
      await socket.receive(frame);
    }
    await vi.advanceTimersByTimeAsync(30_000);
    expect(await outcome).toMatchObject({ kind: "network", code: "WS_TIMEOUT", source: "ws" });
    expect([socket.sent.map(({ kind }) => kind), socket.closed]).toEqual([
      ["HELLO", "UPDATE"],
      true,
    ]);
  });
});

describe("the live channel", () => {
  /** Joins the map at version 1, and merges what arrives into the user's engine. */
  async function goLive(user: User, { documentId: id, versionVectorBase64, lineage }: CloudBundle) {
    const events: string[] = [];
    // Merges and local edits share this queue, so a remote update cannot slip in between a rename
    // and the export that follows it.
    const inTurn = createSerialQueue();
    const channel = new MobileLiveSyncChannel(user.account, {
      async onRemoteDelta({ updatesBase64 }) {
        await inTurn(() => user.engine.run("importCloudDocument", { id, updatesBase64 }));
      },
      onDurableAck: () => events.push("ack"),
      onCatalogChanged: () => events.push("catalog"),
      onFallbackSyncNeeded: () => events.push("fallback"),
      onPresence: ({ displayName, nodeId }) => events.push(`${displayName} at ${nodeId}`),
      onRoleChanged: (_, role) => events.push(role),
    });
    // Registered per channel, so the channel is closed even when an assertion fails halfway.
    onTestFinished(() => channel.dispose());
    channel.joinDocument({ documentId: id, knownVersion: "1", versionVectorBase64, lineage });
    channel.connect();
    // Edits made before this point could be turned down, so the helper returns only once the
    // channel accepts updates for the map.
    await eventually(() => expect(channel.canPushDocument(id)).toBe(true));

    const edit = (from: string, to: string) =>
      inTurn(async () => {
        // The server's vector is read inside the queue, at the moment of the edit. Read earlier,
        // it could miss what a preceding merge or acknowledgement changed.
        const bundle = await rename(user, from, to, channel.getServerVersionVectorBase64(id));
        return channel.queueUpdate({
          ...bundle,
          updateBase64: bundle.deltaBase64 ?? "",
          exportedUpdatedAt: bundle.updatedAt,
          localVersionVectorBase64: bundle.versionVectorBase64,
        });
      });
    const shows = (outline: string) =>
      eventually(() => expect(user.engine.outline()).toBe(outline));
    const hears = (event: string) => eventually(() => expect(events).toContain(event));
    return { channel, events, edit, shows, hears };
  }

  async function liveTogether() {
    const map = await sharedMap();
    return { map, lin: await goLive(map.lin, map.first), zhou: await goLive(map.zhou, map.first) };
  }

  test("two people edit at once, see each other, and catch up after being away", async () => {
    const { map, lin, zhou } = await liveTogether();
    await Promise.all([lin.edit("设计", "产品设计"), zhou.edit("开发", "前端开发")]);
    for (const user of [lin, zhou]) await user.shows("计划(产品设计 前端开发)");
    await lin.hears("ack");
    // The name is sent with spaces around it and must arrive without them.
    lin.channel.sendPresence(" 林 ", "n1");
    await zhou.hears("林 at n1");

    // Zhou goes inactive before the sockets drop, so that Lin alone comes back. The four greetings
    // are the first push in `sharedMap`, the two channels joining, and Lin's return.
    zhou.channel.setActive(false);
    map.dropSockets();
    await eventually(() => expect(map.traffic.sent("IN HELLO")).toHaveLength(4));
    await eventually(() => expect(lin.channel.canPushDocument(map.id)).toBe(true));
    await lin.edit("计划", "年度计划");
    // The whole list is compared, so this also shows that Lin's reconnection caused no fallback.
    await eventually(() => expect(lin.events).toEqual(["ack", "ack"]));
    zhou.channel.setActive(true);
    await zhou.shows("年度计划(产品设计 前端开发)");
    expect(zhou.events).not.toContain("fallback");
  });

  test("an update that was lost before our acknowledgement is fetched after it", async () => {
    const { map, lin, zhou } = await liveTogether();
    // Lin's edit is version 2, but the frame that takes it to Zhou is unreadable. Zhou's own edit
    // is then acknowledged as version 3 while his device has updates only up to 1, so the channel
    // has to notice the gap and fetch version 2.
    map.traffic.on("OUT UPDATE", { garble: () => "lost" });
    await lin.edit("设计", "产品设计");
    await lin.hears("ack");
    await zhou.edit("开发", "前端开发");
    for (const user of [lin, zhou]) await user.shows("计划(产品设计 前端开发)");
  });

  test("losing the right to edit, or the sign-in, ends writing at once", async () => {
    const { map, lin, zhou } = await liveTogether();
    const { accountId } = map.zhou.account;
    await updateDocumentCollaboratorRole(map.lin.account, map.id, accountId, "viewer");
    await zhou.hears("viewer");
    await zhou.hears("catalog");
    expect(await zhou.edit("开发", "前端开发")).toBe(false);

    // The edit waits until the channel has noticed the lost sign-in. Before that it could still be
    // queued on the open socket.
    map.expireSignIn(map.lin.account.accountId);
    await eventually(() => expect(lin.channel.isCatalogWatchLive()).toBe(false));
    expect(await lin.edit("设计", "产品设计")).toBe(false);
  });
});
