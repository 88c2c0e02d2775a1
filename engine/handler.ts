import type { DocumentRecord, EngineAction, EngineActions, EnginePayload } from "@velmora/format";
import * as v from "valibot";
import { editSheet } from "./documents/editing/edit";
import type { SheetEditor } from "./documents/editing/SheetEditor";
import type { Library } from "./documents/Library";
import { refuse } from "./documents/refuse";

export interface Outcome {
  /** The topic that the action created, or that should be selected next. */
  nodeId?: string;
  extras?: object;
  /** "delta" answers with the changed records only, "light" with none and no document. */
  replyForm?: "delta" | "light";
  /** The records that came with the request, which the host need not be sent again. */
  brought?: readonly DocumentRecord[];
  /** The device has all records already. By default that is so when the action changed none. */
  isStored?: boolean;
}

// biome-ignore lint/suspicious/noConfusingVoidType: most handlers have nothing to return.
type Nothing = void;
export type HandlerResult = Outcome | Nothing;

export interface Handler<Payload = never, Result = HandlerResult> {
  /** Whether it waits its turn, is undone when it fails, and answers with the library's state. */
  changes: boolean;
  run(library: Library, payload: unknown): Promise<Result>;
  /** Never set. It lets the compiler check that the schema takes every payload of the contract. */
  accepts?: (payload: Payload) => void;
}

/** One handler for each action of the contract, with the `extras` that the contract promises. */
export type Handlers = {
  [Action in EngineAction]: Handler<
    EnginePayload<Action>,
    EngineActions[Action] extends { extras: infer Extras } ? { extras: Extras } : HandlerResult
  >;
};

type Schema<Entries extends v.ObjectEntries> = v.ObjectSchema<Entries, undefined>;
type Input<Entries extends v.ObjectEntries> = v.InferInput<Schema<Entries>>;
type Parsed<Entries extends v.ObjectEntries> = v.InferOutput<Schema<Entries>>;

const INVALID_PAYLOAD = "这项操作的内容无效，脑图没有改动。";

function handler(changes: boolean) {
  return <Entries extends v.ObjectEntries, Result extends HandlerResult>(
    entries: Entries,
    run: (library: Library, payload: Parsed<Entries>) => Result | Promise<Result>,
  ): Handler<Input<Entries>, Result> => {
    const schema = v.object(entries);
    return {
      changes,
      async run(library, payload) {
        const parsed = v.safeParse(schema, payload, { abortEarly: true });
        return run(
          library,
          parsed.success ? parsed.output : refuse("COMMAND_REJECTED", INVALID_PAYLOAD),
        );
      },
    };
  };
}

/** An action that changes no record. It never waits, and its reply carries only `extras`. */
export const reading = handler(false);

/** An action on the library. Its reply carries the records, the summaries and the open document. */
export const changing = handler(true);

/** One undo step on the shown sheet of the open document. */
export function editing<Entries extends v.ObjectEntries, Result extends HandlerResult>(
  entries: Entries,
  edit: (editor: SheetEditor, payload: Parsed<Entries>, library: Library) => Result,
): Handler<Input<Entries>, Result> {
  return changing(entries, (library, payload) =>
    editSheet(library, { documentId: library.open().id }, (editor) =>
      edit(editor, payload, library),
    ),
  );
}
