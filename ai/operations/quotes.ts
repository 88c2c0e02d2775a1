/*
 * Prices a request for a mind map, a branch expansion or a presentation, and leaves the quote in
 * the session for the user to confirm. The operations share `quoting`: it checks the account and
 * the connection, lets the operation check its own input, and then describes the subject, resolves
 * a source file and finds a quote as one piece of busy work. Confirmation later reads
 * `pendingQuote` from the session and the account scope from `ai.quoteScope`, so both are set
 * together at the end.
 */
import {
  type AiContext,
  type AiTaskType,
  type EngineDocument,
  ownValue,
  PRIVATE_SCOPE_PREFIX,
} from "@velmora/format";
import { stripInlineMarkdownText } from "@velmora/markdown";
import {
  type AiActions,
  type AiSourceFile,
  type CloudAccount,
  type Core,
  failure,
  type Outcome,
} from "@velmora/model";
import { buildAccountScopeKey, matchesAccountBinding } from "@/cloud/sync/metadata";
import {
  type AiQuoteParameters,
  type QuotedRequest,
  quoteAiTask,
  quoteParameters,
} from "../service/client";
import { getOrCreateAiDeviceId } from "../service/ids";
import { updateMobileAiSession } from "../session";
import { type AiRuntime, SIGN_IN_AGAIN } from "./AiRuntime";
import { resolveAiSourceAttachment } from "./attachments";

/**
 * `purpose` completes the sign-in refusal, `status` shows while the quote is fetched, and `verb`
 * ends the quote message and also opens the progress line of the running task.
 */
export const TASK_WORDING = {
  mindmap: { verb: "生成", purpose: "生成脑图", status: "正在评估点数报价…" },
  branch: { verb: "推演", purpose: "扩展分支", status: "正在提取当前分支上下文并评估点数…" },
  presentation: { verb: "编排", purpose: "编排演说", status: "正在提取公开导图结构与演说目标…" },
};

const CONTEXT_REFUSALS = {
  branch: {
    isPrivate: "当前分支设为私密，无法直接发送给云端 AI；请改为公开或选择其他分支。",
    unreadable: "无法读取分支上下文。",
  },
  presentation: {
    isPrivate: "所选分支设为私有，无法直接发送给云端 AI；请改为公开或选择其他分支。",
    unreadable: "无法读取当前导图上下文。",
  },
};

interface Subject {
  topic: string;
  context?: AiContext;
  nodeId?: string;
}

/**
 * `describe` is a callback because the context needs the account and is built only once the busy
 * work has begun.
 */
type Ask = (
  input: Partial<AiQuoteParameters> & { sources?: AiSourceFile[] },
  describe: (account: CloudAccount) => Promise<Subject>,
) => Outcome;

/** Of the topic's branch, or without a topic of the whole sheet for a presentation. */
async function contextOf(
  core: Core,
  account: CloudAccount,
  { id }: EngineDocument,
  nodeId?: string,
) {
  const { syncMarks, cloudRows } = core.sync;
  const isListed = cloudRows.some((row) => row.id === id);
  const { extras, message = "" } = await core.requestEngine("buildAiContext", {
    ...(nodeId === undefined ? { taskType: "presentation" } : { nodeId }),
    cloudDocument: matchesAccountBinding(ownValue(syncMarks, id), account, isListed),
    excludePrivate: true,
  });
  if (extras?.aiContext) return extras.aiContext;
  const refusals = CONTEXT_REFUSALS[nodeId === undefined ? "presentation" : "branch"];
  // The prefix marks a refusal over private content and is cut off before the rest is shown. If
  // only blanks remain, `isPrivate` stands in. Other messages are thrown unchanged, and an empty
  // one becomes `unreadable`.
  if (!message.startsWith(PRIVATE_SCOPE_PREFIX)) throw new Error(message || refusals.unreadable);
  throw new Error(message.slice(PRIVATE_SCOPE_PREFIX.length).trim() || refusals.isPrivate);
}

/** A file counts by its content, since each upload gives it another id. */
function requestKeyOf(account: CloudAccount, quoted: QuotedRequest, topic: string, file?: string) {
  // The nodes are part of the key, so renaming a topic inside the branch makes another request,
  // and renaming it back makes the first one again.
  const { taskType, context, parameters } = quoted;
  const place = context && [context.documentId, context.sheetId, context.nodes];
  return JSON.stringify([buildAccountScopeKey(account), taskType, topic, parameters, file, place]);
}

/** Checks the sign-in and the connection, then lets `proceed` check its input and ask. */
function quoting(ai: AiRuntime, taskType: AiTaskType, proceed: (ask: Ask) => Outcome): Outcome {
  const { verb, purpose, status } = TASK_WORDING[taskType];
  const refusals = {
    signedOut: `使用 AI ${purpose}需要先登录云账户。`,
    expired: SIGN_IN_AGAIN,
    offline: "当前离线，联网后才能获取 AI 报价。",
  };
  return ai.whenOnline(refusals, (account) =>
    proceed((input, describe) =>
      ai.whileBusy(account, status, async (work) => {
        const { entries } = ai.core.latestModel;
        const { topic, context = null, nodeId } = await describe(account);
        const deviceId = await getOrCreateAiDeviceId();
        // A stop during the steps above ends the work before the source file is resolved.
        work.throwIfStopped();
        const { range: source = null, attachment } =
          (await resolveAiSourceAttachment(ai, account, input.sources)) ?? {};
        const quoted = { taskType, context, parameters: quoteParameters(input) };
        const requestKey = requestKeyOf(account, quoted, topic, attachment?.fingerprint);
        // A quote in doubt may already have a paid task behind it. Offering it again for an equal
        // request keeps the user from paying twice.
        const quote =
          ai.quotesInDoubt.offerFor(requestKey) ??
          (await quoteAiTask(account, { ...quoted, deviceId, topic, source }, work.signal));
        // Stopped work must not go on to the session, where it would replace the pending quote of
        // a newer request.
        work.throwIfStopped();

        ai.quoteScope = buildAccountScopeKey(account);
        updateMobileAiSession({
          pendingQuote: {
            ...quoted,
            quote,
            requestKey,
            attachment,
            mapModifiedAt: entries.find(({ id }) => id === context?.documentId)?.modifiedAt,
            topicSummary: topic,
            sourceName: input.sources?.[0]?.name ?? null,
            privateExcludedCount: context?.privateExcludedCount ?? 0,
            nodeId,
          },
        });
        const message = `已获取报价（预计消耗 ${quote.pricePoints} 点），请确认后再开始${verb}。`;
        return { ok: true, message };
      }),
    ),
  );
}

export function createQuoteOperations(ai: AiRuntime) {
  const { core } = ai;
  const withDocument = async (body: (document: EngineDocument) => Outcome): Outcome => {
    const { document } = core.latestModel;
    return document ? body(document) : failure("请先打开一份脑图文档。");
  };

  return {
    runAiCreateMindmap: (input) =>
      quoting(ai, "mindmap", async (ask) => {
        // Input of blanks only trims to nothing and is refused before a quote is requested.
        const topic = input.topic.trim();
        return topic
          ? ask(input, async () => ({ topic }))
          : failure("请先输入想梳理的主题或问题。");
      }),

    runAiBranchAction: ({ nodeId, ...input }) =>
      quoting(ai, "branch", (ask) =>
        withDocument((document) =>
          ask(input, async (account) => {
            const context = await contextOf(core, account, document, nodeId);
            const topic =
              stripInlineMarkdownText(context.nodes[0]?.title ?? "") ||
              document.title ||
              "分支梳理";
            return { topic, context, nodeId };
          }),
        ),
      ),

    // `purpose` follows the spread, so it overrides one in the input. Without a node id,
    // `contextOf` asks for the presentation context instead of a branch.
    runAiCreatePresentation: (input) =>
      quoting(ai, "presentation", (ask) =>
        withDocument((document) =>
          ask({ ...input, purpose: "explain" }, async (account) => ({
            topic: input.goal?.trim() || document.title || "结构化演说",
            context: await contextOf(core, account, document),
          })),
        ),
      ),
  } satisfies Partial<AiActions>;
}
