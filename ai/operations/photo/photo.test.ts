/*
 * Drives the photo flow from staging to the applied map on a simulated phone against a simulated
 * service, whose traffic the tests refuse, drop, hold or alter. `photoDevice` adds the flow's own
 * steps to the general AI device. With a priced quote the same action is run twice: the first run
 * fetches the quote, the second starts the task and ends in the review. The tests then check what
 * the user sees in the session, what the map holds, and what the service recorded as tasks and
 * credits.
 */
import { sha256Hex } from "@velmora/format";
import type { PhotoMindmapTarget } from "@velmora/model";
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { readTask } from "@/tests/service/ai/tasks";
import { aiDevice, CANCEL, DRAFT, PERMIT, START } from "@/tests/support/aiDevice";
import { ANNA, BEN, eventually, holdNext, signIn } from "@/tests/support/cloudDevices";
import { startDevice, succeeds } from "@/tests/support/device";
import { ONE_PIXEL_PNG } from "@/tests/support/foreignFiles";
import { createGate } from "@/tests/support/gate";

/**
 * The name is appended to the same tiny image, so each name gives different bytes and with them a
 * different hash.
 */
const bytesOf = (name: string) => Buffer.concat([ONE_PIXEL_PNG, Buffer.from(name)]);

function photo(name: string) {
  const bytes = bytesOf(name);
  const base64 = bytes.toString("base64");
  return { localId: name, name, mimeType: "image/png", base64, byteLength: bytes.length };
}

/**
 * Each test gets its own device, with `flow` as a function because the session is replaced as it
 * changes and must be read anew for each check.
 */
async function photoDevice() {
  const ai = await aiDevice();
  const { phone } = ai;
  const run = () => phone.actions.runPhotoMindmapGeneration();
  const flow = () => phone.model.aiState.photoSession;
  return {
    ...ai,
    run,
    flow,
    // Opens a flow even when another one is still open, which some tests use to put a newer flow
    // in place of a running one.
    stage(names: string[], target: PhotoMindmapTarget = { mode: "new" }) {
      phone.actions.openPhotoMindmapFlow(target);
      phone.actions.setPhotoMindmapStagedPhotos(names.map(photo));
      phone.actions.updatePhotoMindmapOptions({ detail: "concise" });
    },
    // The first run ends with a quote to confirm and the second accepts it. This fits only a quote
    // with a price, as a free one starts within the first run.
    async review() {
      await succeeds(run());
      await succeeds(run());
      const review = flow()?.review;
      if (!review) throw new Error("Nothing is under review");
      return review;
    },
    // The photos are attached unless a test passes `attachReferencePhotos: false`, since the given
    // choices are spread last.
    apply: (choices = {}) =>
      phone.actions.applyPhotoMindmapReview({ attachReferencePhotos: true, ...choices }),
    folded: () =>
      phone.modules.storage.getOrCreateViewCell(phone.document.id).getSnapshot().value
        ?.collapsedIds,
  };
}

it("makes a map of the reviewed topics, whose photos show and outlive the clean-up", async () => {
  const { phone, stage, review, apply, flow, outline, folded } = await photoDevice();
  stage(["板书.png", "习题.png"]);
  const { previewNodes = [] } = (await review()).draft;
  // Block names count from 1, so `img_2` is the second staged photo and shows that the draft
  // covers both.
  expect(previewNodes.at(-1)?.evidence?.[0]?.blockId).toBe("img_2");
  const [root = "", branch = "", point = ""] = previewNodes.map(({ id }) => id);
  await succeeds(
    apply({
      selectedNodeIds: [root, branch, point],
      fieldOverrides: { [`${root}:title`]: "勾股" },
    }),
  );

  // The new title stands at the root, and the photos hang below it in a branch of their own,
  // numbered in the order in which they were staged.
  expect(outline()).toBe(
    "勾股(第 1 张图的要点(核心概念) 参考原图(图 1 · 板书.png 图 2 · 习题.png))",
  );
  expect(flow()).toBeNull();
  expect(folded()).toEqual([phone.topic("参考原图").id]);
  // The id is worked out from the bytes that were staged, so it is found only if the photo was
  // stored unchanged.
  const assetId = `sha256:${sha256Hex(bytesOf("板书.png"))}`;
  await eventually(() => expect(phone.model.assetDataUris).toHaveProperty([assetId]));

  // With the map closed, the photo has to survive through what is stored and not through the open
  // document.
  await succeeds(phone.actions.closeDocument());
  // The clock moves on by an hour, 3,600,000 ms, so that the photo is no longer new when the
  // clean-up runs.
  vi.setSystemTime(Date.now() + 3_600_000);
  onTestFinished(() => void vi.useRealTimers());
  await succeeds(phone.actions.gcOrphanAssets());
  expect(await phone.modules.storage.loadMobileAssetAsync(assetId)).not.toBeNull();
});

it("goes on with its photos, once, when the system ended the process behind the camera", async () => {
  const device = await startDevice();
  device.actions.openPhotoMindmapFlow({ mode: "new" });
  device.actions.setPhotoMindmapStagedPhotos([photo("第一张")]);
  device.actions.updatePhotoMindmapOptions({ instruction: "重点" });
  const flow = () => device.model.aiState.photoSession;
  const { keepingInputs } = await import("./interruption");
  const inputs = flow();
  // The pick never settles, so the clean-up in `keepingInputs` does not run, just as when the
  // process ends behind the camera.
  if (inputs) void keepingInputs(inputs, () => new Promise(() => {}));
  await device.settle();

  device.stop();
  const gate = createGate();
  // The page's answers wait until the second photo is in place, since starting the device already
  // leads to the resumption that looks for it.
  device.page.intercept = () => gate.opened;
  await device.start();
  device.modules.files.deviceFiles.willPick("第二张", "photo");
  gate.open();
  await device.settle();
  expect(flow()).toMatchObject({
    active: true,
    instruction: "重点",
    stagedPhotos: [{ name: "第一张" }, { name: "第二张" }],
  });
  // The first resumption removed the stored inputs, so the next start has nothing to go on with.
  await device.restart();
  expect(flow()).toBeFalsy();
});

it("is not refused for an overview that failed, nor paid twice for a lost answer", async () => {
  const { service, phone, account, stage, run, flow } = await photoDevice();
  service.traffic.on("GET /v1/ai/capabilities", { refuse: { status: 502 } });
  await succeeds(phone.actions.refreshAiOverview());
  stage(["板书.png"]);
  await succeeds(run());

  // Every request for the draft is lost until `mend` is called, so the task exists at the service
  // while the phone has no result.
  const mend = service.traffic.on(/\/drafts\//, { drop: "before", times: Infinity });
  expect(await run()).toMatchObject({ ok: false });
  mend();
  await succeeds(run());
  expect(flow()?.stage).toBe("review");
  // One task in the account shows that the second attempt took up the first task instead of
  // starting another.
  expect(account.runs.size).toBe(1);
});

it("keeps the photos of who leaves to sign in or to open the map, for the same place alone", async () => {
  const { phone, service, openMap, stage, run, flow } = await photoDevice();
  await openMap("预算");
  const { id: documentId, activeSheetId: sheetId, rootId: parentNodeId } = phone.document;
  const target = {
    mode: "append",
    documentId,
    sheetId,
    parentNodeId,
    parentTitle: "计划",
  } as const;
  // Signed out on purpose: the refused run below is what makes the flow keep its photos when it is
  // closed.
  await succeeds(phone.actions.logoutCloud());
  stage(["板书.png"], target);
  expect(await run()).toMatchObject({ ok: false, message: expect.stringContaining("请先登录") });
  phone.actions.closePhotoMindmapFlow();

  // A flow for another place gets no photos, and asking for it does not use up those kept for the
  // topic.
  phone.actions.openPhotoMindmapFlow({ mode: "new" });
  expect(flow()?.stagedPhotos).toEqual([]);
  phone.actions.closePhotoMindmapFlow();

  await signIn(phone, service, ANNA);
  phone.actions.openPhotoMindmapFlow(target);
  const kept = { detail: "concise", stagedPhotos: [{ name: "板书.png" }] };
  expect(flow()).toMatchObject(kept);

  // Adding to a topic needs its map open, so this run is refused too and the photos are kept a
  // second time.
  await succeeds(phone.actions.closeDocument());
  expect(await run()).toMatchObject({
    ok: false,
    message: expect.stringContaining("原脑图已关闭"),
  });
  phone.actions.closePhotoMindmapFlow();
  await succeeds(phone.actions.openDocument(documentId));
  phone.actions.openPhotoMindmapFlow(target);
  expect(flow()).toMatchObject(kept);
  phone.actions.closePhotoMindmapFlow();
  // This time the flow was closed without a refused run before it, so nothing was kept.
  phone.actions.openPhotoMindmapFlow(target);
  expect(flow()?.stagedPhotos).toEqual([]);
});

it("keeps the photos of who waits for the service, and not of who simply leaves", async () => {
  const { phone, service, stage, run, flow } = await photoDevice();
  // Closes the flow and opens it again for the same place, then gives the names of the photos that
  // came back.
  const reopen = () => {
    phone.actions.closePhotoMindmapFlow();
    phone.actions.openPhotoMindmapFlow({ mode: "new" });
    return flow()?.stagedPhotos.map(({ name }) => name);
  };
  stage(["板书.png"]);
  service.traffic.on("POST /v1/ai/quotes", { refuse: { status: 503 } });
  expect(await run()).toMatchObject({ ok: false });
  expect(reopen()).toEqual(["板书.png"]);
  // The second closing follows no failure, so the photos that were handed back once are now gone.
  expect(reopen()).toEqual([]);
});

it("keeps the photos of who signs out amid them, for no other account", async () => {
  const { phone, service, stage, flow } = await photoDevice();
  // Without an address it looks as a signed-out user, otherwise it signs in first. It closes the
  // flow again so that the next look starts afresh.
  const photosFor = async (email?: string) => {
    if (email) await signIn(phone, service, email);
    phone.actions.openPhotoMindmapFlow({ mode: "new" });
    const names = flow()?.stagedPhotos.map(({ name }) => name);
    phone.actions.closePhotoMindmapFlow();
    return names;
  };
  stage(["板书.png"]);
  await succeeds(phone.actions.logoutCloud());
  // The order matters: the signed-out user and the other account look first, and neither look may
  // use up what is kept for the first account.
  expect(await photosFor()).toEqual([]);
  expect(await photosFor(BEN)).toEqual([]);
  expect(await photosFor(ANNA)).toEqual(["板书.png"]);
});

it("appends below a private topic without naming it, and reverts around manual edits", async () => {
  const { service, phone, openMap, stage, review, apply, outline, folded, receipts } =
    await photoDevice();
  await openMap("预算\n  底价");
  // Only the upper topic is marked private. The one below it, to which the photos go, counts as
  // private through its parent.
  await succeeds(phone.actions.setNodeStagePrivacy(phone.topic("预算").id, "private"));
  const { id: documentId, activeSheetId: sheetId } = phone.document;
  const parentNodeId = phone.topic("底价").id;
  stage(["单.png"], { mode: "append", documentId, sheetId, parentNodeId, parentTitle: "底价" });
  await review();
  await succeeds(apply());
  expect(outline()).toMatch(/^计划\(预算\(底价\(第 1 张图的要点\(.*\) 参考原图\(/);
  expect(folded()).toContain(phone.topic("参考原图").id);

  // The handwritten topic lands under the same parent as the applied ones, so the revert must tell
  // the two apart and take back its own alone.
  await succeeds(phone.actions.pasteOutlineText(parentNodeId, "手写"));
  await succeeds(phone.actions.revertLastAiApply());
  expect(outline()).toBe("计划(预算(底价(手写)))");
  expect(receipts()).toEqual(["apply", "revert"]);
  // Looks through all AI requests sent, for the parent's title as well as the private topic's.
  expect(JSON.stringify(service.traffic.sent(/\/v1\/ai/))).not.toMatch(/预算|底价/);
});

it("starts only from a quote for what is on screen, or from a free one", async () => {
  const { service, phone, stage, run, flow } = await photoDevice();
  // Lays the given fields over the service's real quote and leaves the rest as it was.
  const quoteWith = (fields: object) =>
    service.traffic.on("POST /v1/ai/quotes", { garble: (quote) => ({ ...quote, ...fields }) });
  stage(["a.png"]);
  await succeeds(run());
  // The first quote was for other inputs, so the next run must ask for a new one, which arrives
  // already expired and cannot be started from either.
  phone.actions.updatePhotoMindmapOptions({ instruction: "公式" });
  quoteWith({ expiresAt: "2000-01-01T00:00:00Z" });
  await succeeds(run());
  expect(flow()?.pendingQuote).not.toBeNull();
  expect(service.traffic.sent(START)).toEqual([]);

  quoteWith({ pricePoints: 0 });
  await succeeds(run());
  // One quote for the old inputs, one expired and one free make three. The free one needs no
  // confirmation, so the same run goes on to the review.
  expect(service.traffic.sent("POST /v1/ai/quotes")).toHaveLength(3);
  expect(flow()?.stage).toBe("review");
});

it("keeps the photos and cancels the task when stopped before the start is answered", async () => {
  const { service, phone, account, stage, run, flow } = await photoDevice();
  // The task stays undelivered however often it is read, so it cannot finish before the stop.
  service.state.ai.readsUntilDelivery = Number.POSITIVE_INFINITY;
  stage(["a.png"]);
  await succeeds(run());
  const start = holdNext(service, START);
  const waiting = run();
  await start.reached();
  // The stop succeeds while the phone has no answer to its start yet, so it cannot know the task
  // it has to cancel.
  await succeeds(phone.actions.cancelPhotoMindmapGeneration());
  expect(await waiting).toMatchObject({ canceled: true });
  expect(flow()).toMatchObject({ stage: "staging", stagedPhotos: [{ name: "a.png" }] });

  // Only now does the phone learn of the task. It has to cancel it afterwards, which gives the
  // held credits back.
  start.release();
  await eventually(() => expect([...account.runs.values()][0]?.task.status).toBe("CANCELED"));
  expect(account.credits).toEqual({ available: 100, held: 0 });
});

it("leaves a newer flow alone when an older run or application ends", async () => {
  const { service, phone, stage, run, review, apply, flow } = await photoDevice();
  stage(["旧.png"]);
  await succeeds(run());
  const gate = createGate();
  // Holds the preview request alone, so the old run is stopped at its last step, with its draft
  // already fetched.
  phone.page.intercept = ({ action }) => (action === "previewAiDraft" ? gate.opened : undefined);
  const old = run();
  await eventually(() => expect(phone.page.sent("previewAiDraft")).toHaveLength(1));
  // Lets the newer flow's preview through, while the old request goes on waiting at the gate.
  phone.page.intercept = undefined;
  stage(["新.png"]);
  await review();
  gate.open();
  expect(await old).toMatchObject({ canceled: true });
  expect(flow()).toMatchObject({ stage: "review", review: { draft: { title: "新" } } });

  const permit = holdNext(service, PERMIT);
  const applying = apply();
  await permit.reached();
  // A third flow is opened while the application waits for its permit. The application still
  // succeeds, but must not close the session that is now shown.
  stage(["更新.png"]);
  permit.release();
  await succeeds(applying);
  expect(flow()).toMatchObject({ stage: "staging", stagedPhotos: [{ name: "更新.png" }] });
});

it("keeps the photos when the sign-in expires", async () => {
  const { service, phone, stage, run, flow } = await photoDevice();
  stage(["a.png"]);
  await succeeds(run());
  service.traffic.on(START, { refuse: { status: 401 } });
  expect(await run()).toMatchObject({ ok: false });
  expect(phone.model.cloudAuthExpired).toBe(true);
  // The quote is dropped, while the photos stay staged for another attempt after signing in.
  expect(flow()).toMatchObject({
    stage: "staging",
    pendingQuote: null,
    stagedPhotos: [{ name: "a.png" }],
    errorMessage: "登录状态已失效，请重新登录后继续使用 AI 功能。",
  });
});

it("reopens a task with the photos that the service still has", async () => {
  const { service, phone, stage, review, apply, flow, outline } = await photoDevice();
  stage(["a.png", "b.png", "c.png"]);
  const { jobId } = (await review()).draft;
  await phone.restart();
  // Two refusals, one for each of the two times the task is reopened below.
  service.traffic.on(/images\/img_2$/, { times: 2, refuse: { status: 404 } });
  await succeeds(phone.actions.openPhotoDraftReview(jobId));
  // The third photo keeps its number although the second is missing, so names and block ids still
  // agree with the draft.
  expect(flow()?.review).toMatchObject({
    photos: [
      { name: "图 1.jpg" },
      { name: "图 3.jpg", blockId: "img_3", base64: photo("c.png").base64 },
    ],
    draft: { warnings: ["有 1 张云端原图已清理或暂无法下载，仍可核对与采纳脑图内容。"] },
  });
  await succeeds(apply({ attachReferencePhotos: false }));
  expect(phone.document.assets).toEqual([]);

  // The same task opens again after it was applied, this time to attach the two photos that are
  // left.
  await succeeds(phone.actions.openPhotoDraftReview(jobId));
  await succeeds(apply());
  expect(outline()).toContain("参考原图(图 1 · 图 1.jpg 图 3 · 图 3.jpg)");
});

it("reviews only a map draft, and reopens any other in the ordinary preview", async () => {
  const { service, phone, account, openMap, draft, stage, run, flow, outline } =
    await photoDevice();
  await openMap("设计\n  草图\n  评审");
  const nodeId = phone.topic("设计").id;
  const { draftId } = await draft(
    phone.actions.runAiBranchAction({ nodeId, branchAction: "compress", detail: "standard" }),
  );
  phone.actions.dismissActiveAiDraft();
  // Puts the branch draft in place of the photo task's own twice: once for the run and once for
  // the reopening.
  service.traffic.on(DRAFT, { times: 2, garble: () => account.drafts.get(draftId) });
  stage(["a.png"]);
  await succeeds(run());
  expect(await run()).toMatchObject({ ok: false, message: expect.stringContaining("不符") });
  expect(flow()).toMatchObject({ stage: "staging", review: null, pendingQuote: null });

  phone.actions.closePhotoMindmapFlow();
  // The task started last is the photo task, whose draft is now of another type and so goes to the
  // ordinary preview.
  await succeeds(phone.actions.openPhotoDraftReview([...account.runs.keys()].at(-1) ?? ""));
  expect(phone.model.aiState).toMatchObject({
    photoSession: null,
    activeDraft: { taskType: "branch" },
  });
  expect(await phone.actions.applyActiveAiDraft()).toMatchObject({ ok: false });
  expect(outline()).toBe("计划(设计(草图 评审))");
});

it.each(["generation", "review"])(
  "makes a map of its own, paid once, when its topic is deleted during the %s",
  async (stageOfDeletion) => {
    const { service, phone, account, openMap, stage, run, review, apply, flow, outline } =
      await photoDevice();
    await openMap("预算");
    const { id: documentId, activeSheetId: sheetId } = phone.document;
    const { id: parentNodeId } = phone.topic("预算");
    const target = { documentId, sheetId, parentNodeId, parentTitle: "预算" };
    stage(["板书.png"], { mode: "append", ...target });
    const deleteTopic = () => succeeds(phone.actions.deleteNode(parentNodeId));
    if (stageOfDeletion === "generation") {
      await succeeds(run());
      // The draft is held back so that the deletion surely falls between the start of the task and
      // its result.
      const deliver = service.traffic.hold(DRAFT);
      const running = run();
      await deleteTopic();
      deliver();
      await succeeds(running);
    } else {
      await review();
      await deleteTopic();
      // The first attempt is refused so that the user learns of the new map before it is made. The
      // session then already has the new target, and the next attempt goes through.
      expect(await apply()).toMatchObject({
        ok: false,
        message: expect.stringContaining("新脑图"),
      });
    }
    expect(flow()?.review?.target).toEqual({ mode: "new" });
    await succeeds(apply({ attachReferencePhotos: false }));
    expect(phone.document.id).not.toBe(documentId);
    expect(outline()).toContain("核心概念");
    // The change of place costs no second task.
    expect(account.runs.size).toBe(1);
  },
);

describe("a stop", () => {
  async function generating() {
    const ai = await photoDevice();
    ai.service.state.ai.readsUntilDelivery = Number.POSITIVE_INFINITY;
    ai.stage(["a.png"]);
    await succeeds(ai.run());
    // Not awaited, because this run cannot end while the task stays undelivered. The busy text
    // below shows that it has got as far as generating.
    void ai.run();
    await eventually(() => expect(ai.flow()?.busyMessage).toContain("正在识别"));
    return { ...ai, stop: ai.phone.actions.cancelPhotoMindmapGeneration };
  }

  it("is repeated, and shown only once it has arrived", async () => {
    const { service, account, flow, stop } = await generating();
    service.traffic.on(CANCEL, { drop: "before" });
    const release = service.traffic.hold(CANCEL);
    const stopping = stop();
    // The first cancel request is lost and the second is its repetition, which is held, so nothing
    // may be reported yet.
    await eventually(() => expect(service.traffic.sent(CANCEL)).toHaveLength(2));
    expect(flow()?.errorMessage).toBeUndefined();
    release();
    await succeeds(stopping);
    expect(flow()).toMatchObject({ errorMessage: expect.stringContaining("已停止生成") });
    expect(flow()?.busyMessage).toBeUndefined();
    expect(account.credits).toEqual({ available: 100, held: 0 });
  });

  // The number is how many cancel requests get lost: without end for a stop that never arrives,
  // and none for one that arrives after the task is done.
  it.each([
    ["never arrives", "未能取消", Number.POSITIVE_INFINITY],
    ["comes too late", "已在取消前完成", 0],
  ])("that %s says so, and the retry takes up the same task", async (_, words, losses) => {
    const { service, account, flow, run, stop } = await generating();
    if (losses) service.traffic.on(CANCEL, { drop: "before", times: losses });
    const release = service.traffic.hold(CANCEL);
    const stopping = stop();
    service.state.ai.readsUntilDelivery = 0;
    // Reading the task delivers it while the cancel request is still held, so the cancel meets a
    // finished task.
    if (!losses) for (const one of account.runs.values()) readTask(service.state.ai, account, one);
    release();
    await stopping;
    expect(flow()?.errorMessage).toContain(words);
    await succeeds(run());
    expect(flow()?.stage).toBe("review");
    // Of 100 credits, 6 are spent, the price of one task: the retry did not pay again.
    expect(account.credits).toEqual({ available: 94, held: 0 });
  });

  it("that comes too late behind a closed screen leaves its draft to the same photos", async () => {
    const { service, phone, account, stage, review, stop } = await generating();
    const release = service.traffic.hold(CANCEL);
    const stopping = stop();
    // The screen closes before the stop is answered, so the outcome cannot be shown there and has
    // to be remembered for the next flow.
    phone.actions.closePhotoMindmapFlow();
    service.state.ai.readsUntilDelivery = 0;
    for (const one of account.runs.values()) readTask(service.state.ai, account, one);
    release();
    await stopping;
    stage(["a.png"]);
    await review();
    expect(account.credits).toEqual({ available: 94, held: 0 });
  });
});

it("offers a quote in doubt again in a later flow, for the same photos only", async () => {
  const { service, phone, account, stage, run, review, flow } = await photoDevice();
  stage(["a.png"]);
  await succeeds(run());
  const quoteId = flow()?.pendingQuote?.quoteId;
  // The start went through but the draft cannot be fetched, which leaves it open what became of
  // the quote.
  service.traffic.on(DRAFT, { refuse: { status: 502 } });
  expect(await run()).toMatchObject({ ok: false });
  phone.actions.closePhotoMindmapFlow();

  stage(["b.png"]);
  await succeeds(run());
  // Other photos get a quote of their own, and the doubtful one stays kept for the first photos.
  expect(flow()?.pendingQuote?.quoteId).not.toBe(quoteId);
  stage(["a.png"]);
  await review();
  expect(account.runs.size).toBe(1);
  // Once its draft was seen, the same photos are a new task.
  stage(["a.png"]);
  await review();
  expect(account.runs.size).toBe(2);
});
