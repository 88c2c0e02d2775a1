import * as v from "valibot";
import type { EngineDocument } from "./document";
import type { EngineActions } from "./engineActions";
import { isRecord } from "./guards";
import {
  type DocumentRecord,
  DocumentRecordSchema,
  type DocumentSummary,
  DocumentSummarySchema,
} from "./records";

export const ENGINE_PROTOCOL_VERSION = 1;

/** The host drops longer messages, so the engine never posts one. */
export const MAX_ENGINE_MESSAGE_CHARS = 48 * 1024 * 1024;

/** How the engine refuses what would leave the next start more than one message can carry. */
export const LIBRARY_IS_FULL =
  "内容超出了本机一次能处理的上限，操作未执行。请先删除不再需要的脑图，并在回收站中彻底清除。";

export type EngineAction = keyof EngineActions;
export type EnginePayload<Action extends EngineAction> = EngineActions[Action]["payload"];

/** Distributes over the actions, so a reply of any action is a reply of `EngineAction`. */
export type EngineExtras<Action extends EngineAction> = Action extends unknown
  ? EngineActions[Action] extends { extras: infer Extras }
    ? Extras
    : Record<never, never>
  : never;

export interface EngineRequest<Action extends EngineAction = EngineAction> {
  version: typeof ENGINE_PROTOCOL_VERSION;
  /** The engine generation, a colon and a sequence number. */
  id: string;
  action: Action;
  payload: EnginePayload<Action>;
  /**
   * An earlier reply that the host still holds, against which this one may be abridged. A restore
   * may give its own id, which stands for the records that it brings.
   */
  baseId?: string;
}

export interface EngineReply<Action extends EngineAction = EngineAction> {
  id: string;
  ok: boolean;
  /** Why the action was refused, as a sentence for the user. */
  message?: string;
  /** The complete list. Empty in a refusal, beside `recordsDelta`, and for actions that only read. */
  records: DocumentRecord[];
  recordsDelta?: DocumentRecord[];
  summaries?: DocumentSummary[];
  summariesDelta?: DocumentSummary[];
  /** The caller asked for a light reply: its summaries never replace the kept list. */
  lightweight?: boolean;
  document: EngineDocument | null;
  /** The topic that the action created or that should be selected next. */
  nodeId?: string;
  extras?: EngineExtras<Action>;
}

export type EngineEvent =
  | { event: "ready"; version: typeof ENGINE_PROTOCOL_VERSION }
  | { event: "error"; message?: string };

// The page is our own code, built from these types. Its envelope and all that gets stored are
// checked; walking 10,000 topics again on every edit would only cost time.
const EngineReplySchema = v.object({
  id: v.string(),
  ok: v.boolean(),
  message: v.optional(v.string()),
  records: v.optional(v.array(DocumentRecordSchema), () => []),
  recordsDelta: v.optional(v.array(DocumentRecordSchema)),
  summaries: v.optional(v.array(DocumentSummarySchema)),
  summariesDelta: v.optional(v.array(DocumentSummarySchema)),
  lightweight: v.optional(v.boolean()),
  document: v.nullish(
    v.custom<EngineDocument>((value) => isRecord(value) && Array.isArray(value.nodes)),
    null,
  ),
  nodeId: v.optional(v.string()),
  extras: v.optional(v.custom<EngineExtras<EngineAction>>(isRecord)),
});

export function readReply(value: unknown): EngineReply | undefined {
  const { success, output } = v.safeParse(EngineReplySchema, value);
  return success ? output : undefined;
}
