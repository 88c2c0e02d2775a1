/*
 * Serves the AI endpoints under /v1/ai, from source uploads and quotes to tasks, drafts, permits
 * and receipts. Handlers turn the bearer token into the caller's AiAccount and look ids up in that
 * account's own maps, so an id that is not there is answered with 404. A quote is the start of a
 * task; a draft gets a permit, and a receipt that names the permit closes the exchange.
 */
import { createHash } from "node:crypto";
import { type AiReceipt, AiReceiptSchema } from "@velmora/format";
import type { Context } from "hono";
import * as v from "valibot";
import { parseSource, SourceInputSchema } from "../ai/parseSource";
import { type AiAccount, quoteRequestEntries } from "../ai/state";
import { cancelTask, createQuote, readTask, startTask } from "../ai/tasks";
import { bodyOf, found, Refusal, type Service, signedIn } from "../http";
import { newId, timeIn } from "../state";

const PERMIT_LIFE_MS = 300_000;
/**
 * A receipt has to repeat these values exactly as the permit was issued with them.
 */
const BOUND_FIELDS = ["draftId", "deviceId", "targetDocumentId", "planHash"] as const;

/** A receipt may come long after its permit ran out: the device can have been offline. */
function takeReceipt(account: AiAccount, receipt: AiReceipt): void {
  const permit = found(account.permits.get(receipt.applicationId), "找不到对应的采纳许可。");
  if (BOUND_FIELDS.some((field) => permit[field] !== receipt[field])) {
    throw new Refusal(422, "RECEIPT_MISMATCH", "采纳凭证与许可不一致。");
  }
  // Receipts are stored under their own id, so a revert passes only once a receipt whose id equals
  // the applicationId has arrived.
  if (receipt.kind === "revert" && !account.receipts.has(receipt.applicationId)) {
    throw new Refusal(409, "APPLICATION_DEPENDENCY", "尚未收到被撤回的采纳记录。");
  }
  // The first receipt under an id stays. Sending it again succeeds and changes nothing, so a
  // client can repeat it after a lost answer.
  if (!account.receipts.has(receipt.id)) account.receipts.set(receipt.id, receipt);
}

export function aiRoutes({ app: root, state }: Service): void {
  const app = root.basePath("/v1/ai");
  const { ai } = state;
  const accountOf = (c: Context) => ai.of(signedIn(c, state).account.id);
  const idIn = (c: Context) => c.req.param("id") ?? "";
  const runIn = (c: Context) => found(accountOf(c).runs.get(idIn(c)), "找不到这个 AI 任务。");
  const draftIn = (c: Context) => found(accountOf(c).drafts.get(idIn(c)), "找不到这份 AI 草稿。");
  const sourceIn = (c: Context) => found(accountOf(c).sources.get(idIn(c)), "找不到这份资料。");

  app.get("/capabilities", (c) => {
    signedIn(c, state);
    return c.json({ enabled: true, visionEnabled: ai.visionEnabled });
  });

  app.get("/credits", (c) => c.json(accountOf(c).credits));

  app.post("/source-operations", async (c) => {
    const { operations, sources } = accountOf(c);
    const body = await bodyOf(c, { operationId: v.string(), input: SourceInputSchema });
    // Tells a retry of the same upload from an operationId that is used again for other input.
    const digest = createHash("sha256").update(JSON.stringify(body.input)).digest("hex");
    let operation = operations.get(body.operationId);
    // Input is parsed once per operationId, and a retry gets the stored source with the same id.
    // If parsing throws, nothing is stored and the id stays free.
    if (!operation) {
      const parsed = parseSource(body.input);
      operation = { digest, source: parsed.source };
      sources.set(parsed.source.id, parsed);
      operations.set(body.operationId, operation);
    }
    if (operation.digest !== digest) {
      throw new Refusal(409, "OPERATION_CONFLICT", "这次上传的标识已用于另一份资料，请重试。");
    }
    return c.json({ status: "completed", source: operation.source });
  });

  app.get("/source-operations", (c) => {
    const operation = accountOf(c).operations.get(c.req.query("operationId") ?? "");
    return c.json({ status: "completed", source: found(operation, "找不到这次上传。").source });
  });

  app.get("/sources/:id", (c) => c.json(sourceIn(c).source));

  app.get("/sources/:id/images/:imageId", (c) => {
    const image = found(sourceIn(c).images.get(c.req.param("imageId")), "原图已清理。");
    return c.body(image.bytes, 200, { "content-type": image.mimeType });
  });

  app.post("/quotes", async (c) =>
    c.json(createQuote(accountOf(c), await bodyOf(c, quoteRequestEntries)), 201),
  );

  app.post("/tasks", async (c) => {
    const account = accountOf(c);
    const body = await bodyOf(c, { quoteId: v.string(), idempotencyKey: v.string() });
    return c.json(readTask(ai, account, startTask(account, body.quoteId, body.idempotencyKey)));
  });

  app.get("/tasks", (c) => {
    const account = accountOf(c);
    // A Map keeps the order of insertion, so reversing a copy puts the run added last first.
    const newestFirst = [...account.runs.values()].reverse();
    return c.json({ items: newestFirst.map((run) => readTask(ai, account, run)) });
  });

  app.get("/tasks/:id", (c) => c.json(readTask(ai, accountOf(c), runIn(c))));

  app.post("/tasks/:id/cancel", (c) => c.json(cancelTask(accountOf(c), runIn(c))));

  app.get("/drafts/:id", (c) => c.json(draftIn(c)));

  app.post("/drafts/:id/application-permits", async (c) => {
    // Called for its refusal: a draft that the account does not have ends the request before the
    // body is read.
    draftIn(c);
    const text = v.string();
    const plan = await bodyOf(c, { deviceId: text, targetDocumentId: text, planHash: text });
    const expiresAt = timeIn(PERMIT_LIFE_MS);
    // The plan is spread first because the loose body schema lets extra fields through: an id,
    // draftId or expiresAt sent by the client is overwritten here.
    const permit = { ...plan, id: newId("permit"), draftId: idIn(c), expiresAt };
    accountOf(c).permits.set(permit.id, permit);
    return c.json(permit, 201);
  });

  app.put("/applications/:id", async (c) => {
    const account = accountOf(c);
    // The literal takes the place of the schema's own id entry, so a body whose id differs from
    // the path is refused with 400.
    takeReceipt(account, await bodyOf(c, { ...AiReceiptSchema.entries, id: v.literal(idIn(c)) }));
    return c.json({ id: idIn(c) });
  });
}
