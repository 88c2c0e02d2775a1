// Two people on one device, and one person on two.
import { expect, type Page } from "@playwright/test";
import { setMember } from "../service/routes/members";
import { type CloudService, TEST_PASSWORD } from "../service/service";
import { timeIn } from "../service/state";
import {
  chooseForMap,
  createTitledMap,
  leaveMap,
  libraryEntry,
  openApp,
  openMap,
  press,
  stored,
  topic,
  typeTitle,
} from "../support/app";
import { fill, openAppAt, openAppSignedIn, submitSignIn, test } from "../support/cloudApp";

const [ANNA, BEN] = ["anna@example.com", "ben@example.com"];
const TRIP = "秋游计划";
/**
 * The title under which the library lists the copy that "local-only" makes of the trip map.
 */
const COPY = `${TRIP}（仅本机）`;

/**
 * Leaves the device's data in place: later steps find Anna's drafts and a local copy again after
 * it.
 */
async function signOut(page: Page) {
  await press(page, "jor-library-account-btn", "jor-cloud-logout", "jor-cloud-logout-keep");
}

/**
 * Makes Ben an editor of each document the service holds at that moment, by changing its state
 * directly. A map that has not reached the cloud yet is not shared, so callers wait for the sync
 * first.
 */
function shareWithBen({ signIn, state }: CloudService) {
  const { accountId } = signIn(BEN);
  for (const document of state.documents.values()) setMember(state, document, accountId, "editor");
}

/** The sheets of the library that keep what is typed into them: the way there, the sheet, the field. */
const SHEETS = [
  [["jor-quick-capture"], "jor-quick-capture-modal", "jor-capture-title-input"],
  [
    ["jor-start-more", "jor-quick-import", "jor-import-tab-text"],
    "jor-import-modal",
    "jor-import-text-input",
  ],
  [["jor-ai-new"], "jor-ai-create-modal", "jor-ai-topic-input"],
] as const;

/**
 * Opens each sheet, hands its text field to the callback, and waits until the sheet is gone, so
 * that the next way starts from the library. The same walk serves to fill the fields and to check
 * them.
 */
async function inEachSheet(page: Page, use: (field: string) => Promise<unknown>) {
  for (const [way, sheet, field] of SHEETS) {
    await press(page, ...way);
    await use(field);
    await press(page, `${sheet}-close`);
    await expect(page.getByTestId(sheet)).toHaveCount(0);
  }
}

test("half-typed text waits for the one who typed it", async ({ page, service }) => {
  test.slow();
  await openAppSignedIn(page, service, ANNA);
  await createTitledMap(page, TRIP);
  await expect(page.getByTestId("jor-save-status")).toHaveAccessibleName(/已同步/);
  shareWithBen(service);
  await press(page, "jor-edit-node");
  // The text is filled in but never confirmed. It has to be stored before the reload, which ends
  // the editing and leaves a half sentence to recover.
  await page.getByTestId("jor-node-input").fill("安娜的半句话");
  await stored(page, "安娜的半句话");
  await page.reload();
  await inEachSheet(page, (field) => fill(page, { [field]: "安娜的草稿" }));
  await fill(page, { "jor-library-search": "安娜在找" });

  await signOut(page);
  await submitSignIn(page, BEN);
  await expect(page.getByTestId("jor-library-search")).toHaveValue("");
  // Ben must find empty fields on the device where Anna's drafts are still kept.
  await inEachSheet(page, (field) => expect(page.getByTestId(field)).toHaveValue(""));
  await press(page, "jor-filter-shared");
  await openMap(page, TRIP);
  await expect(topic(page, TRIP)).toBeVisible();
  // This is the very map that Anna's half sentence belongs to, yet Ben is not offered it.
  await expect(page.getByTestId("jor-recovery-banner")).toHaveCount(0);
  await leaveMap(page);

  await signOut(page);
  await submitSignIn(page, ANNA);
  await inEachSheet(page, (field) => expect(page.getByTestId(field)).toHaveValue("安娜的草稿"));
  await press(page, "jor-filter-mine");
  await openMap(page, TRIP);
  // Anna's unfinished title has outlasted a reload, two sign-outs and Ben's visit to the same map.
  await expect(page.getByTestId("jor-recovery-banner")).toContainText("安娜的半句话");
});

test("a lost connection and an expired sign-in are told of for as long as they last", async ({
  page,
  service,
}) => {
  const { accountId } = await openAppSignedIn(page, service, ANNA);
  await createTitledMap(page, TRIP);
  await leaveMap(page);
  await expect(libraryEntry(page, TRIP)).toHaveAccessibleName(/已同步/);
  // With the local copy removed the map is in the cloud alone, so opening it needs the requests
  // that are made to fail next.
  await chooseForMap(page, TRIP, "remove-local");
  await expect(libraryEntry(page, TRIP)).toHaveAccessibleName(/云端/);

  const lift = service.traffic.on(/^GET/, { times: Infinity, drop: "before" });
  await libraryEntry(page, TRIP).click();
  await expect(page.getByRole("alert")).toContainText("暂时无法连接服务");
  // Nothing is pressed after the connection is back: the alert has to go away by itself.
  lift();
  await expect(page.getByRole("alert")).toHaveCount(0);

  await press(page, "jor-library-account-btn", "jor-cloud-toggle-closure");
  await expect(page.getByTestId("jor-cloud-closure-card")).toContainText("涉及云端文档：1 份");
  // Its time has run out, of which nobody tells the device.
  for (const session of service.state.sessionsOf(accountId)) session.expiresAt = timeIn(-1);
  // This request is the first to meet the expired session, and so the way the device learns of it.
  await press(page, "jor-cloud-sessions-refresh");
  await expect(page.getByTestId("jor-cloud-reauth-submit")).toBeInViewport();
  // The sheet is closed without signing in, to show that opening the map still tells of the
  // expiry.
  await press(page, "jor-cloud-account-modal-close");
  await libraryEntry(page, TRIP).click();
  await expect(page.getByRole("alert")).toContainText("登录状态已失效");
  await press(page, "jor-home-auth-relogin");
  await fill(page, { "jor-cloud-reauth-password": TEST_PASSWORD });
  await press(page, "jor-cloud-reauth-submit", "jor-cloud-account-modal-close");
  await expect(page.getByRole("alert")).toHaveCount(0);
});

test("what was arranged signed out reaches the account, and a map can move on to another", async ({
  page: phone,
  otherPage: tablet,
  service,
}) => {
  test.slow();
  // Opened without an account, so the pin and the collection are made on the device alone at
  // first.
  await openApp(phone);
  await createTitledMap(phone, TRIP);
  await leaveMap(phone);
  await chooseForMap(phone, TRIP, "pin");
  await chooseForMap(phone, TRIP, "collection");
  await fill(phone, { "jor-collection-quick-input": "出行" });
  await press(phone, "jor-collection-quick-create");
  // It shows once it is stored, and the next step loads the page anew.
  await expect(libraryEntry(phone, TRIP)).toContainText("出行");
  service.signIn(ANNA);
  await openAppAt(phone, service);
  await submitSignIn(phone, ANNA);
  await expect(libraryEntry(phone, TRIP)).toHaveAccessibleName(/已同步/);
  await openAppSignedIn(tablet, service, ANNA);
  // The entry may name the pin and the collection in either order, so the pattern accepts both.
  await expect(libraryEntry(tablet, TRIP)).toContainText(/置顶.*出行|出行.*置顶/);

  // A copy that Anna kept off the cloud.
  await chooseForMap(phone, TRIP, "local-only");
  await expect(libraryEntry(phone, COPY)).toBeVisible();
  service.signIn(BEN);
  await signOut(phone);
  await submitSignIn(phone, BEN);
  // Anna's collection must not pass to Ben with the device, so he has no groups to manage.
  await expect(phone.getByText("管理分组", { exact: true })).toHaveCount(0);
  // The same menu item works the other way on a local copy: it ends up synced, now to Ben's
  // account.
  await chooseForMap(phone, COPY, "local-only");
  await expect(libraryEntry(phone, COPY)).toHaveAccessibleName(/已同步/);
  // The child is added while the phone is offline, and the tablet later proves that it went up
  // after the connection returned.
  await phone.context().setOffline(true);
  await openMap(phone, COPY);
  await press(phone, "jor-add-child");
  await typeTitle(phone, "带伞");
  await leaveMap(phone);
  await phone.context().setOffline(false);
  await expect(libraryEntry(phone, COPY)).toHaveAccessibleName(/已同步/);
  // The tablet is still signed in as Anna, who does not have this copy in her account.
  await signOut(tablet);
  await submitSignIn(tablet, BEN);
  await openMap(tablet, COPY);
  await expect(topic(tablet, "带伞")).toBeVisible();
});
