import {
  createSerialQueue,
  type DocumentRecord,
  ENGINE_PROTOCOL_VERSION,
  isRecord,
  MAX_ENGINE_MESSAGE_CHARS,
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
import { Library } from "./documents/Library";
import { refuse } from "./documents/refuse";
import { exportActions } from "./export/exportContent";
import type { Handler, Handlers, Outcome } from "./handler";
import { importActions } from "./import/importContent";
import { stageActions } from "./stage/actions";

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
}

const NO_STATE = { records: [], document: null };

function stateOf(library: Library, { replyForm }: Outcome, before: readonly DocumentRecord[]) {
  if (replyForm === "light") return { ...NO_STATE, lightweight: true };
  const document = library.shownDocument();
  const unchanged = new Set(replyForm === "delta" ? before : []);
  const records = library.records().filter((record) => !unchanged.has(record));
  const summaries = records.flatMap(({ id }) => library.find(id)?.summary ?? []);
  return replyForm === "delta"
    ? { records: [], recordsDelta: records, summariesDelta: summaries, document }
    : { records, summaries, document };
}

function encodeReply(id: unknown, { nodeId, extras }: Outcome, state: object): string {
  const text = JSON.stringify({ id, ok: true, ...state, nodeId, extras });
  if (text.length > MAX_ENGINE_MESSAGE_CHARS) {
    refuse(
      "QUOTA_EXCEEDED",
      "内容超出了本机一次能处理的上限，操作未执行。请先精简或删除部分脑图。",
    );
  }
  return text;
}

export function createEngine(): Engine {
  const library = new Library();
  const inTurn = createSerialQueue();

  async function answer({ version, id, action, payload = {} }: Record<string, unknown>) {
    if (version !== ENGINE_PROTOCOL_VERSION) {
      refuse("PROTOCOL_INCOMPATIBLE", "文档引擎的版本不匹配，请重新启动应用。");
    }
    const handler = HANDLERS.get(action) ?? refuse("NOT_IMPLEMENTED", "当前版本不支持这项操作。");
    const run = async (): Promise<Outcome> => (await handler.run(library, payload)) ?? {};
    if (!handler.changes) return encodeReply(id, await run(), NO_STATE);

    return inTurn(() =>
      library.atomically(async () => {
        const before = library.records();
        const outcome = await run();
        return encodeReply(id, outcome, stateOf(library, outcome, before));
      }),
    );
  }

  return {
    handle(value) {
      const request = isRecord(value) ? value : {};
      return answer(request).catch((failure) => {
        const message =
          failure instanceof TessunError ? failure.message : "操作未完成，当前内容已保留。";
        return JSON.stringify({ id: request.id, ok: false, message, ...NO_STATE });
      });
    },
  };
}
