/*
 * Drives the AI features of the app against the test service: maps made from a topic, branches
 * condensed, talks for the stage, and topics read from photos. The usual course is to fill in the
 * inputs, ask for a quote, confirm it, and then apply or discard the draft. Requests are held,
 * dropped or refused through the service's traffic, to bring about a lost answer or a late one at
 * a chosen moment. Several tests end by comparing the account's credits, which begin at 100, to
 * show that a task was paid once or not at all.
 */
import { expect, type Page } from "@playwright/test";
import { TEST_PASSWORD } from "../service/service";
import {
  chooseFromDocumentMenu,
  chooseFromTopicMenu,
  createMap,
  leaveMap,
  openMap,
  press,
  pressTopic,
  TABLET,
  topic,
  typeTitle,
} from "../support/app";
import { fill, openAppSignedIn, test } from "../support/cloudApp";

/**
 * Pricing and starting are separate requests, so a test can show that a quote alone starts no
 * task.
 */
const QUOTES = "POST /v1/ai/quotes";
const STARTS = "POST /v1/ai/tasks";

/**
 * Adds a topic that no AI task made, for tests that go on to revert a task and must find this one
 * untouched.
 */
async function addByHand(page: Page, parent: string, title: string) {
  await pressTopic(page, parent);
  await press(page, "jor-add-child");
  await typeTitle(page, title);
}

// By default a draft is there at the first read. Tests that need a task to stay unfinished set
// this to infinity.
test.beforeEach(({ service }) => {
  service.state.ai.readsUntilDelivery = 0;
});

test("a topic and its reference become a map, paid once and only as quoted", async ({
  page,
  service,
}) => {
  const { accountId } = await openAppSignedIn(page, service);
  const start = page.getByTestId("jor-ai-start-mindmap");
  const quoteCard = page.getByTestId("jor-ai-quote-card");
  await press(page, "jor-ai-new");
  await fill(page, {
    "jor-ai-topic-input": "旧主题",
    "jor-ai-paste-ref-input": "# 渠道\n线下活动",
  });
  await press(page, "jor-ai-paste-ref-attach", "jor-ai-start-mindmap");
  await expect(page.getByRole("alert")).toContainText("请先勾选授权");
  // Without consent the pasted reference must not leave the device, so an alert is not enough: no
  // upload may have been sent either.
  expect(service.traffic.sent("POST /v1/ai/source-operations")).toEqual([]);

  // A quote for other inputs is never offered, whether it came before the edit or after it.
  await press(page, "jor-ai-upload-consent", "jor-ai-start-mindmap");
  await expect(quoteCard).toContainText("范围：粘贴文本.txt");
  await page.getByText("行动计划").click();
  await expect(quoteCard).toHaveCount(0);
  // Holds back the answer to the quote while the topic is edited, so the price for the old topic
  // arrives at a form that shows the new one. The button then has to offer a quote again.
  const answerQuote = service.traffic.hold(QUOTES);
  await start.click();
  await expect(start).toBeDisabled();
  await fill(page, { "jor-ai-topic-input": "发布计划" });
  answerQuote();
  await expect(start).toHaveText("查看脑图点数报价");
  await start.click();
  await expect(quoteCard).toContainText("预计消耗 6 点");
  expect(service.traffic.sent(STARTS)).toEqual([]);

  // The service gets the request but its answer is lost, so the app has to recover without
  // starting a second task. One payment of 6 leaves 94 credits, where two would leave 88.
  service.traffic.on(STARTS, { drop: "after" });
  await press(page, "jor-ai-quote-confirm");
  await expect(page.getByText("草稿就绪：发布计划")).toBeVisible();
  await press(page, "jor-ai-apply-draft");
  await expect(topic(page, "线下活动")).toBeVisible();
  expect(service.state.ai.of(accountId).credits).toEqual({ available: 94, held: 0 });

  // The handwritten topic hangs under the AI's own root, and still has to outlast the revert that
  // takes the AI's branches away.
  await addByHand(page, "发布计划", "手写的");
  await chooseFromDocumentMenu(page, "jor-doc-revert-ai");
  await expect(topic(page, "渠道")).toHaveCount(0);
  await expect(topic(page, "手写的")).toBeVisible();
});

test("a branch is condensed without its private topic, and removals need a yes", async ({
  page,
  service,
}) => {
  await openAppSignedIn(page, service);
  await openMap(page);
  await pressTopic(page, "发布上线");
  await chooseFromTopicMenu(page, "jor-properties");
  // Marks one child of the branch as private, which the condensing has to leave out of its request
  // and out of its removals.
  await press(page, "jor-inspector-tab-stage", "jor-stage-privacy-private", "jor-sheet-done");

  // Used before and after the dialog is reopened, so that the notice of one excluded topic is
  // checked both times.
  const askToCondense = async () => {
    await page.getByText("提炼压缩").click();
    await press(page, "jor-ai-start-branch");
    await expect(page.getByTestId("jor-ai-branch-private-excluded-notice")).toContainText("1 个");
  };
  await pressTopic(page, "计划");
  await chooseFromTopicMenu(page, "jor-menu-ai-branch");
  await askToCondense();
  // Opened anew, the dialog shows another way of working than the one that was priced.
  await press(page, "jor-ai-branch-modal-close");
  await expect(page.getByTestId("jor-ai-branch-modal")).toHaveCount(0);
  await chooseFromTopicMenu(page, "jor-menu-ai-branch");
  // The button asks for a quote again, as the price given before the dialog closed was for
  // condensing.
  await expect(page.getByTestId("jor-ai-start-branch")).toHaveText("查看点数报价");
  await askToCondense();
  await press(page, "jor-ai-branch-quote-confirm");

  const removal = page.getByTestId(/^jor-ai-branch-group-remove/);
  // Removals start unticked. Ticking one blocks the apply button until a second box confirms it.
  await expect(removal).not.toBeChecked();
  await removal.click();
  await expect(page.getByTestId("jor-ai-apply-branch-draft")).toBeDisabled();
  await press(page, "jor-ai-branch-confirm-removals", "jor-ai-apply-branch-draft");
  await expect(topic(page, "调研与设计")).toHaveCount(0);
  await expect(topic(page, "发布上线")).toBeVisible();
  // Searches everything sent to the AI routes at once. Finding the ordinary topic shows that the
  // search works, which gives weight to not finding the private one.
  const sent = JSON.stringify(service.traffic.sent(/\/v1\/ai\//));
  expect(sent).toContain("调研与设计");
  expect(sent).not.toContain("发布上线");

  await addByHand(page, "计划", "手写的");
  await chooseFromDocumentMenu(page, "jor-doc-ai");
  await press(page, "jor-ai-revert-last");
  // The revert brings back the topic that condensing removed, and keeps the one added since.
  await expect(topic(page, "调研与设计")).toBeVisible();
  await expect(topic(page, "手写的")).toBeVisible();

  // The list of tasks leads back to the draft, from the editor and from the library.
  const reopenAndDiscard = async () => {
    await press(page, "jor-ai-tab-jobs");
    await page.getByText("恢复草稿预览").click();
    await page.getByRole("button", { name: "放弃", exact: true }).click();
    // Discarding ends the preview but not its place in the list: the second call opens the same
    // draft again from the library.
    await press(page, "jor-ai-branch-modal-close");
  };
  await chooseFromDocumentMenu(page, "jor-doc-ai-stage");
  await reopenAndDiscard();
  await leaveMap(page);
  await press(page, "jor-ai-new");
  await reopenAndDiscard();
});

test("a talk left undecided is offered in no other map, and ends on its stage from the library", async ({
  page,
  service,
}) => {
  await openAppSignedIn(page, service);
  await openMap(page);
  await chooseFromDocumentMenu(page, "jor-doc-ai-stage");
  await press(page, "jor-ai-start-mindmap", "jor-ai-quote-confirm");
  await expect(page.getByTestId("jor-ai-apply-draft")).toBeVisible();
  // The draft is neither applied nor discarded, so it stays open for its own map.
  await press(page, "jor-ai-create-modal-close");
  await leaveMap(page);

  await createMap(page);
  await chooseFromDocumentMenu(page, "jor-doc-ai-stage");
  // A start button instead of a draft shows that the second map was not offered the first one's
  // talk.
  await expect(page.getByTestId("jor-ai-start-mindmap")).toBeVisible();
  await press(page, "jor-ai-create-modal-close");
  await leaveMap(page);

  await press(page, "jor-ai-new", "jor-ai-tab-jobs");
  await page.getByText("恢复草稿预览").click();
  // Applied from the library, the draft leads to its stage, and closing that leaves the user in
  // the map it belongs to.
  await press(page, "jor-ai-apply-draft", "jor-stage-close");
  await expect(page.getByTestId("jor-ai-create-modal")).toHaveCount(0);
  await expect(topic(page, "计划")).toBeVisible();
});

test("a draft that comes late interrupts neither another map nor a talk", async ({
  page,
  service,
}) => {
  const { accountId } = await openAppSignedIn(page, service);
  const apply = page.getByTestId("jor-ai-apply-branch-draft");
  await openMap(page);
  const askAndGoOn = async () => {
    await pressTopic(page, "计划");
    await chooseFromTopicMenu(page, "jor-menu-ai-branch");
    // The hold is set before the task starts, so the draft cannot slip through early. The function
    // returned lets it go, at a moment the caller chooses.
    const deliver = service.traffic.hold(/\/drafts\//);
    await press(page, "jor-ai-start-branch", "jor-ai-branch-quote-confirm");
    await press(page, "jor-ai-branch-modal-close");
    return deliver;
  };
  const deliverToOtherMap = await askAndGoOn();
  await leaveMap(page);
  await createMap(page);
  await press(page, "jor-edit-node");
  // The wait is set up before the draft is let go, since a response that came first would be
  // missed. The refresh of the credits is taken as the sign that the draft has arrived.
  const refreshed = page.waitForResponse(/\/ai\/credits/);
  deliverToOtherMap();
  await refreshed;
  // Typing goes on in the editor opened before the delivery, which fails if the draft took over
  // the screen.
  await typeTitle(page, "别的图");
  await leaveMap(page);
  await openMap(page);
  // Back in the map it was made for, the late draft shows without being asked for.
  await expect(apply).toBeVisible();
  await page.getByRole("button", { name: "放弃", exact: true }).click();
  await press(page, "jor-ai-branch-modal-close");

  const deliverToTalk = await askAndGoOn();
  await chooseFromDocumentMenu(page, "jor-doc-stage");
  // The second round has the stage open in the same map, so the draft has to wait until the stage
  // is closed.
  const refreshedAgain = page.waitForResponse(/\/ai\/credits/);
  deliverToTalk();
  await refreshedAgain;
  await press(page, "jor-stage-close");
  await expect(apply).toBeVisible();
  // Two branch tasks at 3 credits each: 100 - 6 = 94, with nothing left held.
  expect(service.state.ai.of(accountId).credits).toEqual({ available: 94, held: 0 });
});

test("who has to sign in again finds what they had filled in", async ({ page, service }) => {
  const { accountId } = await openAppSignedIn(page, service);
  await openMap(page);
  await chooseFromDocumentMenu(page, "jor-doc-ai-stage");
  await fill(page, { "jor-ai-topic-input": "说服董事会" });
  // The sign-in ends on the service's side, so the app finds out when it asks for the quote, with
  // the form already filled in.
  service.expireSignIn(accountId);
  await press(page, "jor-ai-start-mindmap", "jor-ai-open-login");
  await fill(page, { "jor-cloud-reauth-password": TEST_PASSWORD });
  await press(page, "jor-cloud-reauth-submit", "jor-cloud-account-modal-close");
  await expect(page.getByTestId("jor-ai-topic-input")).toHaveValue("说服董事会");
});

test("a branch task that loses its connection behind a closed dialog is paid once", async ({
  page,
  service,
}) => {
  const { accountId } = await openAppSignedIn(page, service);
  const quoteCard = page.getByTestId("jor-ai-branch-quote-card");
  await openMap(page);
  await pressTopic(page, "计划");
  await chooseFromTopicMenu(page, "jor-menu-ai-branch");
  await page.getByText("提炼压缩").click();
  // Lets the test decide when the draft request fails: after the dialog is closed, not before.
  const closed = Promise.withResolvers<void>();
  service.traffic.on(/\/drafts\//, { delay: closed.promise, refuse: { status: 502 } });
  await press(page, "jor-ai-start-branch", "jor-ai-branch-quote-confirm");
  await press(page, "jor-ai-branch-modal-close");
  await expect(page.getByTestId("jor-ai-branch-modal")).toHaveCount(0);
  closed.resolve();

  await chooseFromTopicMenu(page, "jor-menu-ai-branch");
  await expect(quoteCard).toContainText("不会重复扣除");
  // The offer not to charge again belongs to condensing, so choosing another way of working has to
  // hide it.
  await page.getByText("拆分长节点").click();
  await expect(quoteCard).toHaveCount(0);
  await page.getByText("提炼压缩").click();
  await press(page, "jor-ai-start-branch", "jor-ai-branch-quote-confirm");
  await expect(page.getByTestId(/^jor-ai-branch-group-remove/)).toBeVisible();
  // The quote was confirmed twice, yet one payment of 3 leaves 97.
  expect(service.state.ai.of(accountId).credits).toEqual({ available: 97, held: 0 });
});

test("photos survive a stop, and are added to a branch as the user corrected them", async ({
  page,
  service,
}) => {
  await page.setViewportSize(TABLET);
  const { accountId } = await openAppSignedIn(page, service);
  // This is the service's own object, not a copy made here. The later checks read it again and
  // count on its being changed in place.
  const { credits } = service.state.ai.of(accountId);
  const generate = async () => {
    await press(page, "photo-stage-generate-btn");
    await page.getByText("确认 7 点并开始生成").click();
  };
  await openMap(page);
  await pressTopic(page, "风险");
  await chooseFromTopicMenu(page, "jor-menu-ai-photo-branch");
  const buffer = await page.screenshot();
  // Both photos have the same content and differ in name alone, which is how the test tells their
  // order.
  const photos = ["乙.png", "甲.png"].map((name) => ({ name, mimeType: "image/png", buffer }));
  // The listener has to be in place before the press that opens the file chooser.
  page.once("filechooser", (chooser) => chooser.setFiles(photos));
  // Moves the second photo, 甲, to the front. The card at position 0 has to show it still after the
  // stop.
  await press(page, "photo-stage-pick-btn", "photo-move-left-1");

  // The task never delivers, so its 7 credits stay held until going back stops it.
  service.state.ai.readsUntilDelivery = Number.POSITIVE_INFINITY;
  await generate();
  await expect.poll(() => credits.held).toBe(7);
  await page.goBack();
  await expect(page.getByTestId("photo-stage-error")).toContainText("已拍摄照片仍保留");
  await expect(page.getByTestId("photo-staged-card-0")).toContainText("甲");
  // The stop gives the hold back: 93 available and 7 held become 100 and 0.
  await expect.poll(() => credits).toEqual({ available: 100, held: 0 });

  service.state.ai.readsUntilDelivery = 0;
  await generate();
  // Each press jumps to another hidden point, and the second lands on the other photo, whose tab
  // must then be the pressed one.
  await press(page, "photo-review-occluded-jump", "photo-review-occluded-jump");
  await expect(page.getByTestId("photo-review-tab-1")).toHaveAttribute("aria-pressed", "true");
  await press(page, "photo-review-toggle-edit");
  await fill(page, { "photo-review-edit-title": "先配方再开方" });
  // Unticks one point, which must then be absent from the map, while the retitled one is added
  // under its new title.
  await page.getByRole("checkbox", { name: "第 1 张图的要点" }).click();
  await expect(page.getByTestId("photo-review-selection-strip")).toContainText("已选 5/9");
  await press(page, "photo-review-apply-btn");
  await expect(page.getByTestId("jor-photo-mindmap-modal")).toHaveCount(0);

  await expect(topic(page, "先配方再开方")).toHaveCount(1);
  await expect(topic(page, "参考原图")).toHaveCount(1);
  await expect(topic(page, "第 1 张图的要点")).toHaveCount(0);
  // The finished run is the one paid for: 100 - 7 = 93, so the stopped one cost nothing.
  expect(credits).toEqual({ available: 93, held: 0 });

  await addByHand(page, "风险", "手写的");
  await chooseFromDocumentMenu(page, "jor-doc-revert-ai");
  await expect(topic(page, "参考原图")).toHaveCount(0);
  await expect(topic(page, "手写的")).toBeVisible();
});

test("a task that was lost sight of is offered again only for its own inputs, and can be cancelled", async ({
  page,
  service,
}) => {
  const { accountId } = await openAppSignedIn(page, service);
  const { credits } = service.state.ai.of(accountId);
  const quoteCard = page.getByTestId("jor-ai-quote-card");
  // Matches the reads of a single task and not the request that starts one, so the task exists on
  // the service when its reads fail.
  const poll = /^GET \/v1\/ai\/tasks\//;
  service.state.ai.readsUntilDelivery = Number.POSITIVE_INFINITY;
  await press(page, "jor-ai-new");
  await fill(page, { "jor-ai-topic-input": "发布计划" });
  service.traffic.on(poll, { refuse: { status: 502 } });
  await press(page, "jor-ai-start-mindmap", "jor-ai-quote-confirm");
  await expect(page.getByRole("alert")).toContainText("502");
  // The inputs are still those of the running task, so its quote is offered again in spite of the
  // error.
  await expect(quoteCard).toBeVisible();

  const edit = Promise.withResolvers<void>();
  // The second failure is delayed until the topic has been edited, so it reaches a form that no
  // longer fits the task.
  service.traffic.on(poll, { delay: edit.promise, refuse: { status: 503 } });
  await press(page, "jor-ai-quote-confirm");
  await fill(page, { "jor-ai-topic-input": "别的主题" });
  edit.resolve();
  await expect(page.getByRole("alert")).toContainText("503");
  await expect(quoteCard).toHaveCount(0);
  // Two confirmations led to one hold of 5, so the second took up the running task again.
  expect(credits).toEqual({ available: 95, held: 5 });

  await press(page, "jor-ai-tab-jobs");
  // The form no longer leads to the task, but the list does, and cancelling there returns the 5
  // credits held.
  await page.getByTestId(/^jor-ai-job-cancel-/).click();
  await expect(page.getByText("已取消", { exact: true })).toBeVisible();
  expect(credits).toEqual({ available: 100, held: 0 });
});
