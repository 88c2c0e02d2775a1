/*
 * Answers requests to the document engine. A request is checked for its protocol version, matched
 * to a handler by its action, and run against the engine's one library. Handlers that change
 * something take turns in a queue and run as one atomic step, after which the reply reports the
 * library's state in full, as a delta, or hardly at all. Other handlers run at once and report no
 * state. Failures become replies too, so a caller gets JSON text either way.
 */
import {
  createSerialQueue,
  type DocumentRecord,
  ENGINE_PROTOCOL_VERSION,
  type EngineAction,
  type EngineReply,
  isRecord,
  TessunError,
} from "@velmora/format";
import { aiActions } from "./ai/actions";
import { backupActions } from "./backup/actions";
import { cloudActions } from "./documents/actions/cloud";
import { libraryActions } from "./documents/actions/library";
import { markActions } from "./documents/actions/marks";
import { sheetActions } from "./documents/actions/sheets";
import { startActions } from "./documents/actions/start";
import { structureActions } from "./documents/actions/structure";
import { topicActions } from "./documents/actions/topics";
import { canStillMerge } from "./documents/crdt/intake";
import { Library } from "./documents/Library";
import { refuse } from "./documents/refuse";
import { exportActions } from "./export/exportContent";
import type { Handler, Handlers, Outcome } from "./handler";
import { importActions } from "./import/importContent";
import { type Omissions, ReplyEncoder } from "./ReplyEncoder";
import { stageActions } from "./stage/actions";

/**
 * A Map finds only the names put into it, whereas a plain object would also answer to inherited
 * ones such as "constructor". If two groups shared a name, the later one would win.
 */
const HANDLERS = new Map<unknown, Handler>(
  Object.entries({
    ...libraryActions,
    ...startActions,
    ...topicActions,
    ...structureActions,
    ...markActions,
    ...sheetActions,
    ...cloudActions,
    ...aiActions,
    ...importActions,
    ...exportActions,
    ...backupActions,
    ...stageActions,
  } satisfies Handlers),
);

export interface Engine {
  /** Answers a request with the JSON text of its one reply. Never rejects. */
  handle(request: unknown): Promise<string>;
  /** Does now what the first edit of the open document would otherwise have to wait for. */
  warmUp(): Promise<void>;
}

type State = Omit<EngineReply, "id" | "ok">;

const NO_STATE: State = { records: [], document: null };

/**
 * A record that the library cannot find, or that has no summary, is passed over, so there may be
 * fewer summaries than records.
 */
const summariesOf = (library: Library, records: readonly DocumentRecord[]) =>
  records.flatMap(({ id }) => library.find(id)?.summary ?? []);

/** What the reply tells of the library, and the records and summaries that a delta leaves out. */
function stateOf(
  library: Library,
  { replyForm }: Outcome,
  known: ReadonlySet<DocumentRecord>,
): [state: State, leftOut?: object[]] {
  if (replyForm === "light") return [{ ...NO_STATE, lightweight: true }];
  const [document, records] = [library.shownDocument(), library.records()];
  if (replyForm !== "delta")
    return [{ records, summaries: summariesOf(library, records), document }];

  // Records are compared by identity: one counts as changed when the library now holds another
  // object for it. A record altered in place would be missed here.
  const recordsDelta = records.filter((record) => !known.has(record));
  const unchanged = records.filter((record) => known.has(record));
  return [
    { records: [], recordsDelta, summariesDelta: summariesOf(library, recordsDelta), document },
    [...unchanged, ...summariesOf(library, unchanged)],
  ];
}

/** Code is compiled at its first use, so the usual edits are tried on a map that nobody sees. */
async function rehearse(engine: Engine): Promise<void> {
  const request = { version: ENGINE_PROTOCOL_VERSION, id: "rehearsal", baseId: "rehearsal" };
  // A refusal comes back as a reply with ok set to false and does not throw, so the steps wait for
  // each other but do not check for success.
  const send = async (action: EngineAction, payload: object): Promise<EngineReply> =>
    JSON.parse(await engine.handle({ ...request, action, payload }));
  const { document } = await send("create", {});
  const { nodeId } = await send("addChild", { parentId: document?.rootId });
  for (const title of ["一个主题", "另一个题目"]) await send("setTitle", { nodeId, title });
  await send("close", {});
}

/** `onBreakdown` is called, before the refusal, when a failure has left the engine unable to go on. */
export function createEngine(onBreakdown?: () => void): Engine {
  const library = new Library();
  // Changes and warm-up share this queue, so neither sees the other's work half done.
  const inTurn = createSerialQueue();

  const encoder = new ReplyEncoder();

  async function answer({ version, id, action, payload = {}, baseId }: Record<string, unknown>) {
    if (version !== ENGINE_PROTOCOL_VERSION) {
      refuse("PROTOCOL_INCOMPATIBLE", "文档引擎的版本不匹配，请重新启动应用。");
    }
    const handler = HANDLERS.get(action) ?? refuse("NOT_IMPLEMENTED", "当前版本不支持这项操作。");
    // Only a function at this point, so that a changing handler starts when its turn comes and not
    // while another is still at work.
    const run = async (): Promise<Outcome> => (await handler.run(library, payload)) ?? {};
    const encode = ({ nodeId, extras }: Outcome, state: State, omissions?: Omissions) =>
      encoder.encode({ id: String(id), ok: true, ...state, nodeId, extras }, baseId, omissions);
    if (!handler.changes) return encode(await run(), NO_STATE);

    return inTurn(() =>
      library.atomically(async () => {
        // Taken inside the turn and before the handler runs. Taken earlier, it could miss what a
        // queued change did and count that as part of this one.
        const before = library.records();
        const outcome = await run();
        const known = new Set(before);
        // Unless the handler says otherwise, this is true when no record object is new. An action
        // that only removes records leaves known ones, and so gives true.
        const isStored = outcome.isStored ?? library.records().every((one) => known.has(one));
        const [state, leftOut] = stateOf(library, outcome, known);
        // Encoded within the atomic step, so a failure to write the reply counts as a failure of
        // the action.
        return encode(outcome, state, { leftOut, brought: outcome.brought, isStored });
      }),
    );
  }

  let rehearsal: Promise<void> | undefined;
  async function warmUp() {
    // With no document open the rehearsal is put off as well, until a later call finds one.
    if (library.openId === undefined) return;
    await library.atomically(async () => library.warmUp());
    encoder.warmUp();
    // Kept, so it runs once per engine. It gets an engine of its own, with its own library and
    // queue: the reader's documents stay untouched, and waiting for it within this queue cannot
    // block itself.
    rehearsal ??= rehearse(createEngine());
    await rehearsal;
  }

  return {
    handle(value) {
      // Anything that is not a record becomes an empty request, which then fails the version check
      // and is answered like other refusals.
      const request = isRecord(value) ? value : {};
      return answer(request).catch((failure) => {
        if (!canStillMerge()) onBreakdown?.();
        // Only a TessunError is worded for the reader; other failures get a general sentence in
        // place of their technical message.
        const message =
          failure instanceof TessunError ? failure.message : "操作未完成，当前内容已保留。";
        return JSON.stringify({ id: request.id, ok: false, message, ...NO_STATE });
      });
    },
    // Whatever goes wrong here goes wrong again in that edit, which reports it.
    warmUp: () => inTurn(warmUp).catch(() => {}),
  };
}
