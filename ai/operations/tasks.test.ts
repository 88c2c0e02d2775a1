/*
 * Follows AI tasks on a simulated phone and service, from the confirmed quote to the draft, the
 * failure or the cancellation. The tests steer the service through its state
 * (`readsUntilDelivery`, `failure`) and its traffic rules, which delay, drop, refuse or alter
 * answers. They then compare what the phone shows with what the account records in `credits` and
 * `runs`. A recurring rule is that one confirmed request leads to one run and one payment, however
 * the connection or the user interrupts it.
 */
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { aiDevice, CANCEL, DRAFT, START, TOPIC } from "@/tests/support/aiDevice";
import { BEN, eventually, holdNext, signIn } from "@/tests/support/cloudDevices";
import { succeeds } from "@/tests/support/device";
import { createGate } from "@/tests/support/gate";

type Setting = Awaited<ReturnType<typeof aiDevice>>;

/** A device that waits for a task which does not end by itself. */
async function waitingForTask() {
  const ai = await aiDevice();
  // With an infinite number of reads the service never delivers on its own. A test sets the number
  // to 0 when the task may finish.
  ai.service.state.ai.readsUntilDelivery = Number.POSITIVE_INFINITY;
  await succeeds(ai.phone.actions.runAiCreateMindmap(TOPIC));
  const waiting = ai.confirm();
  // The job id reaches the session with the first progress, so from here on the start has been
  // answered and a cancel has an id to name.
  await eventually(() => expect(ai.session().activeJobId).not.toBeNull());
  return { ...ai, waiting };
}

it("holds the price while it follows a task, and spends it on delivery", async () => {
  const { service, phone, account, waiting, session } = await waitingForTask();
  // The price is 5 of 100 points: 95 stay available and 5 are held. Delivery turns the held points
  // into spent ones, while a cancel or failure brings back 100 and 0.
  expect(account.credits).toEqual({ available: 95, held: 5 });
  expect(phone.model.aiState).toMatchObject({
    busy: true,
    statusMessage: expect.stringMatching(/^正在生成：/),
  });

  service.state.ai.readsUntilDelivery = 0;
  expect(await waiting).toEqual({ ok: true });
  expect(phone.model.aiState).toMatchObject({ busy: false, activeDraft: { pricePoints: 5 } });
  expect(session()).toMatchObject({ pendingQuote: null, activeJobId: null });
  // The overview is refreshed after delivery without being awaited, so the new balance may arrive
  // later than the answer to the confirmation.
  await eventually(() =>
    expect(phone.model.aiState).toMatchObject({ availableCredits: 95, heldCredits: 0 }),
  );
});

// Each row pairs the expected refusal with what happens between the quote and its confirmation.
it.each<[string, (ai: Setting) => unknown]>([
  ["报价信息已失效，请重新获取报价。", ({ session }) => session().handlers.dismissPendingQuote?.()],
  [
    "当前离线，联网后才能确认点数并启动生成。",
    ({ phone }) => phone.modules.online.setOnline(false),
  ],
  ["当前云端账户已切换，请重新获取报价。", ({ phone, service }) => signIn(phone, service, BEN)],
  [
    "报价已过期，请重新获取报价。",
    () => {
      // An hour takes the clock past the quote's expiry. The real clock has to come back
      // afterwards, or later tests would run in the future.
      vi.setSystemTime(Date.now() + 3_600_000);
      onTestFinished(() => void vi.useRealTimers());
    },
  ],
  [
    "可用点数不足，本次任务尚未启动。",
    ({ phone, account }) => {
      // 3 points do not cover the price of 5, and the refresh lets the phone learn of it.
      account.credits.available = 3;
      return phone.actions.refreshAiOverview();
    },
  ],
])("starts nothing and answers %s", async (message, interfere) => {
  const ai = await aiDevice();
  await succeeds(ai.phone.actions.runAiCreateMindmap(TOPIC));
  // The id is read before the interference, since dismissing the quote removes it from the
  // session.
  const quoteId = ai.session().pendingQuote?.quote.id ?? "";
  await interfere(ai);
  expect(await ai.session().handlers.confirmPendingQuote?.(quoteId)).toEqual({
    ok: false,
    message,
  });
  // The refusal has to come before the start request, because that request is what commits points.
  expect(ai.service.traffic.sent(START)).toEqual([]);
});

it("starts once the user has got the missing points elsewhere", async () => {
  const { phone, account, confirm } = await aiDevice();
  account.credits.available = 3;
  await succeeds(phone.actions.refreshAiOverview());
  await succeeds(phone.actions.runAiCreateMindmap(TOPIC));
  // The balance is checked before the pending quote is cleared, so this refusal leaves the quote
  // in place and the second confirmation can use it.
  expect(await confirm()).toMatchObject({ ok: false });
  account.credits.available = 50;
  await succeeds(confirm());
  expect(account.runs.size).toBe(1);
});

it("shows what is left when another device has spent the points", async () => {
  const { phone, account, confirm } = await aiDevice();
  await succeeds(phone.actions.refreshAiOverview());
  await succeeds(phone.actions.runAiCreateMindmap(TOPIC));
  // The points go after the phone's last refresh, so its own figure is out of date when the user
  // confirms.
  account.credits.available = 3;
  expect(await confirm()).toMatchObject({ ok: false });
  await eventually(() => expect(phone.model.aiState.availableCredits).toBe(3));
});

it("shows why a task failed, and pays nothing for it", async () => {
  const { service, phone, account, confirm } = await aiDevice();
  service.state.ai.failure = "模型繁忙，未扣除积分。";
  await succeeds(phone.actions.runAiCreateMindmap(TOPIC));
  // The service speaks of 积分 and the phone shows 点数, so the message is expected in the
  // application's own wording.
  const errorMessage = "模型繁忙，未扣除点数。";
  expect(await confirm()).toEqual({ ok: false, message: errorMessage });
  expect(phone.model.aiState).toMatchObject({ busy: false, errorMessage });
  expect(account.credits).toEqual({ available: 100, held: 0 });
});

it("cancels the task that it stops waiting for", async () => {
  const { phone, account, session, waiting } = await waitingForTask();
  await succeeds(session().handlers.cancelRunningPoll?.());
  // A stop by the user counts as a success marked `canceled`, not as a failure, so it leaves no
  // error behind.
  expect(await waiting).toMatchObject({ ok: true, canceled: true });
  expect(phone.model.aiState).toMatchObject({ busy: false, recentJobs: [{ status: "CANCELED" }] });
  expect(account.credits).toEqual({ available: 100, held: 0 });
});

it("cancels a task whose start is answered after the stop", async () => {
  const { service, phone, account, session, confirm } = await aiDevice();
  service.state.ai.readsUntilDelivery = Number.POSITIVE_INFINITY;
  await succeeds(phone.actions.runAiCreateMindmap(TOPIC));
  // The start reaches the service, but its answer is held back. The phone therefore has no job id
  // at the moment of the stop.
  const start = holdNext(service, START);
  const waiting = confirm();
  await start.reached();
  // Without a job id the stop answers at once, and the cancel goes on in the background until the
  // start is answered.
  expect(await session().handlers.cancelRunningPoll?.()).toMatchObject({
    message: "已停止当前 AI 任务。",
  });
  expect(await waiting).toMatchObject({ canceled: true });

  start.release();
  await eventually(() => expect([...account.runs.values()][0]?.task.status).toBe("CANCELED"));
  expect(account.credits).toEqual({ available: 100, held: 0 });
});

it("finds and cancels a task whose start is never answered", async () => {
  const { service, phone, account, session, confirm } = await aiDevice();
  service.state.ai.readsUntilDelivery = Number.POSITIVE_INFINITY;
  await succeeds(phone.actions.runAiCreateMindmap(TOPIC));
  const gate = createGate();
  // Here the answers to two starts are lost altogether. The phone must still find the task that
  // the service has begun, or it would run on and keep its points.
  service.traffic.on(START, { delay: gate.opened, drop: "after", times: 2 });
  void confirm();
  await eventually(() => expect(service.traffic.sent(START)).toHaveLength(1));
  await session().handlers.cancelRunningPoll?.();
  gate.open();
  await eventually(() => expect([...account.runs.values()][0]?.task.status).toBe("CANCELED"));
});

it("says when a cancel never arrives, and takes that task up again for nothing", async () => {
  const { service, phone, account, session, confirm } = await waitingForTask();
  // No cancel gets through, so the task lives on at the service. The stop reports this and offers
  // the same quote again, and confirming it takes up the existing run, which is why `runs` stays
  // at 1.
  service.traffic.on(CANCEL, { drop: "before", times: Number.POSITIVE_INFINITY });
  expect(await session().handlers.cancelRunningPoll?.()).toMatchObject({ ok: false });
  expect(phone.model.aiState.errorMessage).toContain("未能取消");
  service.state.ai.readsUntilDelivery = 0;
  await succeeds(confirm());
  expect(account.runs.size).toBe(1);
});

describe("a branch task", () => {
  // Opens a map in which 设计 has the child 草图 and 开发 stands beside it, and asks for a quote on 设计.
  // Calling `ask` without arguments repeats that request exactly, so comparing quote ids shows
  // whether a quote was reused.
  async function quoted() {
    const ai = await aiDevice();
    await ai.openMap("设计\n  草图\n开发");
    const ask = async (title = "设计", instruction = "") => {
      const input = { branchAction: "expand", detail: "standard", instruction } as const;
      const nodeId = ai.phone.topic(title).id;
      await succeeds(ai.phone.actions.runAiBranchAction({ ...input, nodeId }));
      return ai.session().pendingQuote?.quote.id;
    };
    const quoteId = await ask();
    const context = ai.account.quotes.get(quoteId ?? "")?.request.context;
    // Overwrites single fields of the served draft and leaves the rest as the service made it.
    const answerWith = (fields: object) =>
      ai.service.traffic.on(DRAFT, { garble: (draft) => ({ ...draft, ...fields }) });
    return { ...ai, ask, quoteId, context, answerWith };
  }

  it.each(["taskType", "documentId", "sheetId", "rootNodeId"])(
    "refuses a draft with another %s than the quoted one",
    async (field) => {
      const { phone, confirm, context, answerWith, ask, quoteId } = await quoted();
      // The other root is a real topic of the same map, so the refusal must come from the
      // comparison with the quote and not from a missing topic.
      const other = field === "rootNodeId" ? phone.topic("开发").id : "other";
      answerWith(
        field === "taskType"
          ? { taskType: "mindmap", payload: { nodes: [{ id: "a", title: "别的" }] } }
          : { quote: { request: { context: { ...context, [field]: other } } } },
      );
      expect(await confirm()).toEqual({ ok: false, message: expect.stringContaining("不符") });
      expect(phone.model.aiState.activeDraft).toBeNull();
      // The refused draft did arrive, so its quote is no longer in doubt and the same request gets
      // a new one.
      expect(await ask()).not.toBe(quoteId);
    },
  );

  it("takes from the quote what its draft omits", async () => {
    const { phone, confirm, answerWith, outline } = await quoted();
    // Both members become undefined, so the task type and the context can come only from the
    // confirmed quote. The result must still land under 设计.
    answerWith({ taskType: undefined, quote: undefined });
    await succeeds(confirm());
    await succeeds(phone.actions.applyActiveAiDraft());
    expect(outline()).toMatch(/^计划\(设计\(草图.+\) 开发\)$/);
  });

  it("in doubt is offered again for the same request only, until its draft is seen", async () => {
    const { service, phone, account, confirm, ask, quoteId } = await quoted();
    // The task is paid and delivered, but its draft cannot be fetched, which leaves the quote in
    // doubt.
    service.traffic.on(DRAFT, { refuse: { status: 502 } });
    expect(await confirm()).toMatchObject({ ok: false });
    // Another topic, another instruction and a changed child title each make a different request,
    // so none of them may get the doubtful quote.
    expect(await ask("开发")).not.toBe(quoteId);
    expect(await ask("设计", "更细")).not.toBe(quoteId);
    const sketch = phone.topic("草图").id;
    await succeeds(phone.actions.setNodeTitle(sketch, "原型"));
    expect(await ask()).not.toBe(quoteId);

    // With the old title back, the branch's content is equal again and so is the request key.
    // Opening the draft from the task list then settles the doubt.
    await succeeds(phone.actions.setNodeTitle(sketch, "草图"));
    expect(await ask()).toBe(quoteId);
    await succeeds(phone.actions.openAiJobDraft([...account.runs.keys()][0] ?? ""));
    expect(await ask()).not.toBe(quoteId);
  });
});

it("lets stopped work touch nothing of newer work", async () => {
  const { service, phone, session, confirm } = await aiDevice();
  await succeeds(phone.actions.runAiCreateMindmap(TOPIC));
  const gate = createGate();
  // Holds the first task inside the engine's preview, the last step before its draft would be
  // shown.
  phone.page.intercept = ({ action }) => (action === "previewAiDraft" ? gate.opened : undefined);
  const old = confirm();
  await eventually(() => expect(phone.page.sent("previewAiDraft")).toHaveLength(1));
  const oldId = session().activeJobId ?? "";
  await session().handlers.cancelRunningPoll?.();

  service.state.ai.readsUntilDelivery = Number.POSITIVE_INFINITY;
  await succeeds(phone.actions.runAiCreateMindmap(TOPIC));
  void confirm();
  await eventually(() => expect(session().activeJobId).not.toBeNull());
  // The old preview is answered while the second task is running. Neither this late answer nor a
  // cancel by the old id may end the second task or show the first draft.
  gate.open();
  expect(await old).toMatchObject({ canceled: true });
  await succeeds(phone.actions.cancelAiJob(oldId));
  expect(phone.model.aiState).toMatchObject({ busy: true, activeDraft: null });
  expect(session().activeJobId).not.toBeNull();
});

it("pays once when the connection drops under the start, however often", async () => {
  const { service, phone, account, confirm } = await aiDevice();
  await succeeds(phone.actions.runAiCreateMindmap(TOPIC));
  // The service handles each start and only the answer is lost. The second confirmation must lead
  // to the same run, so 5 points are paid once and 95 remain.
  service.traffic.on(START, { drop: "after", times: 3 });
  expect(await confirm()).toMatchObject({ ok: false });
  await succeeds(confirm());
  expect(account.runs.size).toBe(1);
  expect(account.credits).toEqual({ available: 95, held: 0 });
});

it.each([
  ["its progress", /^GET \/v1\/ai\/tasks\//],
  ["its draft", /^GET \/v1\/ai\/drafts\//],
])("takes a task up again, for nothing, when the connection drops under %s", async (_, request) => {
  const { service, phone, account, confirm, session } = await aiDevice();
  service.state.ai.readsUntilDelivery = 1;
  // The task takes exactly the last 5 points. If taking it up again were checked like a new
  // purchase, it would fail for lack of points.
  account.credits.available = 5;
  await succeeds(phone.actions.runAiCreateMindmap(TOPIC));
  service.traffic.on(request, { refuse: { status: 502 } });
  expect(await confirm()).toMatchObject({ ok: false });
  expect(session().pendingQuote?.quote.warnings.join()).toContain("不会重复扣除");

  // By now the quote has run out, and the task has taken the last points.
  await succeeds(phone.actions.refreshAiOverview());
  expect(phone.model.aiState.errorMessage).toContain("502");
  // The clock passes the expiry as well. A quote in doubt is exempt from that check, since its
  // task has already been started.
  vi.setSystemTime(Date.now() + 3_600_000);
  onTestFinished(() => void vi.useRealTimers());
  await succeeds(confirm());
  expect(phone.model.aiState.activeDraft).not.toBeNull();
  expect(account.runs.size).toBe(1);
});

it("finds its task again after a restart, without paying again", async () => {
  const { service, phone, account } = await waitingForTask();
  // The restart loses the wait and the pending quote. The task comes back through the list of
  // recent jobs, and its draft is opened from there without a new confirmation.
  phone.stop();
  service.state.ai.readsUntilDelivery = 0;
  await phone.start();
  await eventually(() =>
    expect(phone.model.aiState.recentJobs).toMatchObject([{ status: "DELIVERED" }]),
  );
  await succeeds(phone.actions.openAiJobDraft(phone.model.aiState.recentJobs[0]?.id ?? ""));
  await succeeds(phone.actions.applyActiveAiDraft());
  expect(account.credits).toEqual({ available: 95, held: 0 });
});

// Each interruption must end the wait and clear the running job, while the session's five handlers
// stay, because the sheets still call them.
it.each<[string, (ai: Setting) => unknown]>([
  ["a sign-out", ({ phone }) => phone.actions.logoutCloud()],
  [
    "an expired sign-in",
    ({ phone, service }) => {
      service.expireSignIn(phone.model.cloudAccount?.accountId ?? "");
      return phone.actions.refreshAiOverview();
    },
  ],
  [
    "a new engine",
    ({ phone }) => {
      phone.page.crash();
      return phone.actions.retry();
    },
  ],
])("stops waiting at %s, and keeps its handlers", async (_, interrupt) => {
  const ai = await waitingForTask();
  await interrupt(ai);
  await ai.waiting;
  expect(ai.phone.model.aiState.busy).toBe(false);
  expect(ai.session().activeJobId).toBeNull();
  expect(Object.keys(ai.session().handlers)).toHaveLength(5);
});

it("still gets its draft when the engine ended while the application was away", async () => {
  const { service, phone, waiting } = await waitingForTask();
  phone.page.crash();
  const restore = createGate();
  // Holds back the restoring of the engine. The draft is downloaded in the meantime, and its
  // preview can follow only when the engine is ready.
  phone.page.intercept = ({ action }) => (action === "restore" ? restore.opened : undefined);
  phone.modules.foreground.setForeground(true);
  service.state.ai.readsUntilDelivery = 0;
  await eventually(() => expect(service.traffic.sent(DRAFT)).toHaveLength(1));
  restore.open();
  await succeeds(waiting);
  expect(phone.model.aiState).toMatchObject({ busy: false, activeDraft: { pricePoints: 5 } });
});

// Opening a draft takes a download, during which the user may move on. The first attempt is
// overtaken by a new map, which must stay open while the draft still becomes active for its own
// map. The second attempt is left alone and opens that map.
it("opens the map of a reopened draft only for who has waited for it", async () => {
  const { service, phone, openMap, draft } = await aiDevice();
  await openMap("预算");
  const { id, rootId: nodeId } = phone.document;
  await draft(
    phone.actions.runAiBranchAction({ nodeId, branchAction: "expand", detail: "concise" }),
  );
  const { jobId } = phone.model.aiState.activeDraft ?? { jobId: "" };
  phone.actions.dismissActiveAiDraft();
  await succeeds(phone.actions.closeDocument());

  const download = holdNext(service, DRAFT);
  const opening = phone.actions.openAiJobDraft(jobId);
  await download.reached();
  await phone.createMap("别的");
  const other = phone.document.id;
  download.release();
  await succeeds(opening);
  expect(phone.document.id).toBe(other);
  expect(phone.model.aiState.activeDraft).toMatchObject({ targetDocumentId: id });

  await succeeds(phone.actions.openAiJobDraft(jobId));
  expect(phone.document.id).toBe(id);
});

it("does not open a draft's map out of the trash", async () => {
  const { phone, openMap, draft } = await aiDevice();
  await openMap("预算");
  const { id, rootId: nodeId } = phone.document;
  await draft(
    phone.actions.runAiBranchAction({ nodeId, branchAction: "expand", detail: "concise" }),
  );
  phone.actions.dismissActiveAiDraft();
  // The draft still exists in the task list, but its map is in the trash. Opening must be refused
  // with a message that names the trash, and no document may open.
  await succeeds(phone.actions.deleteDocument(id));
  expect(
    await phone.actions.openAiJobDraft(phone.model.aiState.recentJobs[0]?.id ?? ""),
  ).toMatchObject({ ok: false, message: expect.stringContaining("回收站") });
  expect(phone.model.document).toBeNull();
});
