// The stand-in shares its schemas with the client, so what a real service gets is spelt out here.
import { createHash } from "node:crypto";
import { expect, it } from "vitest";
import { aiDevice } from "@/tests/support/aiDevice";
import { succeeds } from "@/tests/support/device";

// One branch expansion with a reference file is run through to the applied draft. The POST and PUT
// requests under /v1/ai/ are then compared as one ordered list, so an extra, missing or reordered
// request fails the test. Reads are not part of the list.
it("sends exactly these requests on the way from a reference file to a receipt", async () => {
  const { service, phone, account, draft, openMap } = await aiDevice();
  await openMap("设计");
  const { id: documentId, activeSheetId: sheetId } = phone.document;
  const nodeId = phone.topic("设计").id;
  // Each oddity tests normalization: the name loses its spaces, the empty type leaves the ending
  // to decide on markdown, and the byte order mark is gone from the text that is sent.
  const sources = [{ name: " 要点.md ", mimeType: "", text: "\uFEFF# 渠道\n线下活动" }];
  const { draftId, planHash } = await draft(
    phone.actions.runAiBranchAction({ nodeId, branchAction: "expand", detail: "concise", sources }),
  );
  await succeeds(phone.actions.applyActiveAiDraft());

  // These ids come into being during the run, so they are read back from the service's account
  // before the expected requests are built.
  const [quoteId] = account.quotes.keys();
  const [permitId] = account.permits.keys();
  const [source] = Array.from(account.sources.values(), (parsed) => parsed.source);
  const deviceId = expect.stringMatching(/^mobile-[0-9a-f]{16}$/);
  // The idempotency key follows from the quote id alone: "ik-" and the first 40 of the digest's 64
  // hex digits. Starting the same quote again would thus repeat the key.
  const digest = createHash("sha256").update(`velmora-ai-task-start:v1:${quoteId}`).digest("hex");
  const sent = service.traffic.sent(/^(POST|PUT) \/v1\/ai\//);
  for (const { headers } of sent) expect(headers.authorization).toMatch(/^Bearer \S+$/);
  expect(sent.map(({ line, body }) => [line, body])).toEqual([
    [
      "POST /v1/ai/source-operations",
      {
        operationId: expect.stringMatching(/^[0-9a-f]{8}-[0-9a-f]{4}-4/),
        input: { kind: "markdown", name: "要点.md", text: "# 渠道\n线下活动" },
      },
    ],
    [
      "POST /v1/ai/quotes",
      {
        taskType: "branch",
        deviceId,
        topic: "设计",
        source: {
          sourceVersionId: source?.id,
          blockIds: source?.blocks.map(({ id }) => id),
          acknowledgePartial: false,
        },
        context: {
          documentId,
          sheetId,
          rootNodeId: nodeId,
          cloudDocument: expect.any(Boolean),
          privateExcludedCount: 0,
          nodes: [{ id: nodeId, parentId: null, title: "设计", note: "" }],
        },
        parameters: {
          purpose: "understand",
          detail: "concise",
          allowSuggestions: true,
          instruction: "",
          branchAction: "expand",
          audience: "",
          targetMinutes: 5,
          goal: "",
        },
      },
    ],
    ["POST /v1/ai/tasks", { quoteId, idempotencyKey: `ik-${digest.slice(0, 40)}` }],
    [
      `POST /v1/ai/drafts/${draftId}/application-permits`,
      { deviceId, targetDocumentId: documentId, planHash },
    ],
    [`PUT /v1/ai/applications/${permitId}`, expect.objectContaining({ id: permitId, planHash })],
  ]);
});
