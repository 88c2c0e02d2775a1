/*
 * Pins down, field by field, what a device sends over HTTP and over the socket. The first half
 * runs one sync pass, which creates the map, uploads its picture and sends the content in a
 * one-off session. The second half clears the traffic log, brings the app to the foreground and
 * checks the frames of a live session. Ids made at run time are read from the traffic and then
 * expected wherever they recur.
 */
import { expect, test } from "vitest";
import { addTopic, eventually, runPass, steppedDevice } from "@/tests/support/cloudDevices";
import { serviceForTest } from "@/tests/support/cloudService";
import { succeeds } from "@/tests/support/device";

// The stand-in takes more than a real service may, so what a device sends is spelt out in full.

const BASE64 = expect.stringMatching(/^[A-Za-z0-9+/]+=*$/);
const CLIENT = { clientVersion: "0.1.0", supportedFormatVersions: ["0.1.0"] };

test("what a device sends to create a map, fill it and edit it live", async () => {
  const service = await serviceForTest();
  const { traffic } = service;
  const phone = await steppedDevice(service);
  const { accountId, token = "" } = phone.core.sync.accountSession ?? {};
  const documentId = await phone.createMap("计划");
  phone.modules.files.deviceFiles.willPick("草图.png", "sketch");
  await succeeds(phone.actions.attachNodeImage(phone.document.rootId));
  const assetIds = phone.document.assets.map(({ id }) => id);
  // `Object(undefined)` is an empty object, so if no such line was sent, a field read from the
  // result is undefined and does not throw at once.
  const first = (line: string | RegExp) => Object(traffic.sent(line)[0]?.body);
  const frame = (kind: string, sessionId: string, requestId: unknown, payload: object) => ({
    protocolVersion: 2,
    kind,
    documentId,
    sessionId,
    requestId,
    payload,
  });
  const lineage = { documentId, bootstrapId: expect.stringMatching(/./) };
  // The batch id serves as the request id too, so both places in the frame must carry the same
  // text.
  const update = (sessionId: string, batchId: string, baseVersion: string) =>
    frame("UPDATE", sessionId, batchId, {
      encoding: "loro-v1",
      lineage,
      batchId,
      updateBase64: BASE64,
      assetIds,
      baseVersion,
    });

  await runPass(phone);
  const asset = `/v0/documents/${documentId}/assets/${encodeURIComponent(assetIds.join())}`;
  // The order matters: the map is created before its picture is announced, and the upload is
  // completed last. The size is 6 because the picked file holds the six letters of "sketch".
  expect(traffic.sent(/^POST \/v0\/documents/).map(({ line, body }) => [line, body])).toEqual([
    ["POST /v0/documents", { documentId, title: "计划" }],
    [`POST ${asset}/upload-url`, { mimeType: "image/png", sizeBytes: 6 }],
    [`POST ${asset}/complete`, { uploadToken: expect.any(String) }],
  ]);
  // The token travels as a second subprotocol name. It is expected as base64url, whose characters
  // are all allowed in such a name, while plain base64 may contain a slash.
  expect(traffic.sent("OPEN /v0/sync")[0]?.headers["sec-websocket-protocol"]?.split(/, ?/)).toEqual(
    ["tessun.sync.v1", `tessun.token-b64.${Buffer.from(token).toString("base64url")}`],
  );
  // The tail of the session id is cut out here, because the batch id of the same session has to
  // end in the same tail.
  const stamp = /[0-9a-z]+-[0-9a-z]{5}$/.exec(first("IN HELLO").sessionId)?.[0];
  const oneShot = `mobile-loro-${accountId}-${stamp}`;
  expect(traffic.sent(/^IN /).map(({ body }) => body)).toEqual([
    frame("HELLO", oneShot, `hello-${documentId}`, { ...CLIENT, capabilities: ["loro-v1"] }),
    update(oneShot, `mobile-${stamp}`, "0"),
  ]);

  // From here on `first` must find the frames of the live session, not those of the pass above.
  traffic.reset();
  phone.core.sync.syncController?.pauseForAuth();
  phone.modules.foreground.setForeground(true);
  await eventually(() => expect(traffic.sent("IN PRESENCE")).not.toEqual([]));
  await addTopic(phone, "设计");
  await eventually(() => expect(traffic.sent("IN UPDATE")).not.toEqual([]));
  const live = `mobile-live-${accountId}-${first("IN HELLO").sessionId.slice(-6)}`;
  // Presence heartbeats take numbers from the same counter.
  const batchNumber = /\d+$/.exec(first("IN UPDATE").requestId)?.[0];
  // The pass has left the map at version 1, so the live session greets with that version and its
  // update builds on "1", where the first upload built on "0".
  expect(["IN HELLO", "IN PRESENCE", "IN UPDATE"].map(first)).toEqual([
    frame("HELLO", live, `hello-${documentId}-1`, {
      ...CLIENT,
      capabilities: ["loro-v1", "loro-live-v1", "catalog-watch-v1", "presence"],
      knownVersion: 1,
      lineage,
      versionVectorBase64: BASE64,
    }),
    frame("PRESENCE", live, `presence-${documentId}-2`, { displayName: "anna" }),
    update(live, `mobile-live-${live}-${batchNumber}`, "1"),
  ]);
});
