import { expect, test } from "vitest";
import {
  addTopic,
  entryOf,
  eventually,
  isSynced,
  runPass,
  sharedMap,
  topicsOn,
} from "@/tests/support/cloudDevices";
import type { Device } from "@/tests/support/device";

const REASON = "内容超出了本机一次能处理的上限";

function expectFailed(device: Device, id: string): void {
  expect(entryOf(device, id)?.syncStatus).toBe("error");
  expect(device.model.cloudSyncState).toBe("error");
  expect(device.model.cloudSyncMessage).toContain(REASON);
}

test.for([
  ["a pass", false, false],
  ["a pass with edits to send", false, true],
  ["the live channel", true, false],
] as const)(
  "a map shows as failed until the merge refused in %s succeeds",
  async ([, live, edited]) => {
    const { phone, tablet, id } = await sharedMap();
    if (edited) await addTopic(phone, "开发");
    await addTopic(tablet, "测试");
    await tablet.createMap("别的");
    await runPass(tablet);
    phone.page.intercept = ({ action, payload }) =>
      action === "importCloudDocument" && JSON.stringify(payload).includes(id)
        ? { ok: false, message: REASON }
        : undefined;

    const { foreground } = phone.modules;
    if (live) {
      phone.core.sync.syncController?.pauseForAuth();
      foreground.setForeground(true);
    } else await runPass(phone);
    await eventually(() => expectFailed(phone, id));
    expect(phone.model.cloudSyncMessage).toContain("「计划」");
    foreground.setForeground(false);
    expect((await phone.actions.syncDocumentToCloud(id)).ok).toBe(false);
    expectFailed(phone, id);

    phone.page.intercept = undefined;
    if (live) foreground.setForeground(true);
    else await runPass(phone);
    await isSynced(phone, id);
    expect(await topicsOn(phone, id)).toContain("测试");
    expect(phone.model.cloudSyncState).toBe("synced");
  },
);
