/*
 * Carries out one-off transfers for a document that the live channel reports as out of step. A
 * request either starts a run at once or arms a timer, depending on how recently that document was
 * last tried. A run waits for a pending save, checks that the transfer is still wanted, then
 * pushes if there are unsent edits and pulls otherwise. Offline and passing failures return to the
 * timer, whose delay grows until the document is back in step.
 */
import type { CloudAccount, Core } from "@velmora/model";
import { classifyCloudError } from "../service/errors";
import { isTrashedOrPendingTrash } from "../sync/accountBinding";
import { publishCloudState } from "../sync/cloudState";
import { boundMarkOf, hasUnsentEdits, pendingSaveEnded } from "../sync/localCopy";
import { pullCloudDocumentIntoLocal } from "../sync/pull";
import { pushDocumentToCloud } from "../sync/push";
import { handleCloudError, isSameSignIn, mayPass, requestPassLater } from "../sync/signIn";
import { Timer } from "../timer";

const MIN_INTERVAL_MS = 2000;
const MAX_POSTPONEMENT_MS = 60_000;

/** Pushes or pulls a document that the channel cannot carry. Success makes the channel rejoin it. */
export class LiveFallback {
  private readonly core: Core;
  private readonly account: CloudAccount;
  private readonly isOutOfStep: (documentId: string) => boolean;
  private readonly fallbackSyncInFlight = new Set<string>();
  private readonly fallbackSyncLastAt = new Map<string, number>();
  private readonly postponed = new Timer();
  private postponements = 0;

  constructor(core: Core, account: CloudAccount, isOutOfStep: (documentId: string) => boolean) {
    this.core = core;
    this.account = account;
    this.isOutOfStep = isOutOfStep;
  }

  request(id: string): void {
    // A document without an earlier run counts from 0, so its first request goes straight through.
    // After a run that began at 10,000 ms, a request at 11,500 finds 1,500 ms gone and is
    // postponed.
    const sinceLast = Date.now() - (this.fallbackSyncLastAt.get(id) ?? 0);
    if (sinceLast < MIN_INTERVAL_MS || this.fallbackSyncInFlight.has(id)) {
      this.postpone(id);
    } else {
      // A request that runs directly starts the backoff over. Runs started by the timer bypass
      // this line and keep the count.
      this.postponements = 0;
      void this.run(id);
    }
  }

  cancel(): void {
    this.postponed.clear();
  }

  /** Out of step, the channel hears nothing more of the document, so it cannot be left that way. */
  private postpone(id: string): void {
    // The wait goes 2, 4, 8, 16 and 32 seconds, then stays at 60, because the sixth value of 64 is
    // over the cap.
    this.postponed.arm(
      Math.min(MIN_INTERVAL_MS * 2 ** this.postponements, MAX_POSTPONEMENT_MS),
      () => {
        // Something else, such as a pass, may have brought the document back meanwhile. The chain
        // then ends here without arming another timer.
        if (!this.isOutOfStep(id)) return;
        this.postponements++;
        if (this.fallbackSyncInFlight.has(id)) this.postpone(id);
        else void this.run(id);
      },
    );
  }

  /**
   * Asked before a transfer and again after a failed one, since the sign-in, the mark or the trash
   * state can change during each await.
   */
  private isWanted(id: string): boolean {
    const { core, account } = this;
    return (
      isSameSignIn(core, account) &&
      !core.sync.authExpired &&
      // It may have been cut off from its cloud copy meanwhile.
      boundMarkOf(core, id, account) !== undefined &&
      !isTrashedOrPendingTrash(core, id, account)
    );
  }

  private async run(id: string): Promise<void> {
    const { core } = this;
    // Stamped before the first await, so the minimum interval counts from the start of a run and
    // not from its end.
    this.fallbackSyncLastAt.set(id, Date.now());
    this.fallbackSyncInFlight.add(id);
    await pendingSaveEnded(core);
    if (this.isWanted(id)) {
      const isChanged = hasUnsentEdits(core, id, boundMarkOf(core, id, this.account));
      await (isChanged ? this.push(id) : this.pull(id));
    }
    this.fallbackSyncInFlight.delete(id);
  }

  private async push(id: string): Promise<void> {
    const { outcome } = await pushDocumentToCloud(this.core, this.account, id, {
      interactive: false,
    });
    // Other outcomes end here without a retry. The two accepted ones get both a later pass and
    // another try from the timer.
    if (!this.isWanted(id) || (outcome !== "offline" && outcome !== "transient-error")) return;
    requestPassLater(this.core, "retry");
    this.postpone(id);
  }

  private async pull(id: string): Promise<void> {
    const { core, account } = this;
    const result = await pullCloudDocumentIntoLocal(core, account, id, { quiet: true });
    if (result.ok || !this.isWanted(id)) return;
    const error = result.error ?? result.message;
    // An error that was dealt with there needs neither a pass nor a retry.
    if (handleCloudError(core, account, error)) return;
    if (classifyCloudError(error) === "network") publishCloudState(core, { cloudOnline: false });
    requestPassLater(core, "retry");
    if (mayPass(error)) this.postpone(id);
  }
}
