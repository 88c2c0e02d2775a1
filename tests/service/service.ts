/*
 * Assembles the route modules into one HTTP and WebSocket server on loopback, around a single
 * state and a single traffic record. Plain requests run through CORS and the traffic middleware
 * before they reach a route. Socket upgrades bypass the Hono app, so the upgrade handler consults
 * the traffic record itself and then looks for a matching socket route. The returned object lets a
 * test reach the state directly, sign in without a request, and shut everything down.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import { getRequestListener } from "@hono/node-server";
import type { CloudAccount } from "@velmora/model";
import { Hono } from "hono";
import { cors } from "hono/cors";
import { WebSocketServer } from "ws";
import { type App, Refusal, type Service } from "./http";
import { accountRoutes } from "./routes/accounts";
import { aiRoutes } from "./routes/ai";
import { assetRoutes } from "./routes/assets";
import { castRoutes } from "./routes/cast";
import { closureRoutes } from "./routes/closure";
import { documentRoutes } from "./routes/documents";
import { memberRoutes } from "./routes/members";
import { shareRoutes } from "./routes/shares";
import { shelfRoutes } from "./routes/shelf";
import { stageRoutes } from "./routes/stage";
import { SYNC_SUBPROTOCOL, syncRoutes } from "./routes/sync";
import { CloudState } from "./state";
import { Traffic } from "./traffic";

const ROUTE_MODULES: ((service: Service) => void)[] = [
  accountRoutes,
  closureRoutes,
  documentRoutes,
  assetRoutes,
  aiRoutes,
  memberRoutes,
  shareRoutes,
  shelfRoutes,
  stageRoutes,
  castRoutes,
  syncRoutes,
];

const BASE_PATH = "/api";
const LOOPBACK_ORIGIN = /^https?:\/\/(localhost|127\.0\.0\.1)(:\d+)?$/;

/** The password of the accounts that `signIn` creates. */
export const TEST_PASSWORD = "correct horse";

function createApp(traffic: Traffic): App {
  const app: App = new Hono();
  app.use(cors({ origin: (origin) => (LOOPBACK_ORIGIN.test(origin) ? origin : null) }));
  // Comes after cors, which answers preflight requests itself. Those are therefore not logged and
  // do not use up a fault.
  app.use(traffic.middleware(BASE_PATH));
  app.notFound((c) => c.json({ code: "NOT_FOUND" }, 404));
  // A Refusal thrown anywhere in a route becomes its own status and code. Anything else is
  // unexpected: it is logged, and the client learns only INTERNAL_ERROR.
  app.onError((failure, c) => {
    if (failure instanceof Refusal) {
      return c.json({ code: failure.code, error: failure.message }, failure.status);
    }
    console.error(failure);
    return c.json({ code: "INTERNAL_ERROR" }, 500);
  });
  return app;
}

/** Starts a stand-in for the cloud service on loopback. Port 0 takes any that is free. */
export async function startCloudService({ port = 0 } = {}) {
  const [state, traffic] = [new CloudState(), new Traffic()];
  const app = createApp(traffic);
  // Filled while the modules are mounted below, and read at each upgrade.
  const socketRoutes: Parameters<Service["onSocket"]>[] = [];
  const onSocket: Service["onSocket"] = (...route) => socketRoutes.push(route);
  for (const mount of ROUTE_MODULES)
    mount({ app: app.basePath(BASE_PATH), state, traffic, onSocket });

  const sockets = new WebSocketServer({
    noServer: true,
    // Never the other subprotocol, which holds the token.
    handleProtocols: (offered) => offered.has(SYNC_SUBPROTOCOL) && SYNC_SUBPROTOCOL,
  });
  // The clients under test share this process, and must keep its own Request and Response.
  const server = createServer(getRequestListener(app.fetch, { overrideGlobalObjects: false }));
  server.on("upgrade", async (request, stream, head) => {
    // An error event without a listener would be thrown and could end the whole process, for
    // instance when a client vanishes during the wait below.
    stream.on("error", () => stream.destroy());
    // Cuts the base off by length, so "/api/v0/sync" becomes "/v0/sync", the form that socket
    // patterns and traffic lines use.
    const path = (request.url ?? "").slice(BASE_PATH.length);
    const headers = Object.fromEntries(
      Object.entries(request.headers).map(([name, value]) => [name, String(value)]),
    );
    const { drop, refuse } = await traffic.meet({ line: `OPEN ${path}`, headers });
    const [pattern, serve] = socketRoutes.find(([candidate]) => candidate.test(path)) ?? [];
    // There is no HTTP answer for a failed upgrade: an unknown path and either kind of fault all
    // cut the connection.
    if (!pattern || !serve || drop || refuse) return void stream.destroy();
    const params = (pattern.exec(path) ?? []).slice(1).map(decodeURIComponent);
    sockets.handleUpgrade(request, stream, head, (socket) => serve(socket, { params, headers }));
  });

  // The address is known only once the server listens, and with port 0 it is the one place that
  // tells which port was chosen.
  await once(server.listen(port, "127.0.0.1"), "listening");
  const address = server.address();
  const base = `http://127.0.0.1:${typeof address === "object" ? address?.port : port}${BASE_PATH}`;
  const codes = new Map<string, string>();
  state.on("email", ({ to, code }) => codes.set(to, code));

  function dropSockets(): void {
    for (const socket of sockets.clients) socket.terminate();
  }

  return {
    base,
    state,
    traffic,
    dropSockets,
    /** The code in the last e-mail to this address. */
    codeSentTo: (email: string) => codes.get(email) ?? "",
    /** A new session without any request. The account is created when it does not exist. */
    signIn(email: string): CloudAccount {
      // An existing account keeps its own password; TEST_PASSWORD applies only to one created
      // here.
      const account = state.accountByEmail(email) ?? state.createAccount(email, TEST_PASSWORD);
      const { token } = state.startSession(account);
      return { token, email: account.email, accountId: account.id, apiBase: base };
    },
    /** Ends every session of the account, as if their time had run out. */
    expireSignIn(accountId: string): void {
      state.endSessions(state.sessionsOf(accountId));
    },
    async close(): Promise<void> {
      // Upgraded sockets are no longer among the connections that closeAllConnections ends, so
      // they are terminated separately.
      dropSockets();
      server.close();
      server.closeAllConnections();
    },
  };
}

export type CloudService = Awaited<ReturnType<typeof startCloudService>>;
