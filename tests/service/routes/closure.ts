/*
 * Closes an account in two calls: the GET lists the documents it owns so the user can see what is
 * at stake, and the POST carries the closure out. The POST checks the address and the password
 * before it changes anything, then ends the sessions, settles each document, revokes the account's
 * publications and removes its data and the account.
 */
import * as v from "valibot";
import { bodyOf, Refusal, type Service, signedIn } from "../http";
import type { Account, StoredDocument } from "../state";
import { checkPassword } from "./accounts";
import { titleOf } from "./documents";
import { ownersBesides, setMember } from "./members";

export function closureRoutes({ app, state }: Service): void {
  const documentsOf = (account: Account) =>
    [...state.documents.values()].filter(({ members }) => members.has(account.id));
  const owns = (account: Account, { members }: StoredDocument) =>
    members.get(account.id) === "owner";

  app.get("/v0/account-closure", (c) => {
    const { account } = signedIn(c, state);
    const ownedDocuments = documentsOf(account)
      .filter((document) => owns(account, document))
      .map((document) => ({
        id: document.id,
        title: titleOf(document),
        otherOwners: ownersBesides(document, account.id).length,
        trashed: document.deletedAt !== null,
        purgePending: false,
      }));
    return c.json({ state: "ready", supported: true, requiresPassword: true, ownedDocuments });
  });

  app.post("/v0/account-closure", async (c) => {
    const { account } = signedIn(c, state);
    const body = await bodyOf(c, {
      email: v.string(),
      currentPassword: v.string(),
      acknowledge: v.literal(true),
      stageAuthorTokens: v.array(v.string()),
    });
    if (state.accountByEmail(body.email) !== account) {
      throw new Refusal(400, "EMAIL_MISMATCH", "填写的邮箱与当前账户不一致。");
    }
    checkPassword(account, body.currentPassword);

    state.endSessions(state.sessionsOf(account.id));
    for (const document of documentsOf(account)) {
      // A document with no other owner is purged, even if it has other members. Otherwise the
      // account just leaves it, which setMember allows because another owner remains.
      if (ownersBesides(document, account.id).length === 0) state.purge(document);
      else setMember(state, document, account.id, undefined);
    }
    for (const publication of state.publications.values()) {
      if (publication.accountId === account.id) state.revokePublication(publication);
    }
    state.ai.forget(account.id);
    state.accounts.delete(account.id);
    return c.json({ state: "closed" });
  });
}
