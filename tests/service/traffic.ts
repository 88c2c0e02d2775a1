import { setTimeout as sleep } from "node:timers/promises";
import type { HttpBindings } from "@hono/node-server";
import { parseJson } from "@velmora/format";
import type { MiddlewareHandler } from "hono";

/**
 * One thing that crossed the wire. Its line reads "GET /v0/documents" (with the query, without the
 * base), "OPEN /v0/sync" for a socket, "IN UPDATE" for a frame to us and "OUT DURABLE_ACK" from us.
 */
export interface Exchange {
  line: string;
  headers: Record<string, string>;
  /** The parsed JSON, if it was JSON. */
  body?: unknown;
}

export interface Fault {
  /** How often it strikes; once by default. */
  times?: number;
  /** Waits this many milliseconds, or for this promise. Frames behind it wait too. */
  delay?: number | Promise<unknown>;
  /** Cuts the connection before the exchange has any effect, or after it has had its effect. */
  drop?: "before" | "after";
  /** Refuses a request with this status, or a frame to us with a REJECT of this code. */
  refuse?: { status?: number; code?: string; error?: string };
  /** Rewrites an answer or a frame from us. A text goes out as it is, anything else as JSON. */
  garble?: (body: Record<string, unknown>) => unknown;
}

type Matcher = string | RegExp | ((exchange: Exchange) => boolean);

function matches(matcher: Matcher, exchange: Exchange): boolean {
  if (typeof matcher === "function") return matcher(exchange);
  if (typeof matcher === "string") return exchange.line.split("?")[0] === matcher;
  return matcher.test(exchange.line);
}

export function garbled(text: string, garble: Fault["garble"]): string {
  if (!garble) return text;
  const changed = garble(Object(parseJson(text)));
  return typeof changed === "string" ? changed : JSON.stringify(changed);
}

/** The record of what was sent, and the faults that a test has laid in its way. */
export class Traffic {
  readonly log: Exchange[] = [];
  /** Off when the service runs for long, so that the log does not grow for ever. */
  recording = true;
  private readonly faults = new Set<{ matcher: Matcher; fault: Fault; left: number }>();

  /** Lays a fault for the exchanges that match. Returns the way to lift it early. */
  on(matcher: Matcher, fault: Fault): () => void {
    const entry = { matcher, fault, left: fault.times ?? 1 };
    this.faults.add(entry);
    return () => this.faults.delete(entry);
  }

  /** Holds the next exchange that matches until the result is called. */
  hold(matcher: Matcher): () => void {
    const { promise, resolve } = Promise.withResolvers<void>();
    this.on(matcher, { delay: promise });
    return resolve;
  }

  sent(matcher: Matcher): Exchange[] {
    return this.log.filter((exchange) => matches(matcher, exchange));
  }

  reset(): void {
    this.log.length = 0;
    this.faults.clear();
  }

  /** Records the exchange, and resolves with its fault once that fault's delay is over. */
  async meet(exchange: Exchange): Promise<Fault> {
    if (this.recording) this.log.push(exchange);
    const entry = [...this.faults].find(({ matcher }) => matches(matcher, exchange));
    if (!entry) return {};
    if (--entry.left <= 0) this.faults.delete(entry);
    const { delay } = entry.fault;
    await (typeof delay === "number" ? sleep(delay) : delay);
    return entry.fault;
  }

  middleware(basePath: string): MiddlewareHandler<{ Bindings: HttpBindings }> {
    return async (c, next) => {
      const { pathname, search } = new URL(c.req.url);
      const isJson = c.req.header("content-type") === "application/json";
      const { drop, refuse, garble } = await this.meet({
        line: `${c.req.method} ${pathname.slice(basePath.length)}${search}`,
        headers: c.req.header(),
        body: isJson ? parseJson(await c.req.text()) : undefined,
      });

      if (refuse) {
        const { status = 503, ...body } = refuse;
        c.res = Response.json(body, { status });
      } else if (drop === "before") {
        c.res = c.body(null);
      } else {
        await next();
      }
      if (drop) c.env.incoming.socket.destroy();
      if (garble) c.res = new Response(garbled(await c.res.text(), garble), c.res);
    };
  }
}
