/*
 * Drives MobileLiveSyncChannel through a scripted socket and checks the frames it sends, the
 * handler events it raises and whether it accepts pushes. The `server` object plays the service's
 * frames, `connect` opens a channel whose handlers log into one array, and `inStep` goes on to a
 * SYNC_STATE at version 5, where many tests begin. Frame helpers address the latest socket, so
 * after a reconnect they speak to the new connection and see only its frames. Time is faked, so
 * timeouts and backoff happen when a test advances the clock.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { ScriptedSocket } from "@/tests/support/scriptedSocket";
import { MobileLiveSyncChannel } from "./MobileLiveSyncChannel";
import type { LiveSyncHandlers, LiveSyncTarget } from "./types";

/**
 * The token is not ASCII, and its eight UTF-8 bytes leave one "=" of base64 padding. The handshake
 * test therefore covers both the byte encoding and the removal of padding.
 */
const account = { token: "令牌>?", email: "a@b.cn", accountId: "a", apiBase: "https://a.test/api" };
const lineage = { documentId: "d", bootstrapId: "b" };
/**
 * Version "5" with vector "v5" is exactly what server.state(5) reports, so joining with this
 * target needs no catch-up.
 */
const target: LiveSyncTarget = {
  documentId: "d",
  knownVersion: "5",
  versionVectorBase64: "v5",
  lineage,
};
const encoding = "loro-v1";

// The fake clock also drives Date.now, which the backoff test uses to measure its delays.
beforeEach(() => {
  vi.useFakeTimers();
  ScriptedSocket.install();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const sent = (kind: string) => ScriptedSocket.latest.sent.filter((frame) => frame.kind === kind);
/**
 * The default session "other" matters: the channel ignores an UPDATE that bears its own session
 * id. Fields in `frame` are spread last, so a test can readdress a frame, for example to
 * "#catalog".
 */
const receive = (kind: string, payload: object, frame?: object) =>
  ScriptedSocket.latest.receive({ kind, documentId: "d", sessionId: "other", payload, ...frame });

/** The server's side. At version n its vector is "vn", and the update that made it "un". */
const server = {
  accept: () => ScriptedSocket.latest.onopen?.(),
  // `changes` override payload fields, which lets one call spoil a single field of an otherwise
  // valid state.
  state: (version: number, changes?: object) =>
    receive("SYNC_STATE", {
      role: "editor",
      knownVersion: String(version),
      versionVectorBase64: `v${version}`,
      encoding,
      lineage,
      ...changes,
    }),
  catchUp: (version: number, ...updates: string[]) =>
    server.state(version, {
      missingUpdates: updates.map((updateBase64) => ({ encoding, updateBase64 })),
    }),
  update: (version: number, changes?: object) =>
    receive("UPDATE", {
      recipientRole: "editor",
      durableVersion: String(version),
      versionVectorBase64: `v${version}`,
      updateBase64: `u${version}`,
      encoding,
      lineage,
      ...changes,
    }),
  // Echoes the ids of the last UPDATE on this socket, because an acknowledgement with other ids is
  // ignored. Here `changes` alter the frame's ids and not the payload.
  acknowledge(version: number, changes?: object) {
    const { sessionId, requestId } = sent("UPDATE").at(-1) ?? {};
    const payload = { durableVersion: String(version), versionVectorBase64: `v${version}` };
    return receive("DURABLE_ACK", payload, { sessionId, requestId, ...changes });
  },
};

/**
 * The document is chosen before the socket opens, yet the tests expect a single HELLO, sent once
 * accept() runs. Passing null leaves the channel watching the catalogue.
 */
function connect(following: LiveSyncTarget | null = target) {
  const events: string[] = [];
  // All handlers write to the same array, so a test also checks the order between merges,
  // acknowledgements and fallbacks.
  const handlers: LiveSyncHandlers = {
    // Resolves at once. Tests that need a failing or slow merge replace this method on the
    // returned object, which is the one the channel holds.
    async onRemoteDelta({ updatesBase64, durableVersion }) {
      events.push(`merge ${updatesBase64} → ${durableVersion}`);
    },
    onDurableAck: (ack) => events.push(`ack ${ack.durableVersion} ${ack.versionVectorBase64}`),
    onCatalogChanged: () => events.push("catalog"),
    onFallbackSyncNeeded: () => events.push("fallback"),
    onRoleChanged: (_, role) => events.push(role),
  };
  const channel = new MobileLiveSyncChannel(account, handlers);
  channel.joinDocument(following);
  channel.connect();
  server.accept();
  // Returns what queueUpdate returns, so a test can see that an edit was refused.
  const edit = (updateBase64: string) =>
    channel.queueUpdate({
      documentId: "d",
      updateBase64,
      assetIds: [],
      exportedUpdatedAt: 1,
      localVersionVectorBase64: "local",
      lineage,
    });
  return { channel, handlers, events, edit };
}

async function inStep() {
  const connected = connect();
  await server.state(5);
  return connected;
}

describe("joining", () => {
  test("the handshake and the HELLO say who we are and what we hold", () => {
    connect();
    expect(ScriptedSocket.latest).toMatchObject({
      url: "wss://a.test/api/v0/sync",
      protocols: [
        "tessun.sync.v1",
        `tessun.token-b64.${Buffer.from(account.token).toString("base64url")}`,
      ],
    });
    // The comparison is exact. The version is held as the text "5" but goes out as the number 5,
    // unlike the decimal text in the other frames.
    expect(sent("HELLO")).toEqual([
      {
        protocolVersion: 2,
        kind: "HELLO",
        documentId: "d",
        sessionId: expect.stringMatching(/^mobile-live-a-[a-z0-9]{6}$/),
        requestId: "hello-d-1",
        payload: {
          clientVersion: "0.1.0",
          supportedFormatVersions: ["0.1.0"],
          capabilities: ["loro-v1", "loro-live-v1", "catalog-watch-v1", "presence"],
          knownVersion: 5,
          lineage,
          versionVectorBase64: "v5",
        },
      },
    ]);
  });

  // Same document id but another bootstrapId, which is enough to make it a different history.
  const foreign = { lineage: { ...lineage, bootstrapId: "x" } };
  // Holding nothing is fine against a server at 0, but against version 5 there is no vector to ask
  // from, so the table expects a fallback.
  const bare = { ...target, knownVersion: "0", versionVectorBase64: undefined };

  // biome-ignore format: a table
  test.each<[string, LiveSyncTarget, number, object, writable: boolean, catchUps: number, string[]]>([
    ["the same state", target, 5, {}, true, 0, []],
    ["an empty server", bare, 0, {}, true, 0, []],
    ["a server that is ahead", target, 7, {}, false, 1, []],
    ["another history", target, 5, foreign, false, 0, ["fallback"]],
    ["no vector of our own", bare, 5, {}, false, 0, ["fallback"]],
    ["a version that is a number", target, 5, { knownVersion: 5 }, false, 0, []],
    ["the role of a viewer", target, 5, { role: "viewer" }, false, 0, ["viewer"]],
  ])("with %s", async (_, held, version, changes, writable, catchUps, expected) => {
    // Being behind is the mismatch that is repaired in place: held 5 against 7 sends one
    // SYNC_STATE and raises no event. A version of the wrong type leaves the document unwritable
    // without any event, and a viewer only gets the role change.
    const { channel, events } = connect(held);
    await server.state(version, changes);
    expect(channel.canPushDocument("d")).toBe(writable);
    expect(sent("SYNC_STATE")).toHaveLength(catchUps);
    expect(events).toEqual(expected);
  });

  test("the document is joined again only when out of step and the mark has moved on", async () => {
    const { channel } = await inStep();
    // In step, even a forced rejoin with a newer mark sends no HELLO. The update in an unknown
    // encoding then breaks step, but the mark is still 5, so joining again would only repeat the
    // same state.
    channel.joinDocument({ ...target, knownVersion: "6" }, { forceRejoin: true });
    await server.update(6, { encoding: "other" });
    channel.joinDocument(target);
    expect(sent("HELLO")).toHaveLength(1);

    // Now both conditions hold: out of step, and the mark has moved from 5 to 8. This sends the
    // second HELLO.
    channel.joinDocument({ ...target, knownVersion: "8", versionVectorBase64: "v8" });
    await server.state(8);
    expect([sent("HELLO").length, channel.canPushDocument("d")]).toEqual([2, true]);
  });
});

describe("the others' updates", () => {
  test("are merged once and in order, and a gap is fetched before going on", async () => {
    const { channel, events } = await inStep();
    await ScriptedSocket.latest.receive("not json");
    // From 5, version 6 merges and its repeat is dropped. Version 8 leaves 7 missing, so a
    // catch-up is requested from 6, and 10 arrives while that answer is outstanding.
    for (const version of [6, 6, 8, 10]) await server.update(version);
    await server.catchUp(8, "u7", "u8");
    // Reaching 8 still leaves 9 missing before 10, which is why a second request starts from 8.
    // After this answer 11 follows directly and merges without a request.
    await server.catchUp(10, "u9", "u10");
    await server.update(11);

    expect(sent("SYNC_STATE")).toMatchObject([
      { payload: { knownVersion: "6", versionVectorBase64: "v6" } },
      { payload: { knownVersion: "8", versionVectorBase64: "v8" } },
    ]);
    expect(events).toEqual([
      "merge u6 → 6",
      "merge u7,u8 → 8",
      "merge u9,u10 → 10",
      "merge u11 → 11",
    ]);
    expect(channel.getServerVersionVectorBase64("d")).toBe("v11");
  });

  // Each row spoils one field of update 6. The text "06" fails because durable versions may not
  // have a leading zero.
  test.each([
    { lineage: { ...lineage, bootstrapId: "x" } },
    { lineage: { ...lineage, documentId: "e" } },
    { recipientRole: "owner" },
    { durableVersion: "06" },
    { updateBase64: null },
  ])("one with %j ends live editing", async (changes) => {
    const { events, edit } = await inStep();
    await server.update(6, changes);
    // A valid update 6 follows to show that the stop lasts: it is not merged, no second fallback
    // is raised, and the edit is refused.
    await server.update(6);
    expect([events, edit("mine")]).toEqual([["fallback"], false]);
  });

  test("a failed merge does not count as merged", async () => {
    const { channel, handlers, events } = await inStep();
    handlers.onRemoteDelta = () => Promise.reject(new Error("busy"));
    await server.update(6);
    // The vector must stay at "v5", since moving to "v6" would claim content that was never
    // merged.
    expect([events, channel.getServerVersionVectorBase64("d")]).toEqual([["fallback"], "v5"]);
  });

  test("a slow merge holds later frames back, and cannot touch a newer join", async () => {
    const { channel, handlers } = await inStep();
    // Keeps the merge of 6 open, so that 7 has to wait behind it while the document is changed.
    const merging = Promise.withResolvers<void>();
    const merge = vi.spyOn(handlers, "onRemoteDelta").mockReturnValue(merging.promise);
    await server.update(6);
    await server.update(7);
    // Leaving first is essential. Joining the same id directly would keep the followed object,
    // whereas null and then the target creates a new one, and work for the old one no longer
    // counts as current.
    channel.joinDocument(null);
    channel.joinDocument(target);
    merging.resolve();
    // Advancing by zero lets the pending promise callbacks run before the assertions.
    await vi.advanceTimersByTimeAsync(0);
    expect(merge).toHaveBeenCalledOnce();
    expect(channel.getServerVersionVectorBase64("d")).toBe("v5");
  });
});

describe("our updates", () => {
  test("go one at a time, the newest replacing those that wait", async () => {
    const { events, edit } = await inStep();
    // "first" goes out at once, "second" waits, and "third" takes its place, so "second" is never
    // sent.
    for (const update of ["first", "second", "third"]) edit(update);
    // Either a foreign request id or a foreign session id is enough for the acknowledgement to be
    // ignored.
    await server.acknowledge(6, { requestId: "another batch" });
    await server.acknowledge(6, { sessionId: "another session" });
    expect(events).toEqual([]);

    // Version 6 is exactly one above the base 5, so nothing lies between and "third" can go out
    // with base 6.
    await server.acknowledge(6);
    await server.acknowledge(7);
    expect(events).toEqual(["ack 6 v6", "ack 7 v7"]);
    expect(sent("UPDATE")).toMatchObject([
      { payload: { updateBase64: "first", baseVersion: "5" } },
      { payload: { updateBase64: "third", baseVersion: "6" } },
    ]);
  });

  test("an acknowledgement that jumps versions does not count those between as merged", async () => {
    const { events, edit } = await inStep();
    edit("first");
    edit("second");
    // From base 5 our update alone would have become 6. Version 8 means that two updates by others
    // came before it, so "second" is held back and a catch-up starts from 5.
    await server.acknowledge(8);
    expect(sent("UPDATE")).toHaveLength(1);
    expect(sent("SYNC_STATE")).toMatchObject([
      { payload: { knownVersion: "5", versionVectorBase64: "v5" } },
    ]);

    await server.catchUp(8, "u6", "u7");
    // The acknowledgement is reported at 5, the version really merged so far. Only after u6 and u7
    // arrive does the position move to 8, which then serves as the base of "second".
    expect(events).toEqual(["ack 5 v5", "merge u6,u7 → 8"]);
    expect(sent("UPDATE")[1]).toMatchObject({ payload: { baseVersion: "8" } });
  });

  test("one that waits survives the background", async () => {
    const { channel, edit } = await inStep();
    edit("first");
    edit("second");
    // Going inactive closes the socket and leaves no timer running. The update in flight is not
    // sent again by the channel, but the waiting one is, once the new socket has its SYNC_STATE.
    channel.setActive(false);
    expect([ScriptedSocket.latest.closed, vi.getTimerCount()]).toEqual([true, 0]);

    channel.setActive(true);
    server.accept();
    await server.state(5);
    expect(sent("UPDATE")).toMatchObject([{ payload: { updateBase64: "second" } }]);
  });

  test("one that is never acknowledged falls back, whatever notices arrive", async () => {
    const { events, edit } = await inStep();
    edit("first");
    // A catalogue notice must not count as the answer to the pending update, or the 15-second
    // timeout would never report it.
    await receive("SYNC_STATE", { catalogChanged: true }, { documentId: "#catalog" });
    await vi.advanceTimersByTimeAsync(15_000);
    expect([events, ScriptedSocket.latest.closed]).toEqual([["catalog", "fallback"], true]);
  });

  // biome-ignore format: a table
  test.each([
    ["REJECT", "VERSION_CONFLICT", [], { kind: "SYNC_STATE" }, false],
    ["NEED_DEPENDENCIES", undefined, [], { kind: "SYNC_STATE" }, false],
    ["REJECT", "READ_ONLY", ["fallback"], { kind: "UPDATE" }, false],
    ["REJECT", "FORBIDDEN", ["fallback"], { kind: "HELLO", documentId: "#catalog" }, false],
    ["REJECT", "UNAUTHORIZED", ["fallback"], { kind: "UPDATE" }, true],
  ])("%s %s", async (kind, code, expected, lastSent, closed) => {
    const { channel, events, edit } = await inStep();
    // An update has to be outstanding here, because a refusal leads to a fallback only if
    // something was waiting for an answer.
    edit("first");
    await receive(kind, { code });
    expect([events, channel.canPushDocument("d")]).toEqual([expected, false]);
    // The last frame shows the way out: a catch-up request after a conflict, a HELLO to the
    // catalogue after FORBIDDEN, and nothing new after READ_ONLY or UNAUTHORIZED.
    expect(ScriptedSocket.latest.sent.at(-1)).toMatchObject(lastSent);
    expect(ScriptedSocket.latest.closed).toBe(closed);
    if (closed) expect(vi.getTimerCount()).toBe(0);
  });
});

test("reconnecting backs off up to 15 s, and starts over once a socket opens", async () => {
  // Fixes the random part of the delay, so exact numbers can be compared.
  vi.spyOn(Math, "random").mockReturnValue(0.5);
  const { channel } = connect(null);
  const delays: number[] = [];
  for (let attempt = 0; attempt < 9; attempt++) {
    // Sockets for attempts 1 to 7 are lost without opening, so the delay keeps growing. This one
    // opens first, which brings the delay back to 300.
    if (attempt === 8) server.accept();
    const lostAt = Date.now();
    ScriptedSocket.latest.onclose?.({ code: 1006 });
    await vi.advanceTimersToNextTimerAsync();
    delays.push(Date.now() - lostAt);
  }
  // Doubling from 300 gives 9600 at the sixth loss. The next step would be 19,200 and is cut to
  // 15,000.
  expect(delays).toEqual([300, 600, 1200, 2400, 4800, 9600, 15_000, 15_000, 300]);
  channel.dispose();
  expect(vi.getTimerCount()).toBe(0);
});
