/*
 * Gathers requests to sync and turns them into passes that a callback carries out. Edits, polls, a
 * return to the foreground and a regained connection all go through requestSync, which folds them
 * into one queued request. The debounce or the retry timer then calls drain, which takes that
 * request, awaits the pass and lets its status decide between resting, backing off and pausing.
 * Being paused, in the background or offline stops the timers or the pass, but keeps the queued
 * request.
 */
import type { SyncPassResult, SyncReason, SyncRequest } from "@velmora/model";
import { isDeviceNavigatorOnline } from "@velmora/platform/online";
import { Timer } from "../timer";

const AUTO_SYNC_EDIT_DEBOUNCE_MS = 900;
const AUTO_SYNC_IMMEDIATE_DEBOUNCE_MS = 120;
const AUTO_SYNC_FOREGROUND_POLL_MS = 45_000;
const AUTO_SYNC_MIN_RETRY_MS = 4000;
const AUTO_SYNC_MAX_RETRY_MS = 30_000;

export interface SyncPassRequest {
  forceCatalogRefresh: boolean;
  reason: SyncReason;
}

interface ControllerOptions {
  canRun(): boolean;
  runPass(request: SyncPassRequest): Promise<SyncPassResult>;
  onOnlineStateChange?(online: boolean): void;
  isOnline?(): boolean;
  editDebounceMs?: number;
  immediateDebounceMs?: number;
  /** Zero turns the poll off. */
  foregroundPollMs?: number;
  random?(): number;
}

/** Doubles up to the cap. The spread keeps devices from coming back all at once. */
function computeRetryDelayMs(attempt: number, random: number): number {
  // With random at 0.5, attempt 0 gives 4000 * 1 * 1.075 = 4300 ms. Attempt 3 starts from 32000
  // and is cut to 30000, so at the cap the spread is gone.
  const delay = AUTO_SYNC_MIN_RETRY_MS * 2 ** attempt * (1 + 0.15 * random);
  return Math.min(AUTO_SYNC_MAX_RETRY_MS, Math.round(delay));
}

/**
 * Decides when sync passes run: one at a time, behind a debounce, with a back-off after failures
 * and a poll in the foreground. It knows nothing about documents.
 */
export class AutomaticCloudSyncController {
  private readonly options: Required<ControllerOptions>;
  private readonly debounceTimer = new Timer();
  private readonly retryTimer = new Timer();
  private readonly pollTimer = new Timer();
  private disposed = false;
  private appActive = true;
  /** Nothing at all is synced until somebody signs in again. Single maps have pauses of their own. */
  private authPaused = false;
  /**
   * While this is set, requestSync only queues and drain returns at once, so passes cannot
   * overlap.
   */
  private inFlight = false;
  private retryAttempt = 0;
  /** Everything asked for since the last pass began, folded into one request. */
  private queued: Required<SyncRequest> | undefined;

  constructor(options: ControllerOptions) {
    // The given options are spread last, so a key passed as undefined also replaces its default.
    this.options = {
      onOnlineStateChange: () => undefined,
      isOnline: isDeviceNavigatorOnline,
      editDebounceMs: AUTO_SYNC_EDIT_DEBOUNCE_MS,
      immediateDebounceMs: AUTO_SYNC_IMMEDIATE_DEBOUNCE_MS,
      foregroundPollMs: AUTO_SYNC_FOREGROUND_POLL_MS,
      random: Math.random,
      ...options,
    };
  }

  start(): void {
    this.ensurePollTimer();
  }

  /** A pass in flight runs on, and its result is ignored. */
  dispose(): void {
    this.disposed = true;
    this.clearWaits();
    this.pollTimer.clear();
  }

  pauseForAuth(): void {
    this.authPaused = true;
    this.clearWaits();
  }

  isAuthPaused(): boolean {
    return this.authPaused;
  }

  /** Starts nothing: the next request also runs what was asked for meanwhile. */
  resetAuthPause(): void {
    this.authPaused = false;
    this.retryAttempt = 0;
  }

  setAppActive(active: boolean): void {
    if (this.disposed || this.appActive === active) return;
    this.appActive = active;
    if (active) {
      this.ensurePollTimer();
      this.catchUp("foreground");
    } else {
      // The queued request stays, and a pass in flight runs on. Coming back asks for a full
      // catch-up.
      this.clearWaits();
      this.pollTimer.clear();
    }
  }

  notifyOnline(): void {
    if (this.disposed) return;
    this.noteReachable();
    this.catchUp("online");
  }

  notifyOffline(): void {
    if (this.disposed) return;
    this.debounceTimer.clear();
    this.options.onOnlineStateChange(false);
  }

  requestSync({ immediate = false, forceCatalogRefresh, reason = "edit" }: SyncRequest = {}): void {
    if (this.disposed) return;
    // Queued ahead of the checks, so that a request made in the background or during an auth pause
    // is not lost.
    this.enqueue({ immediate, forceCatalogRefresh, reason });
    if (immediate) this.retryAttempt = 0;
    if (!this.awake || !this.options.canRun()) return;
    if (!this.options.isOnline()) {
      this.noteOffline();
      return;
    }

    // An immediate request does not sit out a back-off. An ordinary one leaves the retry armed and
    // waits for it.
    if (immediate) this.retryTimer.clear();
    // The end of the pass, or the retry, takes up what is queued.
    if (this.inFlight || this.retryTimer.armed) return;
    const { immediateDebounceMs, editDebounceMs } = this.options;
    this.debounceTimer.arm(immediate ? immediateDebounceMs : editDebounceMs, () => this.drain());
  }

  /** Runs a pass now, if one may run. */
  async drain(): Promise<void> {
    if (!this.awake || !this.options.canRun() || this.inFlight) return;
    if (!this.options.isOnline()) {
      this.queued = { ...this.enqueue({}), immediate: false };
      this.noteOffline();
      return;
    }

    // With nothing queued, this yields the defaults: no catalog refresh and the reason "edit".
    const { forceCatalogRefresh, reason } = this.enqueue({});
    // Emptied before the await, so that requests arriving during the pass collect in a new one and
    // are not taken for done.
    this.queued = undefined;
    this.inFlight = true;
    const status = await this.runPass({ forceCatalogRefresh, reason });
    if (!this.disposed) this.actOn(status);
    // Must come before the requestSync below, which arms no timer while a pass is in flight.
    this.inFlight = false;

    const waiting = this.retryTimer.armed || this.debounceTimer.armed;
    if (this.awake && this.queued && !waiting) this.requestSync(this.queued);
  }

  private get awake(): boolean {
    return !this.disposed && !this.authPaused && this.appActive;
  }

  /**
   * Flags add up and the latest given reason wins: an immediate "startup" request followed by a
   * plain "edit" stays immediate, with the reason "edit". An empty argument changes no value
   * already queued.
   */
  private enqueue({ immediate, forceCatalogRefresh, reason }: SyncRequest) {
    const before = this.queued;
    this.queued = {
      immediate: Boolean(immediate || before?.immediate),
      forceCatalogRefresh: Boolean(forceCatalogRefresh || before?.forceCatalogRefresh),
      reason: reason ?? before?.reason ?? "edit",
    };
    return this.queued;
  }

  private catchUp(reason: SyncReason): void {
    if (!this.authPaused) this.requestSync({ immediate: true, forceCatalogRefresh: true, reason });
  }

  private async runPass(request: SyncPassRequest): Promise<SyncPassResult["status"]> {
    try {
      return (await this.options.runPass(request)).status;
    } catch {
      // A rejected pass counts as a passing failure, so drain goes on to clear inFlight and a
      // retry can follow.
      return "transient-error";
    }
  }

  private actOn(status: SyncPassResult["status"]): void {
    if (status === "auth-error") {
      this.pauseForAuth();
    } else if (status === "synced" || status === "idle") {
      this.noteReachable();
    } else {
      if (status === "offline") this.options.onOnlineStateChange(false);
      const { immediate } = this.enqueue({ forceCatalogRefresh: true });
      // If something immediate was asked for during the failed pass, no back-off is armed, and the
      // end of drain requests the next pass right away.
      if (!immediate) this.scheduleRetry();
    }
  }

  private noteReachable(): void {
    this.retryAttempt = 0;
    this.retryTimer.clear();
    this.options.onOnlineStateChange(true);
  }

  private noteOffline(): void {
    this.options.onOnlineStateChange(false);
    this.scheduleRetry();
  }

  private scheduleRetry(): void {
    // A retry already armed keeps its time, and the attempt count grows only when a new one is
    // armed.
    if (!this.awake || this.retryTimer.armed) return;
    this.retryTimer.arm(computeRetryDelayMs(this.retryAttempt++, this.options.random()), () => {
      this.enqueue({ forceCatalogRefresh: true, reason: "retry" });
      void this.drain();
    });
  }

  private ensurePollTimer(): void {
    const { foregroundPollMs } = this.options;
    if (this.disposed || !this.appActive || this.pollTimer.armed || foregroundPollMs <= 0) return;
    this.pollTimer.arm(foregroundPollMs, () => {
      // Armed again before the checks, so a turn that is skipped does not end the polling.
      this.ensurePollTimer();
      // A pass in flight or a pending retry makes the poll needless.
      const idle = this.awake && !this.inFlight && !this.retryTimer.armed;
      if (idle && this.options.canRun()) {
        this.requestSync({ forceCatalogRefresh: true, reason: "poll" });
      }
    });
  }

  private clearWaits(): void {
    this.debounceTimer.clear();
    this.retryTimer.clear();
  }
}
