/*
 * Takes cloud accounts and shared maps through the interface, with one or two pages and a service
 * whose state the tests can read and change. The long first test is one story: two users register,
 * share and edit a map, and its owner finally closes the account, so its steps depend on their
 * order and on sheets left open. The shorter tests cause trouble on purpose, by expiring a
 * sign-in, holding or dropping traffic or going offline, and check that edits, links and files are
 * shown for what they are. Helpers that open or close a sheet wait for a visible result, which
 * keeps the next press from hitting the wrong layer.
 */
import { readFile } from "node:fs/promises";
import { expect, type Page } from "@playwright/test";
import { setMember } from "../service/routes/members";
import { type CloudService, TEST_PASSWORD } from "../service/service";
import {
  chooseForMap,
  chooseFromDocumentMenu,
  chooseFromTopicMenu,
  createTitledMap,
  leaveMap,
  libraryEntry,
  openApp,
  openMap,
  press,
  pressTopic,
  SEED_TITLE,
  TABLET,
  topic,
  typeTitle,
} from "../support/app";
import { fill, openAppAt, openAppSignedIn, submitSignIn, test } from "../support/cloudApp";

const [LIN, MEI] = ["lin@example.com", "mei@example.com"];
const TRIP = "秋游计划";
const NEW_PASSWORD = "battery staple";

/**
 * The same text may also sit in hidden elements or appear several times. Filtering and taking the
 * first avoids Playwright's error for ambiguous matches.
 */
const sees = (page: Page, text: string) =>
  expect(page.getByText(text).filter({ visible: true }).first()).toBeVisible();

async function closeSheet(page: Page, testId: string) {
  await press(page, `${testId}-close`);
  // Waits until the sheet is gone, so that it cannot catch the next press.
  await expect(page.getByTestId(testId)).toHaveCount(0);
}

/**
 * Serves registration and password reset, which differ in the tab. The account sheet must be open
 * and signed out.
 */
async function requestCode(page: Page, service: CloudService, tab: string, email: string) {
  await press(page, `jor-cloud-tab-${tab}`);
  await fill(page, { "jor-cloud-email-input": email });
  await press(page, "jor-cloud-send-code");
  await sees(page, "验证码已发送至邮箱。");
  await expect(page.getByTestId("jor-cloud-send-code")).toBeDisabled();
  // The code is taken straight from the service, after the page has confirmed that it was sent.
  await fill(page, { "jor-cloud-code-input": service.codeSentTo(email) });
}

async function register(page: Page, service: CloudService, email: string) {
  await openAppAt(page, service);
  await requestCode(page, service, "register", email);
  await fill(page, { "jor-cloud-password-input": TEST_PASSWORD });
  // Submitted first without the repeated password, which must count as a mismatch and keep the
  // sheet open.
  await press(page, "jor-cloud-submit");
  await sees(page, "两次输入的密码不一致。");
  await fill(page, { "jor-cloud-confirm-password-input": TEST_PASSWORD });
  await press(page, "jor-cloud-submit");
  await expect(page.getByTestId("jor-cloud-account-modal")).toHaveCount(0);
}

async function checkWithCloud(page: Page) {
  await press(page, "jor-library-account-btn", "jor-cloud-refresh");
  await sees(page, "已与云端核对最新状态。");
  await closeSheet(page, "jor-cloud-account-modal");
}

/**
 * The new topic goes under the root, so this works only in a map titled TRIP.
 */
async function addTopic(page: Page, title: string) {
  await pressTopic(page, TRIP);
  await press(page, "jor-add-child");
  await typeTitle(page, title);
}

async function openSharing(page: Page) {
  await chooseFromDocumentMenu(page, "jor-doc-export");
  await press(page, "jor-export-mode-share");
}

async function openSharedLink(page: Page, url: string) {
  // Going from one address to another that differs only in its hash would not load the page again.
  // The blank page in between forces a fresh start.
  await page.goto("about:blank");
  // Only the link's hash is used, and openApp supplies the rest of the address.
  await openApp(page, new URL(url).hash);
}

test("two new users share a map, from registering to closing the account", async ({
  page: lin,
  otherPage: mei,
  service,
}) => {
  test.slow();
  await mei.setViewportSize(TABLET);
  // The two registrations can run side by side because codes are looked up by email.
  await Promise.all([register(lin, service, LIN), register(mei, service, MEI)]);

  await test.step("Lin's map goes up with its image", async () => {
    await createTitledMap(lin, TRIP);
    await addTopic(lin, "路线");
    await chooseFromTopicMenu(lin, "jor-properties");
    await press(lin, "jor-inspector-tab-content");
    lin.once("filechooser", (chooser) => chooser.setFiles("assets/icon.png"));
    await press(lin, "jor-node-image-attach");
    await expect(lin.getByTestId("jor-image-preview-open")).toBeVisible();
    await press(lin, "jor-sheet-done");
    // The map has to be synced before it is left, as the next check and the invitation rely on the
    // cloud having it.
    await expect(lin.getByTestId("jor-save-status")).toHaveAccessibleName(/已同步/);
    // The library, which shows as soon as the map is left, has not heard of it yet.
    await expect(lin.getByTestId("jor-library")).not.toContainText("仅在云端");
  });

  await test.step("Lin invites Mei by her card", async () => {
    await press(mei, "jor-library-account-btn");
    // The card is passed on as plain text, the way a person would copy it from one account to
    // another.
    const card = await mei.getByTestId("jor-account-invite-card").innerText();
    await closeSheet(mei, "jor-cloud-account-modal");
    await chooseFromDocumentMenu(lin, "jor-doc-export");
    await expect(lin.getByTestId("jor-export-omissions-card")).toContainText("图片");
    await press(lin, "jor-export-mode-share");
    await fill(lin, { "jor-member-invite-card-input": card });
    await press(lin, "jor-member-invite-card-apply", "jor-member-invite-submit");
    await sees(lin, "设为只读");
    await closeSheet(lin, "jor-export-share-modal");
    // Mei's library is made to check with the cloud before the shared map is looked for.
    await checkWithCloud(mei);
    await press(mei, "jor-filter-shared");
    await expect(libraryEntry(mei, TRIP)).toContainText("与我共享");
  });

  await test.step("they edit together and see each other", async () => {
    await openMap(mei, TRIP);
    // The picture was attached on Lin's device, so seeing it here shows that it came through the
    // cloud.
    await expect(topic(mei, "路线").locator("img")).toBeVisible();
    // Both add a topic at the same time, and each must then receive the other's.
    await Promise.all([addTopic(lin, "午餐"), addTopic(mei, "门票")]);
    await expect(topic(mei, "午餐")).toBeAttached();
    await expect(topic(lin, "门票")).toBeAttached();
    // Two people have the map open and Mei reads 1, so the bar leaves out the reader.
    await expect(mei.getByTestId("jor-collab-presence-bar")).toContainText("1 人在线");
    await press(lin, "jor-collab-presence-bar");
    await expect(lin.getByTestId("jor-collab-presence-sheet")).toContainText("门票");
    await press(lin, "jor-collab-sheet-close");
  });

  await test.step("Mei loses the right to edit, and still follows", async () => {
    await openSharing(lin);
    // Mei still has the map open, so the new role has to reach her without a reload.
    await lin.getByTestId(/^jor-member-toggle-role-/).click();
    await sees(lin, "仅查看");
    await closeSheet(lin, "jor-export-share-modal");
    await expect(mei.getByTestId("jor-save-status")).toHaveAccessibleName(/只读/);
    await expect(mei.getByTestId("jor-add-child")).toBeDisabled();
    await addTopic(lin, "返程");
    // Losing the right to edit must not cut off incoming changes.
    await expect(topic(mei, "返程")).toBeAttached();
    await openSharing(mei);
    await sees(mei, "（我）");
    await expect(mei.getByTestId("jor-members-readonly-hint")).toBeVisible();
    await expect(mei.getByRole("alert")).toHaveCount(0);
    await closeSheet(mei, "jor-export-share-modal");
    await leaveMap(mei);
  });

  await test.step("a link opens the map until it is revoked", async () => {
    await openSharing(lin);
    await press(lin, "jor-create-share-link");
    const url = await lin.getByText(/#share=/).innerText();
    await openSharedLink(mei, url);
    await expect(topic(mei, "返程")).toBeAttached();
    // Names match by substring unless exact is set, and "撤销" is also part of "确认撤销".
    await lin.getByRole("button", { name: "撤销", exact: true }).click();
    await lin.getByRole("button", { name: "确认撤销" }).click();
    // The link must have left Lin's list before Mei tries it again, or she might still get in.
    await expect(lin.getByText(/有效期至/)).toHaveCount(0);
    await openSharedLink(mei, url);
    await expect(mei.getByTestId("jor-library-notice")).toBeVisible();
  });

  await test.step("Lin removes Mei", async () => {
    // The sharing sheet is still open from the step before, and is closed at the end of this one.
    await lin.getByTestId(/^jor-member-remove-/).click();
    await lin.getByRole("button", { name: "确认移除" }).click();
    await expect(lin.getByText("仅查看")).toHaveCount(0);
    await closeSheet(lin, "jor-export-share-modal");
    await leaveMap(lin);
  });

  await test.step("the trash is the cloud's too", async () => {
    // Deleting sets a mark and keeps the document in the service's state, so the trash is counted
    // by that mark. As a function it reads the state afresh at every poll.
    const trashed = () => [...service.state.documents.values()].filter((map) => map.deletedAt);
    await chooseForMap(lin, TRIP, "delete");
    await expect.poll(trashed).toHaveLength(1);
    await press(lin, "jor-filter-trash");
    await lin.getByTestId(/^jor-trash-restore-/).click();
    await expect.poll(trashed).toHaveLength(0);
    await press(lin, "jor-filter-mine");
    await expect(libraryEntry(lin, TRIP)).toHaveAccessibleName(/已同步/);
  });

  await test.step("Lin changes the password and signs out, leaving no copy", async () => {
    await press(lin, "jor-library-account-btn");
    await press(lin, "jor-cloud-toggle-pwd");
    await lin.getByPlaceholder("当前密码").fill(TEST_PASSWORD);
    await lin.getByPlaceholder("新密码").fill(NEW_PASSWORD);
    await lin.getByRole("button", { name: "确认更新密码" }).click();
    await sees(lin, "密码已更新。");
    await press(lin, "jor-cloud-logout");
    // The "clear" choice also removes the local copies, hence the missing entry below. Its "keep"
    // counterpart is used in a later test.
    await press(lin, "jor-cloud-logout-clear");
    await sees(lin, "登录云端工作台");
    await expect(libraryEntry(lin, TRIP)).toHaveCount(0);
  });

  await test.step("the map comes back with the sign-in, and outlives the account", async () => {
    // Signing out left the account sheet open on its sign-in form, which is filled in here.
    await submitSignIn(lin, LIN, NEW_PASSWORD);
    await expect(libraryEntry(lin, TRIP)).toBeVisible();
    // Removes the copy on this device alone. The entry stays as a cloud map, and opening it must
    // fetch the content again, picture included.
    await chooseForMap(lin, TRIP, "remove-local");
    await sees(lin, "仅在云端");
    await openMap(lin, TRIP);
    await expect(topic(lin, "路线").locator("img")).toBeAttached();
    await leaveMap(lin);
    await press(lin, "jor-library-account-btn", "jor-cloud-toggle-closure");
    // Mei was removed earlier, so the one cloud map belongs to Lin alone and counts in both
    // numbers.
    await sees(lin, "涉及云端文档：1 份（含 1 份独占文档将被清除）");
    await fill(lin, {
      "jor-cloud-closure-email": ` ${LIN.toUpperCase()}`,
      "jor-cloud-closure-password": NEW_PASSWORD,
    });
    // Correct details are not enough: the button stays disabled until the acknowledgement is
    // ticked.
    await expect(lin.getByTestId("jor-cloud-closure-submit")).toBeDisabled();
    await press(lin, "jor-cloud-closure-ack", "jor-cloud-closure-submit");
    await expect(lin.getByTestId("jor-cloud-account-modal")).toHaveCount(0);
    expect(service.state.accountByEmail(LIN)).toBeUndefined();
    // Opening the map after the sign-in brought a copy back to this device, and that copy remains
    // as a purely local map.
    await expect(libraryEntry(lin, TRIP)).toHaveAccessibleName(/已保存到本机/);
  });
});

test("an edit that its author may no longer send stays through the clean-up", async ({
  page,
  service,
}) => {
  const { accountId } = await openAppSignedIn(page, service);
  await createTitledMap(page, TRIP);
  await expect(page.getByTestId("jor-save-status")).toHaveAccessibleName(/已同步/);
  // Keeps the matching traffic back until release() is called, so the new topic is still under way
  // when the rights change.
  const release = service.traffic.hold("IN UPDATE");
  await addTopic(page, "门票");
  const owner = service.state.createAccount(MEI, TEST_PASSWORD);
  // Mei becomes owner before the author is reduced to viewer, so the document has an owner
  // throughout.
  for (const document of service.state.documents.values()) {
    setMember(service.state, document, owner.id, "owner");
    setMember(service.state, document, accountId, "viewer");
  }
  release();
  await expect(page.getByTestId("jor-save-status")).toHaveAccessibleName(/只读/);
  await leaveMap(page);

  await press(page, "jor-library-account-btn", "jor-cloud-logout");
  // The topic can no longer be uploaded, so cleaning up would destroy its last copy. The map is
  // announced as an exception and must still open after signing out.
  await sees(page, "有 1 份只读脑图含有无法上传的修改，清理时会保留在本机。");
  await press(page, "jor-cloud-logout-clear");
  await sees(page, "登录云端工作台");
  await closeSheet(page, "jor-cloud-account-modal");
  await openMap(page, TRIP);
  await expect(topic(page, "门票")).toBeAttached();
});

test("unsent edits bar the clean-up, and go up once an expired sign-in is renewed", async ({
  page,
  service,
}) => {
  const { accountId } = await openAppSignedIn(page, service);
  await press(page, "jor-library-account-btn");
  await press(page, "jor-cloud-sessions-revoke-others");
  await sees(page, "已退出其他 1 台设备的登录状态。");
  await closeSheet(page, "jor-cloud-account-modal");

  // The sign-in expires before the map is created, which leaves the map without a way up.
  service.expireSignIn(accountId);
  await createTitledMap(page, TRIP);
  await leaveMap(page);
  await press(page, "jor-home-auth-relogin");
  await press(page, "jor-cloud-logout");
  await sees(page, "当前有 1 份脑图含有未上传修改");
  // Clearing is barred while one map is unsent, since the copy on this device is the only one.
  await expect(page.getByTestId("jor-cloud-logout-clear")).toBeDisabled();
  await fill(page, { "jor-cloud-reauth-password": TEST_PASSWORD });
  await press(page, "jor-cloud-reauth-submit");
  // Nothing is pressed after the renewed sign-in, so the waiting map has to go up by itself, and
  // that in turn enables clearing.
  await expect.poll(() => service.state.documents.size).toBe(1);
  await expect(page.getByTestId("jor-cloud-logout-clear")).toBeEnabled();

  await press(page, "jor-cloud-logout-keep");
  // The reset starts from the signed-out sheet that the logout leaves open.
  await requestCode(page, service, "reset", LIN);
  await fill(page, { "jor-cloud-password-input": NEW_PASSWORD });
  await press(page, "jor-cloud-submit");
  await sees(page, "密码已重置");
  await submitSignIn(page, LIN, NEW_PASSWORD);
});

test("one device is signed out, and a map sent up by hand gets a second owner", async ({
  page,
  service,
}) => {
  const mei = service.signIn(MEI);
  // The token returned here belongs to another session than the page's own, which is why it can
  // stand for the other device.
  const otherDevice = await openAppSignedIn(page, service);
  await press(page, "jor-library-account-btn");
  // The click fails if several buttons match, so the current device must not offer to revoke
  // itself.
  await page.getByTestId(/^jor-cloud-session-revoke-/).click();
  // An array with one pattern requires exactly one session in the list, the current one.
  await expect(page.getByTestId(/^jor-cloud-session-item-/)).toHaveText([/当前设备/]);
  expect(service.state.sessions.has(otherDevice.token)).toBe(false);
  await closeSheet(page, "jor-cloud-account-modal");

  await chooseForMap(page, SEED_TITLE, "share");
  // The seeded map is not in the cloud yet and has to be sent up before members can be invited.
  await press(page, "jor-cloud-sync-doc");
  await sees(page, "（我）");
  await fill(page, {
    "jor-member-invite-account-input": mei.accountId,
    "jor-member-invite-email-input": MEI,
  });
  await press(page, "jor-member-invite-submit", `jor-member-promote-owner-${mei.accountId}`);
  await expect(page.getByText("所有者", { exact: true })).toHaveCount(2);
  // With two owners, neither row may offer removal.
  await expect(page.getByTestId(/^jor-member-remove-/)).toHaveCount(0);
});

test("a failed revocation shows, and a map's links stay with that map", async ({
  page,
  service,
}) => {
  await openAppSignedIn(page, service);
  await createTitledMap(page, TRIP);
  await leaveMap(page);
  await chooseForMap(page, TRIP, "share");
  await press(page, "jor-create-share-link");
  await sees(page, "有效期至");

  // Starts after the link has been created, and then drops every matching request until the test
  // ends.
  service.traffic.on(/\/shares/, { drop: "before", times: Infinity });
  await page.getByRole("button", { name: "撤销", exact: true }).click();
  await page.getByRole("button", { name: "确认撤销" }).click();
  await expect(page.getByRole("alert")).toBeVisible();
  // Switching to the other mode and back must not wipe out the error. The link also stays listed,
  // because it was not revoked.
  await press(page, "jor-export-mode-export", "jor-export-mode-share");
  await expect(page.getByRole("alert")).toBeVisible();
  await sees(page, "有效期至");

  await closeSheet(page, "jor-export-share-modal");
  await chooseForMap(page, SEED_TITLE, "share");
  await sees(page, "当前仅本人可访问");
  // The other map must show neither the link nor the member list of the first.
  await expect(page.getByText(/有效期至|（我）/)).toHaveCount(0);
});

test("the dialog exports the chosen branch, and leads on to signing in", async ({ page }) => {
  await openApp(page);
  await openMap(page);
  await pressTopic(page, "目标");
  await chooseFromDocumentMenu(page, "jor-doc-export");
  await press(page, "jor-export-scope-subtree", "jor-export-md-mode-list");
  // Waiting begins before the press and is awaited after it, so a quick download cannot be missed.
  const download = page.waitForEvent("download");
  await press(page, "jor-export-share-system");
  const text = await readFile(await (await download).path(), "utf8");
  expect(text).toContain("目标");
  // The root's title is absent, so the file holds just the chosen branch.
  expect(text).not.toContain(SEED_TITLE);
  await press(page, "jor-export-format-pdf");
  await sees(page, ".pdf");

  await press(page, "jor-export-mode-share", "jor-export-open-account");
  await sees(page, "登录云端工作台");
});

test("a failed export offers no other format's file, and no other map's", async ({
  page,
  context,
}) => {
  await openApp(page);
  // The second map is used at the end, to show what the dialog carries over from one map to the
  // next.
  await createTitledMap(page, TRIP);
  await leaveMap(page);
  await chooseForMap(page, SEED_TITLE, "export");
  await sees(page, `${SEED_TITLE}.md`);
  // A PDF needs the font, which a browser fetches at first use.
  await context.setOffline(true);
  await press(page, "jor-export-format-pdf");
  await expect(page.getByRole("alert")).toContainText("字体未能加载");
  // The Markdown file made earlier is still named, but must not be saved as if it were the PDF.
  await sees(page, `${SEED_TITLE}.md`);
  const save = page.getByTestId("jor-export-share-system");
  await expect(save).toBeDisabled();
  await press(page, "jor-export-format-markdown");
  await expect(save).toBeEnabled();
  await press(page, "jor-export-format-pdf");
  await expect(page.getByRole("alert")).toBeVisible();
  await expect(save).toBeDisabled();

  await closeSheet(page, "jor-export-share-modal");
  await chooseForMap(page, TRIP, "export");
  // No format is pressed for this map, so the alert shows that the PDF choice carried over, and
  // fails again while offline.
  await expect(page.getByRole("alert")).toBeVisible();
  await sees(page, "正在生成导出文件…");
  await expect(save).toBeDisabled();
});
