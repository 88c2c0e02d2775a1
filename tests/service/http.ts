import type { HttpBindings } from "@hono/node-server";
import type { Context, Hono } from "hono";
import type { ContentfulStatusCode } from "hono/utils/http-status";
import * as v from "valibot";
import type { WebSocket } from "ws";
import type { CloudState } from "./state";
import type { Traffic } from "./traffic";

export type App = Hono<{ Bindings: HttpBindings }>;

/** What a route module builds on. Paths are relative to the service base. */
export interface Service {
  app: App;
  state: CloudState;
  traffic: Traffic;
  /** Serves WebSockets on the paths that match. */
  onSocket(path: RegExp, serve: (socket: WebSocket, handshake: Handshake) => void): void;
}

export interface Handshake {
  /** The groups of the path's pattern, decoded. */
  params: string[];
  headers: Record<string, string>;
}

/** Thrown anywhere in a route, it becomes the answer {code, error}. */
export class Refusal extends Error {
  readonly status: ContentfulStatusCode;
  readonly code: string;

  constructor(status: ContentfulStatusCode, code: string, message: string) {
    super(message);
    this.status = status;
    this.code = code;
  }
}

export function found<T>(value: T | undefined, message: string): T {
  if (value === undefined) throw new Refusal(404, "NOT_FOUND", message);
  return value;
}

export function checked<T>(schema: v.GenericSchema<unknown, T>, value: unknown): T {
  const result = v.safeParse(schema, value);
  if (!result.success) throw new Refusal(400, "BAD_REQUEST", "请求内容无效。");
  return result.output;
}

export async function bodyOf<Entries extends v.ObjectEntries>(c: Context, entries: Entries) {
  return checked(v.looseObject(entries), await c.req.json().catch(() => undefined));
}

/** The credential of an "authorization" header of this scheme. */
export function credentialOf(header: string | undefined, scheme: "Bearer" | "Stage") {
  return header?.startsWith(`${scheme} `) ? header.slice(scheme.length + 1) : undefined;
}

/** The session whose bearer token the request carries. */
export function signedIn(c: Context, state: CloudState) {
  return state.authenticate(credentialOf(c.req.header("authorization"), "Bearer"));
}
