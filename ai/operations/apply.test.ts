/*
 * Drives the adoption and reverting of AI drafts on a simulated phone against a simulated service,
 * and checks the outline, the model, the stored presentation and the receipts. The tests start
 * from `mapDraft`, `openPlan` or `routeDraft`, all built on `aiDevice`. Failures are staged in the
 * service's traffic, the phone's store and its connection. `receipts()` reads what has reached the
 * service, so a receipt still queued on the phone does not show in it.
 */
import { describe, expect, it } from "vitest";
import { aiDevice, PERMIT, RECEIPT, TOPIC } from "@/tests/support/aiDevice";
import { eventually, holdNext } from "@/tests/support/cloudDevices";
import { succeeds } from "@/tests/support/device";

const APPLIED = "AI 建议已应用，可随时安全撤回本次改动";
/**
 * Written as `outline()` prints a map: a topic's children follow it in brackets, separated by
 * spaces. Here the root has three topics with two children each.
 */
const NEW_MAP =
  "产品发布(目标与范围(期望的结果 衡量的标准) 关键步骤(前期准备 推进执行) 资源与分工(负责人 时间与预算))";

async function mapDraft() {
  const ai = await aiDevice();
  await ai.draft(ai.phone.actions.runAiCreateMindmap(TOPIC));
  return ai;
}

/** 计划, in which 预算 is private. */
async function openPlan() {
  const ai = await aiDevice();
  const { phone } = ai;
  await ai.openMap("设计\n  草图\n  评审\n  预算\n    底价\n开发：前端、后端");
  await succeeds(phone.actions.setNodeStagePrivacy(phone.topic("预算").id, "private"));
  await succeeds(phone.actions.setNodeStagePrivacy(phone.topic("设计").id, "public", "悄悄话"));
  // 底价 has no privacy mark of its own, so its absence shows that privacy passes down from 预算. The
  // search covers the AI traffic so far, so this belongs at the end of a test.
  const expectNothingPrivateSent = () =>
    expect(JSON.stringify(ai.service.traffic.sent(/\/v1\/ai/))).not.toMatch(/预算|底价|悄悄话/);
  return { ...ai, expectNothingPrivateSent };
}

it("makes a map of a topic, and reverts it around manual edits", async () => {
  const { phone, outline, receipts } = await mapDraft();
  expect(phone.model.entries).toHaveLength(1);
  expect(await phone.actions.applyActiveAiDraft()).toMatchObject({ ok: true, message: APPLIED });
  expect(outline()).toBe(NEW_MAP);
  expect(phone.model).toMatchObject({
    canRevertLastAi: true,
    aiState: { activeDraft: null, busy: false },
  });

  // Renaming 负责人 makes it the user's own. The revert takes the other added topics away but keeps
  // this one, and with it its parent 资源与分工.
  await succeeds(phone.actions.setNodeTitle(phone.topic("负责人").id, "小林"));
  await succeeds(phone.actions.revertLastAiApply());
  expect(outline()).toBe("产品发布(资源与分工(小林))");
  expect(receipts()).toEqual(["apply", "revert"]);
  expect(await phone.actions.revertLastAiApply()).toMatchObject({ ok: false });
});

describe("a branch", () => {
  it("takes the chosen groups only, and is reverted signed out", async () => {
    const { phone, draft, session, outline, receipts, expectNothingPrivateSent } = await openPlan();
    const before = outline();
    const input = {
      nodeId: phone.topic("设计").id,
      branchAction: "compress",
      detail: "standard",
    } as const;
    const { groups, warnings } = await draft(
      phone.actions.runAiBranchAction({ ...input, instruction: "无障碍" }),
    );
    // The two are 预算, which is marked, and 底价 below it.
    expect(warnings).toEqual(["已自动排除 2 个私密节点，不会发送给模型。"]);
    // `compress` gives two groups here: one writes the note, the other removes the topics that the
    // note sums up. Removing them without the note would lose their text, hence `dependsOn`.
    const [note = "", removal = ""] = groups.map(({ id }) => id);
    expect(session().branchGroupMeta[removal]).toEqual({ dependsOn: [note], hasRemove: true });

    // Two refusals, each for one missing part: first the group that the removal depends on, then
    // the confirmation, which defaults to false. Neither may touch the map.
    expect(await phone.actions.applyActiveAiDraft([removal], true)).toMatchObject({ ok: false });
    expect(await phone.actions.applyActiveAiDraft([note, removal])).toMatchObject({ ok: false });
    expect(outline()).toBe(before);
    await succeeds(phone.actions.applyActiveAiDraft([note, removal], true));
    // 草图 and 评审 have gone into the note. 预算 and 底价 stay: what was kept from the service is not
    // removed either.
    expect(outline()).toBe("计划(设计(预算(底价)) 开发：前端、后端)");
    expect(phone.topic("设计")).toMatchObject({ note: "- 草图\n- 评审", hasAiData: true });

    await succeeds(phone.actions.pasteOutlineText(input.nodeId, "手写"));
    await succeeds(phone.actions.logoutCloud());
    await succeeds(phone.actions.revertLastAiApply());
    expect(outline()).toBe("计划(设计(草图 评审 预算(底价) 手写) 开发：前端、后端)");
    // With no account at hand a revert queues no receipt, so the service knows of the application
    // alone.
    expect(receipts()).toEqual(["apply"]);
    expectNothingPrivateSent();
  });

  it.each(["expand", "split", "reorganize", "custom"] as const)(
    "is changed by %s after its map was closed, and restored offline",
    async (branchAction) => {
      const { phone, draft, outline, receipts } = await openPlan();
      const before = outline();
      const input = { nodeId: phone.document.rootId, branchAction, detail: "standard" } as const;
      const { jobId } = await draft(phone.actions.runAiBranchAction(input));
      await phone.createMap("别的");
      await succeeds(phone.actions.openAiJobDraft(jobId));
      await succeeds(phone.actions.applyActiveAiDraft());
      expect(outline()).not.toBe(before);

      phone.modules.online.setOnline(false);
      await succeeds(phone.actions.revertLastAiApply());
      // Equality with `before` also shows that the plan, not 别的, is the open map at the end.
      expect(outline()).toBe(before);
      expect(receipts()[0]).toBe("apply");
    },
  );

  it("is not changed once its map is read-only, even from another map", async () => {
    const { service, phone, draft } = await openPlan();
    const { id, rootId: nodeId } = phone.document;
    await draft(
      phone.actions.runAiBranchAction({ nodeId, branchAction: "expand", detail: "standard" }),
    );
    await phone.createMap("别的");
    const entries = phone.model.entries.map((entry) =>
      entry.id === id ? { ...entry, cloudRole: "viewer" as const } : entry,
    );
    // Lowers the role in the list of maps alone. The plan is not the open map, so `isReadOnly` has
    // to find the role in its entry.
    phone.core.setModel({ entries });
    expect(await phone.actions.applyActiveAiDraft()).toMatchObject({ ok: false });
    expect(service.traffic.sent(PERMIT)).toEqual([]);
  });

  it("below a private topic is never sent", async () => {
    const { phone, expectNothingPrivateSent } = await openPlan();
    const input = {
      nodeId: phone.topic("底价").id,
      branchAction: "expand",
      detail: "standard",
    } as const;
    expect(await phone.actions.runAiBranchAction(input)).toEqual({
      ok: false,
      message: "当前分支设为私密，无法直接发送给云端 AI；请改为公开或选择其他分支。",
    });
    expectNothingPrivateSent();
  });
});

describe("a presentation", () => {
  async function routeDraft() {
    const ai = await openPlan();
    const { actions } = ai.phone;
    const sheetId = ai.phone.document.activeSheetId;
    const stage = async () => (await succeeds(actions.openOrCreateStage({ sheetId }))).stage;
    await stage();
    await succeeds(actions.applyStageCommand({ type: "route.create", name: "我的" }));
    await ai.draft(
      actions.runAiCreatePresentation({ goal: "汇报", audience: "团队", targetMinutes: 8 }),
    );
    // Leaves out the first route, which is there before 我的 is created, so that the names begin
    // with 我的.
    const routes = async () => (await stage()).routes?.map(({ name }) => name).slice(1);
    return { ...ai, sheetId, stage, routes };
  }

  it("gains a route, which a revert takes from its own sheet", async () => {
    const { phone, sheetId, stage, expectNothingPrivateSent } = await routeDraft();
    const { scenes } = await stage();
    await succeeds(phone.actions.applyActiveAiDraft());
    expect((await stage()).routes?.at(-1)).toMatchObject({
      name: "汇报",
      audience: "团队",
      targetMinutes: 8,
    });

    await succeeds(phone.actions.applyStageCommand({ type: "route.create", name: "后来的" }));
    // Counted with the draft's route in place. That route brought four scenes, so `later - 4` must
    // remain after the revert.
    const later = (await stage()).scenes.length;
    // Makes another sheet the active one. The revert must take its sheet from the record of the
    // application, and the check below shows that nothing was stored for the new sheet.
    await succeeds(phone.actions.createSheet());
    await succeeds(phone.actions.revertLastAiApply());
    const { id, activeSheetId } = phone.document;
    expect(await phone.modules.storage.loadSavedStageAsync(id, activeSheetId)).toBeNull();

    await phone.restart();
    await succeeds(phone.actions.openDocument(id));
    const restored = (await succeeds(phone.actions.openOrCreateStage({ sheetId }))).stage;
    expect(restored.routes?.map(({ name }) => name).slice(1)).toEqual(["我的", "后来的"]);
    expect(restored.scenes).toHaveLength(later - 4);
    expect(restored.scenes.slice(0, scenes.length)).toEqual(scenes);
    expectNothingPrivateSent();
  });

  it("that cannot be stored is reported, and can be applied again from its task", async () => {
    const { phone, routes } = await routeDraft();
    // Taken before applying, because the draft is dismissed even when its presentation could not
    // be stored.
    const jobId = phone.model.aiState.activeDraft?.jobId ?? "";
    // Fails the writes of the presentation alone. The document's own write goes through, so the
    // engine's change stands.
    phone.store.failWhen = ({ kind, keys }) => kind === "write" && keys.join().includes(":stage:");
    expect(await phone.actions.applyActiveAiDraft()).toMatchObject({ ok: false });
    phone.store.failWhen = undefined;
    await succeeds(phone.actions.openAiJobDraft(jobId));
    await succeeds(phone.actions.applyActiveAiDraft());
    expect(await routes()).toEqual(["我的", "汇报"]);
  });

  it("is not written over when it cannot be read", async () => {
    const { phone, routes } = await routeDraft();
    // The stored presentation is read before the engine is called. A failed read therefore ends
    // the attempt with nothing changed and the draft still active, and the second try needs no
    // reopening.
    phone.store.failWhen = ({ kind, keys }) => kind === "read" && keys.join().includes(":stage:");
    expect(await phone.actions.applyActiveAiDraft()).toMatchObject({ ok: false });
    phone.store.failWhen = undefined;
    await succeeds(phone.actions.applyActiveAiDraft());
    expect(await routes()).toEqual(["我的", "汇报"]);
  });
});

it("changes nothing under a permit for another plan", async () => {
  const { service, phone } = await mapDraft();
  service.traffic.on(PERMIT, { garble: (permit) => ({ ...permit, planHash: "other" }) });
  const message = "采纳计划已变化，采纳许可已失效，请重试。";
  expect(await phone.actions.applyActiveAiDraft()).toEqual({ ok: false, message });
  expect(phone.model.entries).toHaveLength(1);
  await succeeds(phone.actions.applyActiveAiDraft());
});

it("reports a refused application as failed, also when it was stopped meanwhile", async () => {
  const { service, phone } = await mapDraft();
  const permit = holdNext(service, PERMIT);
  const applying = phone.actions.applyActiveAiDraft();
  await permit.reached();
  service.expireSignIn(phone.model.cloudAccount?.accountId ?? "");
  await phone.actions.refreshAiOverview();
  permit.release();
  // `whileBusy` would answer a stopped run with `canceled`, whose `ok` is true. The inner catch in
  // `applyActiveAiDraft` comes first, so the user learns that the draft was not applied.
  expect(await applying).toMatchObject({ ok: false });
  expect(phone.model.aiState.activeDraft).not.toBeNull();
});

it("leaves the user where they went while the permit was on its way", async () => {
  const { service, phone } = await mapDraft();
  const permit = holdNext(service, PERMIT);
  const applying = phone.actions.applyActiveAiDraft();
  await permit.reached();
  // The permit is granted, but by then `followUser` sees another open map, and `beforeChange`
  // throws before the engine is called.
  await phone.createMap("别的");
  const { id } = phone.document;
  permit.release();
  expect(await applying).toMatchObject({ ok: false });
  expect(phone.document.id).toBe(id);
  await succeeds(phone.actions.applyActiveAiDraft());
});

it("counts a change as made when only its write failed", async () => {
  const { phone, outline, receipts } = await mapDraft();
  // The engine's change succeeds and its write does not. `sendToEngine` then finds the receipt in
  // the unsaved reply and passes the error on as trouble, which ends up in the message of a
  // successful result.
  phone.store.failWhen = ({ kind, keys }) => kind === "write" && keys.join().includes("records");
  const { message } = await succeeds(phone.actions.applyActiveAiDraft());
  expect(message).toContain(phone.model.saveError);
  expect(phone.model).toMatchObject({
    saveState: "error",
    canRevertLastAi: true,
    aiState: { activeDraft: null },
  });
  expect(receipts()).toEqual(["apply"]);
  expect(await phone.actions.revertLastAiApply()).toMatchObject({ ok: false });

  phone.store.failWhen = undefined;
  await succeeds(phone.actions.retry());
  expect(outline()).toBe(NEW_MAP);
  await succeeds(phone.actions.revertLastAiApply());
  expect(outline()).toBe("产品发布");
});

it.each(["a restart", "the connection returns"])(
  "sends waiting receipts once, after %s",
  async (when) => {
    const { service, phone, receipts } = await mapDraft();
    // Receipts get lost on the way, without limit, until `mend` is called.
    const mend = service.traffic.on(RECEIPT, { drop: "before", times: Number.POSITIVE_INFINITY });
    const { message } = await succeeds(phone.actions.applyActiveAiDraft());
    expect(message).toBe(`${APPLIED}（云端采纳凭证已入队，将在联网后自动补传）`);
    phone.modules.online.setOnline(false);
    await succeeds(phone.actions.revertLastAiApply());
    expect(receipts()).toEqual([]);

    mend();
    // Forgets the lost attempts, so that the count at the end covers the deliveries alone.
    service.traffic.reset();
    if (when === "a restart") await phone.restart();
    else phone.modules.online.setOnline(true);
    // Waiting for the stored queue to vanish, not just for the requests, also shows that delivered
    // receipts are removed.
    await eventually(() =>
      expect([...phone.store.entries.keys()].join()).not.toContain("receipts"),
    );
    expect(receipts()).toEqual(["apply", "revert"]);
    expect(service.traffic.sent(RECEIPT)).toHaveLength(2);
  },
);
