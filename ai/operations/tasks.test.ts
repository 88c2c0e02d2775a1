import { expect, it, onTestFinished, vi } from "vitest";
import { aiDevice, START, TOPIC } from "@/tests/support/aiDevice";
import { BEN, eventually, holdNext, signIn } from "@/tests/support/cloudDevices";
import { succeeds } from "@/tests/support/device";
import { createGate } from "@/tests/support/gate";

type Setting = Awaited<ReturnType<typeof aiDevice>>;

/** A device that waits for a task which does not end by itself. */
async function waitingForTask() {
  const ai = await aiDevice();
  ai.service.state.ai.readsUntilDelivery = Number.POSITIVE_INFINITY;
  await succeeds(ai.phone.actions.runAiCreateMindmap(TOPIC));
  const waiting = ai.confirm();
  await eventually(() => expect(ai.session().activeJobId).not.toBeNull());
  return { ...ai, waiting };
}

it("holds the price while it follows a task, and spends it on delivery", async () => {
  const { service, phone, account, waiting, session } = await waitingForTask();
  expect(account.credits).toEqual({ available: 95, held: 5 });
  expect(phone.model.aiState).toMatchObject({
    busy: true,
    statusMessage: expect.stringMatching(/^正在生成：/),
  });

  service.state.ai.readsUntilDelivery = 0;
  expect(await waiting).toEqual({ ok: true });
  expect(phone.model.aiState).toMatchObject({ busy: false, activeDraft: { pricePoints: 5 } });
  expect(session()).toMatchObject({ pendingQuote: null, activeJobId: null });
  await eventually(() =>
    expect(phone.model.aiState).toMatchObject({ availableCredits: 95, heldCredits: 0 }),
  );
});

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
      vi.setSystemTime(Date.now() + 3_600_000);
      onTestFinished(() => void vi.useRealTimers());
    },
  ],
  [
    "可用点数不足，本次任务尚未启动。",
    ({ phone, account }) => {
      account.credits.available = 3;
      return phone.actions.refreshAiOverview();
    },
  ],
])("starts nothing and answers %s", async (message, interfere) => {
  const ai = await aiDevice();
  await succeeds(ai.phone.actions.runAiCreateMindmap(TOPIC));
  const quoteId = ai.session().pendingQuote?.quote.id ?? "";
  await interfere(ai);
  expect(await ai.session().handlers.confirmPendingQuote?.(quoteId)).toEqual({
    ok: false,
    message,
  });
  expect(ai.service.traffic.sent(START)).toEqual([]);
});

it("shows why a task failed, and pays nothing for it", async () => {
  const { service, phone, account, confirm } = await aiDevice();
  service.state.ai.failure = "模型繁忙，未扣除积分。";
  await succeeds(phone.actions.runAiCreateMindmap(TOPIC));
  const errorMessage = "模型繁忙，未扣除点数。";
  expect(await confirm()).toEqual({ ok: false, message: errorMessage });
  expect(phone.model.aiState).toMatchObject({ busy: false, errorMessage });
  expect(account.credits).toEqual({ available: 100, held: 0 });
});

it("cancels the task that it stops waiting for", async () => {
  const { phone, account, session, waiting } = await waitingForTask();
  await succeeds(session().handlers.cancelRunningPoll?.());
  expect(await waiting).toMatchObject({ ok: true, canceled: true });
  expect(phone.model.aiState).toMatchObject({ busy: false, recentJobs: [{ status: "CANCELED" }] });
  expect(account.credits).toEqual({ available: 100, held: 0 });
});

it("cancels a task whose start is answered after the stop", async () => {
  const { service, phone, account, session, confirm } = await aiDevice();
  service.state.ai.readsUntilDelivery = Number.POSITIVE_INFINITY;
  await succeeds(phone.actions.runAiCreateMindmap(TOPIC));
  const start = holdNext(service, START);
  const waiting = confirm();
  await start.reached();
  expect(await session().handlers.cancelRunningPoll?.()).toMatchObject({
    message: "已停止当前 AI 任务。",
  });
  expect(await waiting).toMatchObject({ canceled: true });

  start.release();
  await eventually(() => expect([...account.runs.values()][0]?.task.status).toBe("CANCELED"));
  expect(account.credits).toEqual({ available: 100, held: 0 });
});

it("lets stopped work touch nothing of newer work", async () => {
  const { service, phone, session, confirm } = await aiDevice();
  await succeeds(phone.actions.runAiCreateMindmap(TOPIC));
  const gate = createGate();
  phone.page.intercept = ({ action }) => (action === "previewAiDraft" ? gate.opened : undefined);
  const old = confirm();
  await eventually(() => expect(phone.page.sent("previewAiDraft")).toHaveLength(1));
  const oldId = session().activeJobId ?? "";
  await session().handlers.cancelRunningPoll?.();

  service.state.ai.readsUntilDelivery = Number.POSITIVE_INFINITY;
  await succeeds(phone.actions.runAiCreateMindmap(TOPIC));
  void confirm();
  await eventually(() => expect(session().activeJobId).not.toBeNull());
  gate.open();
  expect(await old).toMatchObject({ canceled: true });
  await succeeds(phone.actions.cancelAiJob(oldId));
  expect(phone.model.aiState).toMatchObject({ busy: true, activeDraft: null });
  expect(session().activeJobId).not.toBeNull();
});

it("pays once when the connection drops under the start, however often", async () => {
  const { service, phone, account, confirm } = await aiDevice();
  await succeeds(phone.actions.runAiCreateMindmap(TOPIC));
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
  account.credits.available = 5;
  await succeeds(phone.actions.runAiCreateMindmap(TOPIC));
  service.traffic.on(request, { refuse: { status: 502 } });
  expect(await confirm()).toMatchObject({ ok: false });
  expect(session().pendingQuote?.quote.warnings.join()).toContain("不会重复扣除");

  // By now the quote has run out, and the task has taken the last points.
  await succeeds(phone.actions.refreshAiOverview());
  vi.setSystemTime(Date.now() + 3_600_000);
  onTestFinished(() => void vi.useRealTimers());
  await succeeds(confirm());
  expect(phone.model.aiState.activeDraft).not.toBeNull();
  expect(account.runs.size).toBe(1);
});

it("finds its task again after a restart, without paying again", async () => {
  const { service, phone, account } = await waitingForTask();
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
  expect(Object.keys(ai.session().handlers)).toHaveLength(4);
});
