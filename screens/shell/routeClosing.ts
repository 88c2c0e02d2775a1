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
  /** An editor lies over the library, or is on its way there. A document can be open without one. */
  readonly editorPresent = createObservable(false);
  private readonly records = new Map<string, RouteCloseRecord>();
  private readonly closingTimers = new Map<string, Timer>();

  constructor(private readonly closeLeftDocument: (documentId: string) => void) {}

  record(
    routeKey: string,
    facts: Pick<RouteCloseRecord, "documentId" | "allowed" | "guardedClose">,
  ): void {
    this.records.set(routeKey, Object.assign(this.records.get(routeKey) ?? {}, facts));
    this.expectEditor(false);
  }

  /** Whether an operation is under way that may end in a new route. */
  expectEditor(expected: boolean): void {
    this.editorPresent.set(expected || this.records.size > 0);
  }

  closingStarted(routeKey: string): void {
    if (this.records.get(routeKey)?.allowed) this.setClosing(routeKey, true);
  }

  closingEnded(routeKey: string): void {
    const record = this.records.get(routeKey);
    if (record) record.transitionClosed = true;
    this.finishRouteClose(routeKey);
  }

  /** The route is opening, or a back gesture was given up. */
  stays(routeKey: string): void {
    const record = this.records.get(routeKey);
    if (record) record.transitionClosed = false;
    this.setClosing(routeKey, false);
  }

  libraryShown(): void {
    for (const [routeKey, { routeRemoved }] of this.records)
      if (routeRemoved) this.closingEnded(routeKey);
  }

  routesChanged(keys: readonly string[], reducedMotion: boolean): void {
    for (const [routeKey, record] of this.records) {
      if (keys.includes(routeKey)) continue;
      this.setClosing(routeKey, false);
      record.routeRemoved = true;
      if (reducedMotion || record.transitionClosed) this.closingEnded(routeKey);
      else record.fallbackTimer ??= setTimeout(() => this.closingEnded(routeKey), FALLBACK_MS);
    }
  }

  /** Before a document is opened: a close that is still due would close the new one. */
  dropRemoved(): void {
    for (const [routeKey, { routeRemoved }] of this.records)
      if (routeRemoved) this.forget(routeKey);
  }

  dispose(): void {
    for (const routeKey of this.records.keys()) {
      this.setClosing(routeKey, false);
      this.forget(routeKey);
    }
  }

  private finishRouteClose(routeKey: string): void {
    const record = this.records.get(routeKey);
    if (!record?.routeRemoved || !record.transitionClosed) return;
    this.forget(routeKey);
    const { documentId, allowed, guardedClose } = record;
    if (documentId && allowed && !guardedClose) this.closeLeftDocument(documentId);
  }

  private forget(routeKey: string): void {
    const timer = this.records.get(routeKey)?.fallbackTimer;
    if (timer) clearTimeout(timer);
    this.records.delete(routeKey);
    this.expectEditor(false);
  }

  private setClosing(routeKey: string, closing: boolean): void {
    const timer = this.closingTimers.get(routeKey);
    if (!timer && !closing) return;
    if (timer) clearTimeout(timer);
    this.closingTimers.delete(routeKey);
    if (closing) {
      this.closingTimers.set(
        routeKey,
        setTimeout(() => this.setClosing(routeKey, false), CLOSING_LIMIT_MS),
      );
    }
    this.closingRouteKeys.set([...this.closingTimers.keys()]);
  }
}
