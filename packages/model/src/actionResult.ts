import { messageOf } from "@velmora/format";

export interface ActionSuccess {
  ok: true;
  message?: string;
  /** The result lacks something, so `message` is shown also where a success passes in silence. */
  incomplete?: true;
  /** The topic that the operation created, or that should be selected next. */
  nodeId?: string;
  /** The user dismissed a picker or the share sheet, or stopped a running task. */
  canceled?: true;
}

export interface ActionFailure {
  ok: false;
  /** A complete sentence for the user. */
  message: string;
}

/** Operations report failure here instead of throwing. `Fields` is what a success adds. */
export type ActionResult<Fields = unknown> = (ActionSuccess & Fields) | ActionFailure;

export type Outcome<Fields = unknown> = Promise<ActionResult<Fields>>;

export function failure(message: string): ActionFailure {
  return { ok: false, message };
}

/** Runs the body of an operation, and turns whatever it throws into a failure. */
export async function reportingFailure<Result>(
  body: () => Promise<Result>,
): Promise<Result | ActionFailure> {
  try {
    return await body();
  } catch (error) {
    return failure(messageOf(error));
  }
}

/** What a screen gets of a successful engine operation. */
export function withoutReply({ nodeId }: { nodeId?: string }): ActionSuccess {
  return nodeId ? { ok: true, nodeId } : { ok: true };
}
