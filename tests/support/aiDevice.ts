import type { ActionResult } from "@velmora/model";
import { ANNA, steppedDevice } from "./cloudDevices";
import { serviceForTest } from "./cloudService";
import { succeeds } from "./device";
import { outlineOf } from "./engineClient";

export const START = "POST /v1/ai/tasks";
export const CANCEL = /\/cancel$/;
export const DRAFT = /^GET \/v1\/ai\/drafts\//;
export const RECEIPT = /^PUT \/v1\/ai\/applications\//;
export const PERMIT = /application-permits$/;
export const TOPIC = { topic: "产品发布", purpose: "plan", detail: "concise" } as const;

/** A signed-in device, and a service whose tasks are delivered as they start. */
export async function aiDevice() {
  const service = await serviceForTest();
  service.state.ai.readsUntilDelivery = 0;
  const phone = await steppedDevice(service);
  const account = service.state.ai.of(service.state.accountByEmail(ANNA)?.id ?? "");
  const session = () => phone.modules.aiSession.getMobileAiSessionSnapshot();
  const confirm = () =>
    session().handlers.confirmPendingQuote?.(session().pendingQuote?.quote.id ?? "");

  return {
    service,
    phone,
    /** The service's books of this account. */
    account,
    session,
    confirm,
    outline: () => outlineOf(phone.document),
    receipts: () => [...account.receipts.values()].map(({ kind }) => kind),

    /** Confirms the quote that the operation fetches, and answers the previewed draft. */
    async draft(quoting: Promise<ActionResult> | undefined) {
      await succeeds(quoting);
      // A delivery starts a refresh, which must not cut into what the test does next.
      const refreshed = new Promise((resolve) => phone.core.on("overviewRefreshed", resolve));
      await succeeds(confirm());
      await refreshed;
      const { activeDraft } = phone.model.aiState;
      if (!activeDraft) throw new Error("No draft is active");
      return activeDraft;
    },

    /** Leaves a map 计划 open, with this indented outline below its centre. */
    async openMap(branches: string) {
      await phone.createMap("计划");
      await succeeds(phone.actions.setNodeTitle(phone.document.rootId, "计划"));
      await succeeds(phone.actions.pasteOutlineText(phone.document.rootId, branches));
    },
  };
}
