import { createObservable } from "@velmora/format";
import { MOTION_MS } from "@velmora/tokens";

/** Ends the closing of a removed route when no transition event comes, as in the browser. */
const FALLBACK_MS = MOTION_MS.pageExit + 100;
/** Gives the touches back when the end of a closing transition is never reported. */
const CLOSING_LIMIT_MS = MOTION_MS.pageExit + 180;

type Timer = ReturnType<typeof setTimeout>;

/** One instance of the document route. */
interface RouteCloseRecord {
  documentId?: string;
  /** Its editor last said that leaving is safe. */
  allowed?: boolean;
  /** Its editor has closed the document itself. */
  guardedClose?: boolean;
  transitionClosed?: boolean;
  routeRemoved?: boolean;
  fallbackTimer?: Timer;
}

/**
 * Tells when a document route has both left the stack and finished its transition, in whichever
 * order the stack reports them, so that the document is closed only once it is out of sight.
 */
export class RouteClosing {
  /** The routes that are sliding out. Nothing takes touches meanwhile. */
  readonly closingRouteKeys = createObservable<readonly string[]>([]);
  private readonly records = new Map<string, RouteCloseRecord>();
  private readonly closingTimers = new Map<string, Timer>();

  constructor(private readonly closeLeftDocument: (documentId: string) => void) {}

  record(
    key: string,
    facts: Pick<RouteCloseRecord, "documentId" | "allowed" | "guardedClose">,
  ): void {
    this.records.set(key, Object.assign(this.records.get(key) ?? {}, facts));
  }

  closingStarted(key: string): void {
    if (this.records.get(key)?.allowed) this.setClosing(key, true);
  }

  closingEnded(key: string): void {
    const record = this.records.get(key);
    if (record) record.transitionClosed = true;
    this.finishRouteClose(key);
  }

  /** The route is opening, or a back gesture was given up. */
  stays(key: string): void {
    const record = this.records.get(key);
    if (record) record.transitionClosed = false;
    this.setClosing(key, false);
  }

  libraryShown(): void {
    for (const [key, { routeRemoved }] of this.records) if (routeRemoved) this.closingEnded(key);
  }

  routesChanged(keys: readonly string[], reducedMotion: boolean): void {
    for (const [key, record] of this.records) {
      if (keys.includes(key)) continue;
      this.setClosing(key, false);
      record.routeRemoved = true;
      if (reducedMotion || record.transitionClosed) this.closingEnded(key);
      else record.fallbackTimer ??= setTimeout(() => this.closingEnded(key), FALLBACK_MS);
    }
  }

  /** Before a document is opened: a close that is still due would close the new one. */
  dropRemoved(): void {
    for (const [key, { routeRemoved }] of this.records) if (routeRemoved) this.forget(key);
  }

  dispose(): void {
    for (const key of this.records.keys()) {
      this.setClosing(key, false);
      this.forget(key);
    }
  }

  private finishRouteClose(key: string): void {
    const record = this.records.get(key);
    if (!record?.routeRemoved || !record.transitionClosed) return;
    this.forget(key);
    const { documentId, allowed, guardedClose } = record;
    if (documentId && allowed && !guardedClose) this.closeLeftDocument(documentId);
  }

  private forget(key: string): void {
    const timer = this.records.get(key)?.fallbackTimer;
    if (timer) clearTimeout(timer);
    this.records.delete(key);
  }

  private setClosing(key: string, closing: boolean): void {
    const timer = this.closingTimers.get(key);
    if (!timer && !closing) return;
    if (timer) clearTimeout(timer);
    this.closingTimers.delete(key);
    if (closing) {
      this.closingTimers.set(
        key,
        setTimeout(() => this.setClosing(key, false), CLOSING_LIMIT_MS),
      );
    }
    this.closingRouteKeys.set([...this.closingTimers.keys()]);
  }
}
