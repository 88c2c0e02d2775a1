/*
 * Keeps documents in step between sockets by storing incoming updates and passing them on. A peer
 * first sends HELLO, which ties the socket to one document or to the catalogue; the other kinds of
 * frame then work on that joined document. A commit appends to the document's history,
 * acknowledges the durable version, and is then forwarded to live peers, while members who are not
 * following live are told that their catalogue changed. Access is checked again at each frame, and
 * events from the shared state push role changes and ended sessions to peers that are silent.
 */
import { JsonObject, NonEmptyText, readLineageOf } from "@velmora/format";
import type { CloudRole } from "@velmora/model";
import * as v from "valibot";
import type { WebSocket } from "ws";
import { type Frame, linkFrames } from "../frameLink";
import { History } from "../history";
import { checked, credentialOf, type Handshake, Refusal, type Service } from "../http";
import type { StoredDocument } from "../state";

export const SYNC_SUBPROTOCOL = "tessun.sync.v1";
const CATALOG = "#catalog";
const encoding = "loro-v1";

const FrameSchema = v.object({
  protocolVersion: v.literal(2),
  kind: v.picklist(["HELLO", "SYNC_STATE", "UPDATE", "PRESENCE"]),
  documentId: NonEmptyText,
  sessionId: NonEmptyText,
  requestId: NonEmptyText,
  payload: JsonObject,
});
type Request = v.InferOutput<typeof FrameSchema>;

const HelloSchema = v.object({
  supportedFormatVersions: v.pipe(v.array(v.string()), v.includes("0.1.0")),
  capabilities: v.array(v.string()),
});

/**
 * Versions travel as decimal text and are counted as numbers here: the baseVersion "12" becomes
 * 12, while "-1" or "1.5" is refused because they are not digits alone.
 */
const UpdateSchema = v.object({
  encoding: v.literal(encoding),
  batchId: NonEmptyText,
  updateBase64: NonEmptyText,
  assetIds: v.array(v.string()),
  baseVersion: v.pipe(v.string(), v.digits(), v.transform(Number)),
});

/** One socket, and what its last HELLO asked for. */
interface Peer {
  token: string | undefined;
  link: ReturnType<typeof linkFrames>;
  /**
   * Absent until a HELLO succeeds in authenticating, and again once the session has ended.
   * Broadcasts choose their receivers by it, so a peer without it gets none.
   */
  hello?: { accountId: string; documentId: string; sessionId: string; capabilities: string[] };
  /** The role that we last told it. */
  role?: CloudRole;
}

/** A browser cannot set handshake headers, so the subprotocol alone may carry the token. */
function tokenOf({ headers }: Handshake): string | undefined {
  const encoded = /tessun\.token-b64\.([\w-]+)/.exec(headers["sec-websocket-protocol"] ?? "")?.[1];
  if (encoded) return Buffer.from(encoded, "base64url").toString();
  return credentialOf(headers.authorization, "Bearer") ?? headers["x-tessun-token"];
}

function send(peer: Peer, kind: string, about: Frame, payload: object): void {
  // A catalogue announcement answers no request and names only a document, so the session and
  // request ids fall back to empty text.
  const { documentId, sessionId = "", requestId = "" } = about;
  peer.link.send({ protocolVersion: 2, kind, documentId, sessionId, requestId, payload });
}

function reject(peer: Peer, about: Frame, { status, code, message }: Refusal): void {
  // A document that is gone is as closed to the peer as one that was never its own.
  const payload = { code: status === 404 ? "FORBIDDEN" : code, message };
  // NEED_DEPENDENCIES is a kind of frame in its own right, and other codes travel inside a REJECT.
  send(peer, code === "NEED_DEPENDENCIES" ? code : "REJECT", about, payload);
  if (code === "UNAUTHORIZED") peer.link.close();
}

function sendState(peer: Peer, about: Frame, { history }: StoredDocument, extra?: object): void {
  send(peer, "SYNC_STATE", about, {
    role: peer.role,
    knownVersion: String(history?.version ?? 0),
    encoding,
    lineage: history?.lineage,
    versionVectorBase64: history?.vectorBase64(),
    ...extra,
  });
}

/** The payload's lineage, which must be the document's once that has one. */
function lineageIn({ payload }: Request, { id, history }: StoredDocument) {
  const lineage = readLineageOf(id, payload.lineage);
  // While the document has no history, any readable lineage is accepted, and the first commit
  // fixes it. From then on the bootstrapId must match.
  if (lineage && (!history || history.lineage.bootstrapId === lineage.bootstrapId)) return lineage;
  throw new Refusal(409, "LINEAGE_MISMATCH", "本机与云端的文档来自不同的历史，无法合并。");
}

export function syncRoutes({ state, traffic, onSocket }: Service): void {
  const peers = new Set<Peer>();
  const following = (documentId: string, capability: string) =>
    [...peers].filter(
      ({ hello }) => hello?.documentId === documentId && hello.capabilities.includes(capability),
    );

  function announceCatalog(accountIds: string[], except: Peer[] = []): void {
    for (const peer of peers) {
      const { accountId = "", capabilities = [] } = peer.hello ?? {};
      const wanted = accountIds.includes(accountId) && capabilities.includes("catalog-watch-v1");
      if (wanted && !except.includes(peer)) {
        send(peer, "SYNC_STATE", { documentId: CATALOG }, { catalogChanged: true });
      }
    }
  }

  function greet(peer: Peer, request: Request): void {
    const { documentId, sessionId } = request;
    const { account } = state.authenticate(peer.token);
    const { capabilities } = checked(HelloSchema, request.payload);
    // The peer is put on the catalogue first and moved to the document only after access has
    // succeeded. If access throws, it still hears catalogue news but receives nothing about the
    // document.
    peer.hello = { accountId: account.id, documentId: CATALOG, sessionId, capabilities };
    if (documentId === CATALOG) {
      send(peer, "SYNC_STATE", request, { catalogChanged: false });
      return;
    }
    const { document, role } = state.access(account, documentId, "viewer");
    peer.hello.documentId = documentId;
    peer.role = role;
    sendState(peer, request, document);
  }

  /** The document that the peer has joined. Its token and role are checked at every frame. */
  function joined(peer: Peer, { documentId }: Request, least: CloudRole): StoredDocument {
    const { document } = state.access(state.authenticate(peer.token).account, documentId, least);
    // Access alone is not enough: a peer that may read two documents must send a new HELLO before
    // it works on the other one.
    if (peer.hello?.documentId !== documentId) throw new Refusal(400, "HELLO_REQUIRED", "");
    return document;
  }

  function catchUp(peer: Peer, request: Request): void {
    const document = joined(peer, request, "viewer");
    lineageIn(request, document);
    const updateBase64 = document.history?.since(
      checked(NonEmptyText, request.payload.versionVectorBase64),
    );
    // With no history, or nothing newer than the peer's version vector, the list is empty and the
    // answer still carries the current state.
    const missingUpdates = updateBase64 ? [{ encoding, updateBase64 }] : [];
    sendState(peer, request, document, { missingUpdates });
  }

  function publish(author: Peer, request: Request, document: StoredDocument, update: object) {
    document.updatedAt = state.stamp();
    const live = following(document.id, "loro-live-v1");
    for (const peer of live.filter((other) => other !== author)) {
      send(peer, "UPDATE", request, { ...update, encoding, recipientRole: peer.role });
    }
    // Viewers do not apply live updates: they learn from the catalogue that there is more to pull.
    const inStep = live.filter(({ role }) => role !== "viewer");
    announceCatalog([...document.members.keys()], inStep);
  }

  function commit(peer: Peer, request: Request): void {
    const document = joined(peer, request, "editor");
    const { batchId, updateBase64, baseVersion } = checked(UpdateSchema, request.payload);
    const lineage = lineageIn(request, document);
    // A new history is attached to the document only after append has succeeded. If append throws,
    // the document stays without content and without a lineage.
    const history = document.history ?? new History(lineage);
    const before = history.version;
    // A peer may be behind but not ahead: at version 5, a base of 3 passes and a base of 6 is
    // refused.
    if (baseVersion > before) throw new Refusal(409, "BASE_VERSION_MISMATCH", "云端版本冲突。");

    // A client may repeat a batch whose acknowledgement it missed. Say the batch became version 5
    // and the history is now at 7: nothing is appended, 5 is acknowledged again, and as 5 is not
    // above 7 nothing is published.
    if (!document.batches.has(batchId)) history.append(updateBase64);
    const version = document.batches.get(batchId) ?? history.version;
    document.history = history;
    document.batches.set(batchId, version);
    const durable = {
      durableVersion: String(version),
      versionVectorBase64: history.vectorBase64(version),
    };
    send(peer, "DURABLE_ACK", request, { ...durable, batchIds: [batchId] });
    if (version > before) publish(peer, request, document, { ...durable, updateBase64, lineage });
  }

  function relayPresence(peer: Peer, request: Request): void {
    // Joining is checked for the sender, and the payload is relayed as it came, without being
    // stored.
    const others = following(joined(peer, request, "viewer").id, "presence");
    for (const other of others)
      if (other !== peer) send(other, "PRESENCE", request, request.payload);
  }

  const takers = { HELLO: greet, SYNC_STATE: catchUp, UPDATE: commit, PRESENCE: relayPresence };

  onSocket(/^\/v0\/sync$/, (socket: WebSocket, handshake) => {
    // A client cannot see why a handshake failed, so a bad token is refused at its first frame.
    const peer: Peer = {
      token: tokenOf(handshake),
      link: linkFrames(socket, traffic, {
        kindOf: ({ kind }) => kind,
        take(frame) {
          const request = checked(FrameSchema, frame);
          takers[request.kind](peer, request);
        },
        refuse: (frame, refusal) => reject(peer, frame, refusal),
      }),
    };
    peers.add(peer);
    socket.on("close", () => peers.delete(peer));
  });

  state.on("sessionEnded", ({ token }) => {
    for (const peer of peers) {
      // A peer that has not said HELLO has no frame to answer. Its next one fails in authenticate,
      // because the session is removed before this event.
      if (peer.token !== token || !peer.hello) continue;
      reject(peer, peer.hello, new Refusal(401, "UNAUTHORIZED", "登录已失效，请重新登录。"));
      // Cleared at once, so that no broadcast picks this peer between the closing of its link and
      // the socket's close event.
      peer.hello = undefined;
    }
  });

  state.on("accessChanged", (document, accountIds) => {
    // A purged document is missing from the map and a trashed one carries deletedAt. Either way
    // the role becomes undefined and its followers are turned away.
    const isOpen = state.documents.has(document.id) && !document.deletedAt;
    for (const peer of following(document.id, "loro-live-v1")) {
      const { hello } = peer;
      const role = isOpen ? document.members.get(hello?.accountId ?? "") : undefined;
      if (!hello || role === peer.role) continue;
      // Set before sendState, which reports the role from the peer.
      peer.role = role;
      if (role) {
        sendState(peer, hello, document);
      } else {
        reject(peer, hello, new Refusal(403, "FORBIDDEN", "当前账户没有权限访问这份文档。"));
        // Changed only after the rejection, which must still name the lost document. The peer then
        // remains a catalogue listener.
        hello.documentId = CATALOG;
      }
    }
    announceCatalog(accountIds);
  });
}
