import { base64ToBytes, EXPORT_FORMATS, type ExportPayload } from "@velmora/format";
import { strFromU8, unzipSync } from "fflate";
import { expect, test } from "vitest";
import { TEST_PASSWORD } from "@/tests/service/service";
import { ANNA, BEN, liveDevice } from "@/tests/support/cloudDevices";
import { serviceForTest } from "@/tests/support/cloudService";
import { succeeds } from "@/tests/support/device";

/** A package is an archive, in whose compressed bytes no search would find anything. */
function textsIn({ text, bytesBase64 = "" }: ExportPayload): string[] {
  if (text !== undefined) return [text];
  return Object.values(unzipSync(base64ToBytes(bytesBase64))).map((file) => strFromU8(file));
}

test("tokens stay in the credential store, and go to their own service only", async () => {
  const [home, other] = [await serviceForTest(), await serviceForTest()];
  const stranger = await liveDevice(other, BEN);
  await stranger.createMap("别处的脑图");
  const { url } = await succeeds(stranger.actions.createShareLink());

  const phone = await liveDevice(home, ANNA);
  const { actions, core, modules } = phone;
  const secrets = [TEST_PASSWORD, core.sync.accountSession?.token ?? ""];
  const id = await phone.createMap("计划", ["设计"]);
  modules.files.deviceFiles.willPick("草图.png", "sketch");
  await succeeds(actions.attachNodeImage(phone.document.rootId));
  await modules.storage.saveStageAsync(id, JSON.stringify({ updatedAt: "2026-01-01T00:00:00Z" }));
  expect(await actions.syncDocumentToCloud()).toEqual({ ok: true, message: "云端已同步" });
  await succeeds(actions.createShareLink());
  await succeeds(actions.changeCloudPassword(TEST_PASSWORD, "another horse"));
  secrets.push(
    core.sync.accountSession?.token ?? "",
    ...(await modules.storage.listStoredStageAuthorTokensAsync()),
  );
  expect(new Set(secrets).size).toBe(4);

  // Neither a link to another service nor choosing that one for the next sign-in sends it anything.
  stranger.stop();
  other.traffic.reset();
  await succeeds(actions.setCloudApiBase(other.base));
  await succeeds(actions.openSharedLink(url));
  await succeeds(actions.syncDocumentToCloud());

  const storageUploads = home.traffic.sent(/^PUT \/storage\//);
  expect(storageUploads).not.toEqual([]);
  await succeeds(actions.exportDeviceBackup());
  const backups = modules.files.deviceFiles.shared.map(
    ({ text, bytesBase64 = "" }) => text ?? atob(bytesBase64),
  );
  expect(backups).toEqual([expect.stringContaining(id)]);
  const exported: string[] = [];
  // A picture and a PDF are painted from the SVG, on a canvas that only a browser has.
  for (const format of EXPORT_FORMATS.filter((format) => format !== "png" && format !== "pdf")) {
    const { payload } = await succeeds(actions.exportDocument({ id, format, scope: "document" }));
    exported.push(textsIn(payload).join());
    expect(exported.at(-1)).toContain("设计");
  }
  const exposed = JSON.stringify([
    [...phone.store.entries],
    phone.model,
    backups,
    exported,
    // The engine makes every export, and knows nothing but what it was sent.
    phone.page.requests,
    storageUploads,
    other.traffic.log,
  ]);
  for (const secret of secrets) expect(exposed).not.toContain(secret);

  await succeeds(actions.logoutCloud());
  expect(JSON.stringify([...phone.credentials.entries])).not.toContain(secrets[2]);
});
