/*
 * Carries a live presentation between its presenter and its audience: the published content, the
 * session's current step, and the questions and votes beside it. Reads go through fetchJson,
 * writes through post, which turns tokens into headers, and schemas check what comes back.
 * Questions and votes share one set of calls, built by recordsOf. Nothing is remembered between
 * calls, so a caller that wants the current state has to ask again.
 */
import { Flag, JsonObject, orAbsent, type PublishedStage, readAs, readEach } from "@velmora/format";
import * as v from "valibot";
import { expectAnswer, fetchJson, memberOf, onStatus } from "../answers";
import { CloudSyncError, hasHttpStatus } from "../errors";
import { jsonRequest, path } from "../transport";
import { type StageAuthTokens, stageHeaders } from "./credentials";
import { safeNormalizeStageApiBase, stagePublicationUrl } from "./links";

// The traffic of a running cast. Its base may come from a link, so no call here knows the account:
// credentials go out only where the caller hands them in.

/** One step of a live presentation, sent by the presenter or by a phone remote. */
export interface StageControl {
  publicationId: string;
  presenterId: string;
  controlEpoch: number;
  sequence: number;
  routeId: string;
  sceneId: string;
  step: number;
  transition: string;
  intent: "show" | "republish" | "arm-remote" | "handover" | "remote";
  remoteToken?: string | null;
  nextPresenterId?: string;
  blackout: boolean;
}

/**
 * A value of another type reads as an empty string, so one bad field does not cost the whole
 * record. An id can therefore be empty too.
 */
const text = v.fallback(v.string(), "");

/**
 * looseObject keeps members that are not named here, where v.object would drop them.
 */
export const StageSessionSchema = v.pipe(
  JsonObject,
  v.looseObject({
    controlEpoch: orAbsent(v.number()),
    sequence: orAbsent(v.number()),
    sceneId: orAbsent(v.string()),
    step: orAbsent(v.number()),
    blackout: orAbsent(v.boolean()),
    presenterId: orAbsent(v.string()),
    routeId: orAbsent(v.string()),
  }),
);

export const StageQuestionSchema = v.pipe(
  JsonObject,
  // "open" or "taken". A question in any other state is listed, but cannot be taken.
  v.looseObject({ id: text, text, status: text }),
);

/**
 * The array fallbacks are functions so that each failed read gets an empty array of its own, not
 * one shared between votes. A bad count becomes 0 and keeps its place: [3, "x", 2] reads as [3, 0,
 * 2], so later positions do not shift. The lengths of options and counts are not compared.
 */
export const StageVoteSchema = v.pipe(
  JsonObject,
  v.looseObject({
    id: text,
    prompt: text,
    options: v.fallback(v.array(text), () => []),
    counts: v.fallback(v.array(v.fallback(v.number(), 0)), () => []),
    closed: Flag,
  }),
);

/** Where a live presentation stands. */
export type StageSession = v.InferOutput<typeof StageSessionSchema>;
export type StageQuestion = v.InferOutput<typeof StageQuestionSchema>;
export type StageVote = v.InferOutput<typeof StageVoteSchema>;

const CAST_ENDED = [404, 410];

/**
 * Holds as well for the error that explainEndedCast throws, because that one keeps the status.
 */
export const isCastEnded = (failure: unknown) => hasHttpStatus(failure, CAST_ENDED);

/**
 * Rewords the failure only for an ended cast and passes any other on unchanged. As it returns
 * never, a catch with it leaves the type of the answer as it was.
 */
function explainEndedCast(failure: unknown): never {
  // isCastEnded already implies the instanceof; it is repeated so that the compiler lets
  // failure.status be read below.
  if (!(failure instanceof CloudSyncError && isCastEnded(failure))) throw failure;
  throw new CloudSyncError("找不到这次演说，或投屏已被主讲结束。", {
    kind: "permanent",
    status: failure.status,
    source: "http",
  });
}

export function stageSessionUrl(apiBase: string, publicationId: string): string {
  return safeNormalizeStageApiBase(apiBase) + path`/v0/stage/sessions/${publicationId}`;
}

const post = (url: string, body: object | undefined, tokens?: StageAuthTokens) =>
  fetchJson(url, jsonRequest("POST", stageHeaders(tokens), body));

export async function fetchStagePublication(
  apiBase: string,
  publicationId: string,
): Promise<PublishedStage> {
  const url = stagePublicationUrl(apiBase, publicationId);
  const answer = await fetchJson(url).catch(explainEndedCast);
  return expectAnswer(JsonObject, memberOf(answer, "publication"), "演说内容格式无效。");
}

/** Null before the presenter's first step. */
export async function fetchStageSession(apiBase: string, publicationId: string) {
  const answer = await fetchJson(stageSessionUrl(apiBase, publicationId)).catch(explainEndedCast);
  // A session that cannot be read also gives null, so null alone does not prove that the presenter
  // has yet to begin.
  return readAs(StageSessionSchema, memberOf(answer, "session")) ?? null;
}

/**
 * The session comes back together with applied, which a caller should look at too: a request can
 * succeed and still report false there.
 */
export async function postStageSessionControl(
  apiBase: string,
  publicationId: string,
  control: StageControl,
  tokens?: StageAuthTokens,
) {
  return expectAnswer(
    v.object({ session: StageSessionSchema, applied: Flag }),
    await post(stageSessionUrl(apiBase, publicationId), control, tokens),
    "控场响应格式无效。",
  );
}

/** The calls on one kind of record under a publication: its questions, or its votes. */
function recordsOf<T>(name: "question" | "vote", schema: v.GenericSchema<unknown, T>) {
  // The name shapes both the address and the answer. With "vote", the URL ends in /votes, list
  // reads the member "votes", and post reads the member "vote".
  return (apiBase: string, publicationId: string) => {
    const url = `${stagePublicationUrl(apiBase, publicationId)}/${name}s`;
    return {
      async list(): Promise<T[]> {
        // An ended cast gives an empty list here, whereas fetchStageSession throws for the same
        // statuses.
        const answer = await fetchJson(url).catch(onStatus(CAST_ENDED, undefined));
        return readEach(schema, memberOf(answer, `${name}s`));
      },
      // rest is added to the collection's URL: empty to create a record, or "/q1/take" to act on
      // the one with id q1. The complaint covers an answer that does not fit the schema, while a
      // failed request keeps its own error.
      async post(complaint: string, rest: string, body?: object, tokens?: StageAuthTokens) {
        // This calls the module's post, not the method itself, since a method's name is not in
        // scope in its own body.
        const answer = await post(url + rest, body, tokens);
        return expectAnswer(schema, memberOf(answer, name), complaint);
      },
    };
  };
}

const questions = recordsOf("question", StageQuestionSchema);
const votes = recordsOf("vote", StageVoteSchema);

export async function listStageQuestions(apiBase: string, publicationId: string) {
  return questions(apiBase, publicationId).list();
}

export async function submitStageQuestion(
  apiBase: string,
  publicationId: string,
  question: string,
  nodeId: string | null = null,
) {
  const body = { text: question.trim(), nodeId };
  return questions(apiBase, publicationId).post("提交问题失败，请重试。", "", body);
}

export async function takeStageQuestion(
  apiBase: string,
  publicationId: string,
  questionId: string,
  tokens: StageAuthTokens,
) {
  // The id in the path says everything, so the body stays undefined and merely holds the place
  // before the tokens.
  const rest = path`/${questionId}/take`;
  return questions(apiBase, publicationId).post("采纳提问失败，请重试。", rest, undefined, tokens);
}

export async function listStageVotes(apiBase: string, publicationId: string) {
  return votes(apiBase, publicationId).list();
}

export async function createStageVote(
  apiBase: string,
  publicationId: string,
  prompt: string,
  options: readonly string[],
  tokens: StageAuthTokens,
) {
  // Only the prompt is trimmed; the options go out exactly as given.
  const body = { prompt: prompt.trim(), options };
  return votes(apiBase, publicationId).post("发起投票失败，请重试。", "", body, tokens);
}

export async function castStageVote(
  apiBase: string,
  publicationId: string,
  voteId: string,
  optionIndex: number,
  voterId: string,
) {
  // No tokens are passed for a vote from the audience, so voterId is all that tells the service
  // here who is voting.
  const body = { optionIndex, voterId };
  return votes(apiBase, publicationId).post("提交投票失败，请重试。", path`/${voteId}`, body);
}

export async function closeStageVote(
  apiBase: string,
  publicationId: string,
  voteId: string,
  tokens: StageAuthTokens,
) {
  const rest = path`/${voteId}/close`;
  return votes(apiBase, publicationId).post("结束投票失败，请重试。", rest, undefined, tokens);
}
