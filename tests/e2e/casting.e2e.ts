/*
 * Puts a talk on stage in one browser page, casts it live and checks what other pages receive
 * after joining by link as audience or as remote control. The expected scene is mostly read from
 * the presenter's own stage at run time and then awaited on the viewers. In the first test the
 * steps share one cast, so a step relies on the state that the step before it leaves. That test
 * also records the guests' cast traffic and searches it at the end for private texts and tokens.
 * The later tests cover links opened by address, pictures that arrive late, and a sign-in that
 * expires during the talk.
 */
import { type Browser, expect, type Page } from "@playwright/test";
import { TEST_PASSWORD } from "../service/service";
import { chooseFromTopicMenu, openApp, openMap, press, pressTopic } from "../support/app";
import { fill, openAppSignedIn, test } from "../support/cloudApp";
import { onStage, openStage, pressOnStage, sceneBlocks } from "../support/stage";

// Sets the prefers-reduced-motion media preference, so that a page honouring it has no long
// transitions while elements are clicked and compared.
test.use({ contextOptions: { reducedMotion: "reduce" } });

const NOTE = "只给主讲看的提词";
/**
 * Only the first of these is marked private by the test, yet both must be absent from what the
 * guests receive.
 */
const PRIVATE_TOPICS = ["分工", "负责人"] as const;
const QUESTION = "预算从哪里来？";

/** A device of its own. `wire` collects what it sends to a cast and receives from it. */
async function newGuest(browser: Browser) {
  // A new context has its own cookies and storage, so signing in on one guest leaves the others
  // signed out.
  const page = await (await browser.newContext()).newPage();
  // Holds promises, because the event handlers cannot wait for bodies to be read. They must be
  // awaited before the context closes.
  const wire: Promise<string>[] = [];
  page.on("requestfinished", (request) => {
    if (!request.url().includes("/v0/stage/")) return;
    const body = request.response().then((response) => response?.text());
    // Headers are recorded along with both bodies, so a token sent in a header is found by the
    // search too.
    wire.push(Promise.all([request.allHeaders(), request.postData(), body]).then(JSON.stringify));
  });
  page.on("websocket", (socket) => {
    if (!socket.url().includes("/v0/stage/")) return;
    // A frame's payload is a string or a Buffer, and String() turns either into searchable text.
    const note = ({ payload }: { payload: unknown }) => wire.push(Promise.resolve(String(payload)));
    socket.on("framesent", note).on("framereceived", note);
  });
  return { page, wire };
}

/**
 * Joins through the start menu by pasting the link, so the page must already have the app open.
 * The links test goes by address instead.
 */
async function join(page: Page, link: string) {
  await press(page, "jor-start-more", "jor-quick-stage-join");
  await fill(page, { "jor-stage-join-input": link });
  await pressOnStage(page, "join-submit");
}

test("a presenter, two in the audience and a remote share one talk", async ({
  page: presenter,
  browser,
  service,
}) => {
  // Replaces the configured time limit: four pages take turns here and wait for one another.
  test.setTimeout(300_000);
  await openAppSignedIn(presenter, service);
  await openMap(presenter);
  await pressTopic(presenter, PRIVATE_TOPICS[0]);
  await chooseFromTopicMenu(presenter, "jor-properties");
  await press(presenter, "jor-inspector-tab-stage", "jor-stage-privacy-private", "jor-sheet-done");
  await openStage(presenter);
  await pressOnStage(presenter, "live-btn");
  // The remote link is armed separately from starting the cast, and has to be there before
  // linkTo("remote") reads it.
  await pressOnStage(presenter, "live-start", "live-arm-remote");
  const linkTo = (name: string) => onStage(presenter, `live-${name}-link`).innerText();

  const guests = [
    await newGuest(browser),
    await newGuest(browser),
    await newGuest(browser),
  ] as const;
  const [{ page: anna }, { page: ben }, { page: remote }] = guests;
  await ben.setViewportSize({ width: 1180, height: 820 });
  await openAppSignedIn(anna, service, "anna@example.com");
  // Ben does not sign in, which shows that an audience link works without an account.
  await openApp(ben);
  await openAppSignedIn(remote, service, "remote@example.com");
  await join(anna, await linkTo("audience"));
  await join(ben, await linkTo("audience"));
  await join(remote, await linkTo("remote"));
  await pressOnStage(presenter, "live-sheet-close");

  // Reads the presenter's title and blocks once and retries only on the viewers. The presenter
  // must therefore have settled before the call, or the viewers are held to an outdated scene.
  // Comparing with an array also checks the number and order of blocks.
  async function audienceFollows() {
    const title = await onStage(presenter, "scene-title").innerText();
    const blocks = await sceneBlocks(presenter).allTextContents();
    for (const viewer of [anna, ben]) {
      await expect(onStage(viewer, "scene-title")).toHaveText(title);
      await expect(sceneBlocks(viewer)).toHaveText(blocks);
    }
  }

  await test.step("steps, from the presenter and from the remote", async () => {
    await audienceFollows();
    await remote.getByRole("button", { name: /^3/ }).click();
    await expect(onStage(presenter, "counter")).toHaveText(/^0?3/);
    await pressOnStage(presenter, "next");
    // Besides checking the remote, this waits until the step has taken effect, so that
    // audienceFollows reads the new state.
    await expect(onStage(remote, "remote-current")).toContainText("步骤 1");
    await audienceFollows();
  });

  await test.step("blackout, which leaves those who browse alone", async () => {
    // Ben stops following first, so the same blackout darkens Anna's page and leaves his scene
    // showing.
    await pressOnStage(ben, "audience-follow-toggle");
    await pressOnStage(remote, "remote-blackout");
    // Anna's page is awaited first: once it is dark the blackout has been sent out, and Ben's
    // visible title means something.
    await expect(onStage(anna, "audience-blackout")).toBeVisible();
    await expect(onStage(ben, "scene-title")).toBeVisible();
    // Following again must pick up the blackout already in force, not just later changes.
    await pressOnStage(ben, "audience-follow-toggle");
    await expect(onStage(ben, "audience-blackout")).toBeVisible();
    await pressOnStage(presenter, "presenter-unblackout");
    await audienceFollows();
  });

  await test.step("an edit, once it is pushed", async () => {
    await pressOnStage(
      presenter,
      "theme-toggle",
      "toggle-notes",
      "mode-studio",
      "studio-tab-canvas",
    );
    await fill(presenter, { "jor-stage-block-text-input": "现场改写" });
    // The speaker's note changes together with the block, so the push below has to carry the one
    // and leave out the other. The search of the traffic at the end relies on this.
    await fill(presenter, { "jor-stage-notes-input": NOTE });
    await pressOnStage(presenter, "mode-play", "live-btn", "live-republish");
    for (const guest of [anna, ben, remote])
      await expect(guest.getByText("现场改写").first()).toBeVisible();
  });

  await test.step("a vote", async () => {
    await pressOnStage(presenter, "live-new-vote-toggle");
    await fill(presenter, { "jor-stage-vote-prompt-input": "先看哪个方案？" });
    await pressOnStage(presenter, "vote-submit");
    // The ids end in a part that the test does not know, so options are picked by position: 0 is
    // the first, 1 the second.
    const option = (viewer: Page, index: number) =>
      viewer.getByTestId(/^jor-stage-audience-vote-/).nth(index);
    for (const viewer of [anna, ben]) {
      await pressOnStage(viewer, "audience-interact");
      await option(viewer, 0).click();
    }
    // Anna and Ben both chose the first option, which makes 2 of 2 votes.
    await expect(option(ben, 0)).toContainText("2 票 (100%)");
    await option(ben, 1).click();
    // Ben's second choice replaces his first, leaving 1 of 2 votes on both options, hence the same
    // text twice. Had it been added, the shares would be 2 and 1 of 3.
    await expect(presenter.getByText("1 票 (50%)")).toHaveCount(2);
    await presenter.getByRole("button", { name: /^结束投票/ }).click();
    await expect(option(anna, 1)).toBeDisabled();
  });

  await test.step("a question, taken into a detour", async () => {
    await fill(anna, { "jor-stage-audience-question-input": QUESTION });
    await pressOnStage(anna, "audience-question-submit");
    await presenter.getByTestId(/^jor-stage-take-question-/).click();
    await expect(onStage(presenter, "exit-detour")).toBeVisible();
    for (const viewer of [anna, ben]) {
      await expect(viewer.getByText("主讲已采纳")).toBeVisible();
      // The interaction panel is closed before the stage behind it is checked for the question.
      await pressOnStage(viewer, "audience-interact-close");
      await expect(onStage(viewer, "audience-modal")).toContainText(QUESTION);
    }
    await audienceFollows();
  });

  await pressOnStage(presenter, "live-btn", "live-stop");
  await expect(onStage(presenter, "notice-banner")).toContainText("已结束本次在线投屏。");
  for (const { page, wire } of guests) {
    await expect(page.getByText("本次演说投屏已结束").first()).toBeVisible();
    // Waits for bodies still being read, which has to happen before the context is closed below.
    const traffic = (await Promise.all(wire)).join();
    // Proves that the recording caught the cast's content. With an empty recording the search for
    // secrets would pass without showing anything.
    expect(traffic).toContain("现场改写");
    const authorTokens = [...service.state.publications.values()].map((each) => each.authorToken);
    // The session keys are sign-in tokens, those of signed-in guests included, so a guest's own
    // token must not travel with its cast requests either.
    const secrets = [NOTE, ...PRIVATE_TOPICS, ...authorTokens, ...service.state.sessions.keys()];
    // Comparing the list of matches with an empty one makes a failure name the text that got
    // through.
    expect(secrets.filter((secret) => traffic.includes(secret))).toEqual([]);
    await page.context().close();
  }
});

test("links opened from outside lead into the talk, whose pictures reach the audience", async ({
  page: presenter,
  otherPage: guest,
  service,
}) => {
  test.slow();
  await openAppSignedIn(presenter, service);
  await openMap(presenter);
  await pressTopic(presenter, "目标");
  await chooseFromTopicMenu(presenter, "jor-properties");
  await press(presenter, "jor-inspector-tab-content");
  // The handler must be in place before the button is pressed, since the chooser opens as a result
  // of that press.
  presenter.once("filechooser", (chooser) => chooser.setFiles("assets/icon.png"));
  await press(presenter, "jor-node-image-attach");
  await expect(presenter.getByTestId("jor-image-preview-open")).toBeVisible();
  await press(presenter, "jor-sheet-done");
  await openStage(presenter);
  await pressOnStage(presenter, "live-btn", "live-start", "live-arm-remote");
  // Query and hash are kept apart because the remote is opened with both and the audience page
  // further down with the query alone.
  const { search, hash } = new URL(await onStage(presenter, "live-remote-link").innerText());

  await openApp(guest, search + hash);
  await guest.getByRole("button", { name: /^3/ }).click();
  await expect(onStage(guest, "remote-current")).toContainText("目标");
  await pressOnStage(guest, "remote-next");
  await expect(onStage(guest, "remote-current")).toContainText("步骤 1");

  // The audience address is the remote's query with the role swapped and the hash dropped.
  await openApp(guest, search.replace("stage=remote", "stage=audience"));
  const picture = onStage(guest, "audience-modal").locator("img");
  await expect(picture).toHaveAttribute("src", /\/v0\/stage\/publications\/.+\/assets\//);
  // An image that has not loaded has a natural width of 0, so this waits for real pixels and not
  // just for the element.
  await expect(picture).not.toHaveJSProperty("naturalWidth", 0);

  await test.step("also one that is added later, and arrives after the viewer has given up", async () => {
    // Holds back the presenter's first matching asset request until the guest reports a failed
    // picture. The guest thus learns of the picture before it can be fetched, and has to try again
    // by itself. Later requests pass, as the route applies once.
    await presenter.route(
      "**/publications/*/assets/*",
      async (route) => {
        await guest.getByText("图片加载失败").waitFor();
        await route.continue();
      },
      { times: 1 },
    );
    await pressOnStage(presenter, "live-sheet-close", "mode-studio", "studio-tab-canvas");
    presenter.once("filechooser", (chooser) => chooser.setFiles("docs/screenshots/stage.png"));
    await pressOnStage(presenter, "add-image-btn");
    // One picture is the topic's from the start of the test, the other the one just added.
    await expect(sceneBlocks(presenter).locator("img")).toHaveCount(2);
    await pressOnStage(presenter, "live-btn", "live-republish");
    await presenter.getByText("已将最新修改同步推送给在线观众。").waitFor();
    await expect(picture).toHaveCount(2);
    await expect(picture.last()).not.toHaveJSProperty("naturalWidth", 0);
  });
});

test("a presenter whose sign-in expires signs in over the talk, which goes on", async ({
  page: presenter,
  otherPage: guest,
  service,
}) => {
  const { accountId } = await openAppSignedIn(presenter, service);
  await openMap(presenter);
  await openStage(presenter);
  await pressOnStage(presenter, "live-btn", "live-start");
  await openApp(guest);
  await join(guest, await onStage(presenter, "live-audience-link").innerText());
  await expect(onStage(guest, "scene-title")).toHaveText("项目梳理");

  // The sign-in expires at the service, so the presenter's page learns of it from its next
  // request, here the republish.
  service.expireSignIn(accountId);
  await pressOnStage(presenter, "live-republish", "live-open-login");
  // Dismissing the sign-in must leave the offer to sign in on the cast's sheet, so it is opened a
  // second time.
  await presenter.keyboard.press("Escape");
  await expect(presenter.getByTestId("jor-cloud-account-modal")).toHaveCount(0);
  await pressOnStage(presenter, "live-open-login");
  await fill(presenter, { "jor-cloud-reauth-password": TEST_PASSWORD });
  await press(presenter, "jor-cloud-reauth-submit", "jor-cloud-account-modal-close");
  await expect(onStage(presenter, "live-open-login")).toHaveCount(0);
  await pressOnStage(presenter, "live-sheet-close", "next");
  // The guest has not joined again, so a new scene here means that the same cast carried on.
  await expect(onStage(guest, "scene-title")).toHaveText("内容概览");
});
