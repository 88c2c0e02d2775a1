import { messageOf } from "@velmora/format";
import type { Answer } from "@velmora/platform/fileBridgeContract";
import { DISK_FULL, isDiskFull } from "@velmora/platform/storageFailure";

/** "canceled" is silent; "unsupported" and "error" carry the sentence to show. */
export type PickResult<Picked> =
  | ({ status: "picked" } & Picked)
  | { status: "canceled" }
  | { status: "unsupported" | "error"; message: string };

export function failureText(failure: unknown, fallback: string): string {
  return isDiskFull(failure) ? DISK_FULL : messageOf(failure, fallback);
}

interface Pick<Raw, Picked> {
  call(): Promise<Answer<Raw>>;
  /** What the caller gets, or nothing when the answer is of no use. */
  read(answer: Raw): Picked | undefined;
  unreadable: string;
  failed: string;
}

/** Turns every outcome of a picker into a result, so that no caller meets a raised error. */
export async function runPick<Raw, Picked>(pick: Pick<Raw, Picked>): Promise<PickResult<Picked>> {
  try {
    const answer = await pick.call();
    if (answer.status === "canceled") return { status: "canceled" };
    if (answer.status === "error") {
      return { status: "error", message: answer.message || pick.unreadable };
    }
    const picked = pick.read(answer);
    return picked ? { status: "picked", ...picked } : { status: "error", message: pick.unreadable };
  } catch (failure) {
    return { status: "error", message: failureText(failure, pick.failed) };
  }
}
