/*
 * Holds the service's data in memory and the rules that decide who may do what with it. Routes
 * turn a token into an account through authenticate, then pass that account to access, which
 * either returns the document with the caller's role or throws a Refusal. Changes that concern
 * connected clients are announced as events after the maps or flags have been updated, so a
 * listener that reads the state sees the new situation. Nothing here is written to disk.
 */
import { createHash, randomBytes } from "node:crypto";
import { EventEmitter } from "node:events";
import type { CloudRole, LibraryShelfSnapshot } from "@velmora/model";
import { AiState } from "./ai/state";
import type { History } from "./history";
import { found, Refusal } from "./http";

export const DAY_MS = 86_400_000;

export interface Account {
  id: string;
  email: string;
  passwordHash: string;
  shelf?: LibraryShelfSnapshot;
}

export interface Session {
  id: string;
  token: string;
  account: Account;
  createdAt: string;
  expiresAt: string;
  userAgent: string | null;
}

export interface Image {
  mimeType: string;
  bytes: Uint8Array<ArrayBuffer>;
}

export interface Share {
  id: string;
  token: string;
  expiresAt: string;
  revokedAt: string | null;
}

export interface StoredDocument {
  id: string;
  /** As given at creation. Once there is content, that names the document. */
  title: string;
  ownerId: string;
  updatedAt: string;
  deletedAt: string | null;
  /**
   * Roles by account id. The access check reads this map and not ownerId, so an owner needs an
   * entry here too.
   */
  members: Map<string, CloudRole>;
  aclVersion: number;
  history?: History;
  /** The durable version that each batch became. */
  batches: Map<string, number>;
  images: Map<string, Image>;
  shares: Share[];
  /** Presentation drafts by logical id. */
  drafts: Map<string, { document: object; updatedAt: string }>;
}

export interface Publication {
  id: string;
  accountId: string;
  authorToken: string;
  sourceDocumentId: string;
  publishedAt: string;
  content: Record<string, unknown>;
  images: Map<string, Image>;
  revoked: boolean;
}

interface Events {
  email: [{ to: string; code: string }];
  sessionEnded: [Session];
  /** Its existence or its members changed. These accounts' catalogues may show it. */
  accessChanged: [StoredDocument, accountIds: string[]];
  publicationChanged: [Publication];
  publicationRevoked: [Publication];
}

/**
 * A higher rank includes the rights of the lower ones, so roles are compared by number.
 */
const RANKS: Record<CloudRole, number> = { viewer: 0, editor: 1, owner: 2 };

export const newId = (prefix: string) => `${prefix}-${randomBytes(9).toString("base64url")}`;
/**
 * 24 random bytes become 32 base64url characters, with no padding.
 */
export const newToken = () => randomBytes(24).toString("base64url");
export const hashPassword = (password: string) =>
  createHash("sha256").update(password).digest("hex");
export const timeIn = (milliseconds: number) => new Date(Date.now() + milliseconds).toISOString();
/**
 * A time equal to now has already passed.
 */
export const hasPassed = (time: string) => Date.parse(time) <= Date.now();

/** Everything that the service knows, in memory, and the checks that all routes share. */
export class CloudState extends EventEmitter<Events> {
  readonly accounts = new Map<string, Account>();
  readonly sessions = new Map<string, Session>();
  readonly documents = new Map<string, StoredDocument>();
  readonly publications = new Map<string, Publication>();
  readonly ai = new AiState();
  /** How images come in: through a storage address, through us, or as on an older service. */
  uploadMode: "direct" | "proxy" | "unsupported" = "direct";
  private lastStamp = 0;

  /** The time now, and never the same twice: clients compare these for equality. */
  stamp(): string {
    // Three calls within millisecond 1000 give 1000, 1001 and 1002. In a burst the stamps run
    // ahead of the clock, and if the clock is set back they still rise.
    this.lastStamp = Math.max(Date.now(), this.lastStamp + 1);
    return new Date(this.lastStamp).toISOString();
  }

  accountByEmail(email: string): Account | undefined {
    // Addresses are stored in lower case, so the search lowers its argument too, and "Ann@x" finds
    // "ann@x".
    return [...this.accounts.values()].find((account) => account.email === email.toLowerCase());
  }

  createAccount(email: string, password: string): Account {
    if (this.accountByEmail(email)) throw new Refusal(409, "EMAIL_TAKEN", "该邮箱已注册。");
    const id = newId("acct");
    const account = { id, email: email.toLowerCase(), passwordHash: hashPassword(password) };
    this.accounts.set(id, account);
    return account;
  }

  startSession(account: Account, userAgent: string | null = null): Session {
    const [id, token, createdAt] = [newId("sess"), newToken(), this.stamp()];
    const session = { id, token, account, userAgent, createdAt, expiresAt: timeIn(30 * DAY_MS) };
    // Keyed by token rather than by id, since the token is what a request brings.
    this.sessions.set(token, session);
    return session;
  }

  sessionsOf(accountId: string): Session[] {
    return [...this.sessions.values()].filter(({ account }) => account.id === accountId);
  }

  endSessions(sessions: Session[]): void {
    for (const session of sessions) {
      // Removed before the event, so a listener that authenticates with this token is already
      // refused.
      this.sessions.delete(session.token);
      this.emit("sessionEnded", session);
    }
  }

  authenticate(token: string | undefined): Session {
    const session = this.sessions.get(token ?? "");
    // Expiry is noticed here, when the token is used. It emits no sessionEnded, and the session
    // stays in the map.
    if (!session || hasPassed(session.expiresAt)) throw new Refusal(401, "UNAUTHORIZED", "未授权");
    return session;
  }

  /** A document on which the account has at least this role. */
  access(account: Account, id: string, least: CloudRole, { inTrash = false } = {}) {
    const document = found(this.documents.get(id), "云端没有这份文档。");
    const role = document.members.get(account.id);
    if (!role) throw new Refusal(403, "FORBIDDEN", "当前账户没有权限访问这份文档。");
    if (document.deletedAt && !inTrash) throw new Refusal(404, "TRASHED", "文档已在云端回收站。");
    // An editor who needs owner has 1 against 2 and gets the owner message; a viewer who needs
    // editor has 0 against 1 and gets READ_ONLY. A least role of viewer refuses no member.
    if (RANKS[role] < RANKS[least]) {
      throw least === "owner"
        ? new Refusal(403, "FORBIDDEN", "只有文档所有者可以进行这项操作。")
        : new Refusal(403, "READ_ONLY", "当前账户对该文档仅有只读权限。");
    }
    return { document, role };
  }

  /** Changes who sees the document, and tells everyone who did before or does now. */
  changeAccess(document: StoredDocument, change: () => unknown): void {
    // Copied into an array before the change, because the map's keys are read live and a removed
    // member would be missing. An account that stays a member appears twice in the event's list.
    const before = [...document.members.keys()];
    change();
    document.updatedAt = this.stamp();
    this.emit("accessChanged", document, [...before, ...document.members.keys()]);
  }

  purge(document: StoredDocument): void {
    // Deleting inside the change means that listeners of accessChanged no longer find the document
    // in the map, though they receive the object with its members.
    this.changeAccess(document, () => this.documents.delete(document.id));
  }

  revokePublication(publication: Publication): void {
    // The flag is set before the event, and the entry stays in the map, so readers can be told
    // that the publication ended rather than that it is unknown.
    publication.revoked = true;
    this.emit("publicationRevoked", publication);
  }
}
