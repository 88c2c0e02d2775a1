/*
 * Shows and changes who belongs to a document and in which role. Inviting, changing a role and
 * removing a member all end in setMember, which keeps the owner rule, and answer with the new list
 * and its aclVersion. Preview and invitation both go through invitee, so they accept the same
 * pairs of account id and e-mail address.
 */
import { CLOUD_ROLES, type CloudRole } from "@velmora/model";
import type { Context } from "hono";
import * as v from "valibot";
import { bodyOf, found, Refusal, type Service, signedIn } from "../http";
import type { CloudState, StoredDocument } from "../state";
import { documentIn } from "./documents";

const membership = { accountId: v.string(), role: v.picklist(CLOUD_ROLES) };

export function ownersBesides({ members }: StoredDocument, accountId: string): string[] {
  return [...members].flatMap(([id, role]) => (role === "owner" && id !== accountId ? id : []));
}

/** Gives an account a role, or with none removes it. A document always keeps an owner. */
export function setMember(
  state: CloudState,
  document: StoredDocument,
  accountId: string,
  role: CloudRole | undefined,
): void {
  // An owner who will still be there after the change: the account itself if it is to be one, or
  // else the first other owner. With owners A and B, removing A gives B; with A alone there is
  // none, and the change is refused before anything is touched.
  const heir = role === "owner" ? accountId : ownersBesides(document, accountId)[0];
  if (!heir) throw new Refusal(409, "LAST_OWNER", "文档至少需要一位所有者。");
  state.changeAccess(document, () => {
    if (role) document.members.set(accountId, role);
    else document.members.delete(accountId);
    // Moves ownerId only if it named this account. An account that stays owner is its own heir, so
    // nothing changes for it.
    if (document.ownerId === accountId) document.ownerId = heir;
    document.aclVersion++;
  });
}

export function memberRoutes({ app, state }: Service): void {
  function answerWithAcl(c: Context, { aclVersion, members }: StoredDocument) {
    const listed = [...members].map(([accountId, role]) => ({ accountId, role }));
    return c.json({ aclVersion, members: listed });
  }

  function invitee(accountId: string, email: string) {
    const account = state.accountByEmail(email);
    // An unknown address and one that belongs to another id get the same answer, which does not
    // tell which of the two was wrong.
    return found(account?.id === accountId ? account : undefined, "账户 ID 与邮箱不匹配。");
  }

  function changeMember(c: Context, document: StoredDocument, id: string, role?: CloudRole) {
    // setMember would add an id that is not a member yet, so this keeps a role change from
    // bypassing the invitation.
    found(document.members.get(id), "该账户不是这份文档的成员。");
    setMember(state, document, id, role);
    return answerWithAcl(c, document);
  }

  app.get("/v0/documents/:id/acl", (c) =>
    answerWithAcl(c, documentIn(c, state, "viewer").document),
  );

  app.get("/v0/documents/:id/members/identities", (c) => {
    const { document } = documentIn(c, state, "owner");
    // The hint keeps the first character and what follows the last @, so "anna" before the @
    // becomes "a***". The lazy group stops at one character because the rest of the pattern can
    // match from there.
    const identities = [...document.members.keys()].map((accountId) => ({
      accountId,
      hint: state.accounts.get(accountId)?.email.replace(/^(.{1,2}?).*@/, "$1***@"),
    }));
    return c.json({ identities });
  });

  app.post("/v0/documents/:id/members/preview", async (c) => {
    documentIn(c, state, "owner");
    const body = await bodyOf(c, { accountId: v.string(), email: v.string() });
    const { id, email } = invitee(body.accountId, body.email);
    return c.json({ accountId: id, email });
  });

  app.post("/v0/documents/:id/members", async (c) => {
    const { document } = documentIn(c, state, "owner");
    const body = await bodyOf(c, { ...membership, expectedEmail: v.string() });
    const { id } = invitee(body.accountId, body.expectedEmail);
    if (document.members.has(id)) throw new Refusal(409, "ALREADY_MEMBER", "该账户已是协作成员。");
    setMember(state, document, id, body.role);
    return answerWithAcl(c, document);
  });

  app.put("/v0/documents/:id/acl", async (c) => {
    const { document } = documentIn(c, state, "owner");
    const { accountId, role } = await bodyOf(c, membership);
    return changeMember(c, document, accountId, role);
  });

  app.delete("/v0/documents/:id/members/:accountId", (c) => {
    const accountId = c.req.param("accountId");
    // Members may remove themselves in any role, but removing someone else takes an owner. A sole
    // owner who tries to leave is still refused by setMember.
    const leaving = accountId === signedIn(c, state).account.id;
    return changeMember(c, documentIn(c, state, leaving ? "viewer" : "owner").document, accountId);
  });
}
