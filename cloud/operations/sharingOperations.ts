/*
 * Carries out the sharing actions of a document, which deal with its links and its members. Each
 * action settles on a document id, then has withAccount supply the signed-in account and turn what
 * is thrown into a reported failure. Link actions turn the model's one list to their document
 * before they ask the service, and write to it afterwards only while document and account still
 * match. Member actions do not touch that list and return the service's answer or a bare ok.
 */
import { messageOf } from "@velmora/format";
import {
  type ActionResult,
  type CloudAccount,
  type Core,
  failure,
  type ShareLink,
  type SharingActions,
} from "@velmora/model";
import {
  addDocumentCollaborator,
  listDocumentCollaborators,
  previewCollaboratorInvite,
  removeDocumentCollaborator,
  updateDocumentCollaboratorRole,
} from "../service/members";
import {
  createDocumentShareLink,
  listDocumentShareLinks,
  revokeDocumentShareLink,
} from "../service/shares";
import { isListedInCloud } from "../sync/accountBinding";
import { boundMarkOf, hasUnsentEdits } from "../sync/localCopy";
import { pushDocumentToCloud } from "../sync/push";
import { isSameAccount } from "../sync/signIn";
import { type AccountNeed, SIGN_IN_FIRST, withAccount } from "./withAccount";

type Body<Fields> = (account: CloudAccount, documentId: string) => Promise<ActionResult<Fields>>;

/** The model's one list of links, which is that of the document last asked about. */
class ShareLinkList {
  private readonly core: Core;
  private listingsAsked = 0;
  private listingShown = 0;

  constructor(core: Core) {
    this.core = core;
  }

  /**
   * Empties the list on a change of document, so that the rows of one document do not stand under
   * the id of another. For the same document the known rows stay.
   */
  turnTo(documentId: string): void {
    if (this.core.latestModel.shareLinksDocumentId === documentId) return;
    this.core.setModel({ shareLinksDocumentId: documentId, shareLinks: [] });
  }

  /** Does nothing when the list has turned to another document or account. */
  change(
    account: CloudAccount,
    documentId: string,
    change: (links: ShareLink[]) => ShareLink[],
  ): void {
    const { shareLinksDocumentId, shareLinks } = this.core.latestModel;
    if (shareLinksDocumentId !== documentId || !isSameAccount(this.core, account)) return;
    this.core.setModel({ shareLinks: change(shareLinks) });
  }

  /** Rejects when the listing fails, and then keeps the known rows: those links still work. */
  async reload(account: CloudAccount, documentId: string): Promise<void> {
    const listing = ++this.listingsAsked;
    const links = await listDocumentShareLinks(account, documentId);
    // Listings 1 and 2 may be under way together. If 2 answers first, listingShown is 2 and the
    // answer to 1 is dropped, as 1 < 2. A listing that fails rejects before this and leaves the
    // number as it was.
    if (listing < this.listingShown) return;
    this.listingShown = listing;
    this.change(account, documentId, () => links);
  }

  /** After a change that succeeded, a failed listing is only worth a remark. */
  reloadAfterChange(account: CloudAccount, documentId: string): Promise<{ message?: string }> {
    return this.reload(account, documentId).then(
      () => ({}),
      (error) => ({ message: `分享链接列表未能刷新：${messageOf(error)}` }),
    );
  }
}

export function createSharingOperations(core: Core): SharingActions {
  const links = new ShareLinkList(core);

  function withDocument<Fields>(
    given: string | undefined,
    need: Required<AccountNeed>,
    body: Body<Fields>,
  ) {
    // Taken at the call, before withAccount waits for the startup state, so a document opened
    // meanwhile does not become the target.
    const id = given ?? core.latestModel.document?.id;
    return withAccount(
      core,
      async (account) => (id ? body(account, id) : failure(need.refusal)),
      need,
    );
  }

  function withLinks<Fields>(given: string | undefined, refusal: string, body: Body<Fields>) {
    return withDocument(given, { refusal }, (account, id) => {
      // Only here are account and id certain, so a refused action leaves the list as it is. It
      // comes before the body because change ignores a document that the list is not turned to.
      links.turnTo(id);
      return body(account, id);
    });
  }

  function withMembers<Fields>(given: string | undefined, body: Body<Fields>) {
    return withDocument(given, { refusal: "请先登录云账户并打开文档。" }, body);
  }

  function changeMembers(
    given: string | undefined,
    change: (account: CloudAccount, id: string) => Promise<unknown>,
  ) {
    return withMembers(given, (account, id) => change(account, id).then(() => ({ ok: true })));
  }

  return {
    refreshShareLinks: (documentId) =>
      withLinks(documentId, "请先登录并打开已同步的云端文档。", async (account, id) => {
        await links.reload(account, id);
        return { ok: true };
      }),

    createShareLink: (documentId) =>
      withLinks<{ url: string }>(
        documentId,
        "请先登录云账户后再生成分享链接。",
        async (account, id) => {
          // A failed push ends the action before a link exists, so no link is made for a cloud
          // copy that lacks the edits of this device.
          if (hasUnsentEdits(core, id, boundMarkOf(core, id, account, isListedInCloud(core, id)))) {
            const push = await pushDocumentToCloud(core, account, id, { interactive: true });
            if (!push.ok) return failure(push.message);
          }
          const { token: _, ...created } = await createDocumentShareLink(account, id);
          const remark = await links.reloadAfterChange(account, id);
          // Comes after the reload, which replaces the rows as a whole and could take the url off
          // again. If the reload failed or its answer was dropped, the link may not be among the
          // rows and is put in front.
          links.change(account, id, (known) =>
            known.some((link) => link.id === created.id)
              ? known.map((link) => (link.id === created.id ? { ...link, url: created.url } : link))
              : [created, ...known],
          );
          return { ok: true, url: created.url, ...remark };
        },
      ),

    revokeShareLink: (linkId, documentId) =>
      withLinks(documentId, SIGN_IN_FIRST, async (account, id) => {
        await revokeDocumentShareLink(account, id, linkId);
        // Set only once the service has revoked the link, so a refusal leaves the row untouched.
        // If the listing that follows fails, the link still shows as revoked and without its url.
        const revokedAt = new Date().toISOString();
        links.change(account, id, (known) =>
          known.map((link) => (link.id === linkId ? { ...link, url: undefined, revokedAt } : link)),
        );
        return { ok: true, ...(await links.reloadAfterChange(account, id)) };
      }),

    listDocumentMembers: (documentId) =>
      withMembers(documentId, async (account, id) => ({
        ok: true,
        ...(await listDocumentCollaborators(account, id)),
      })),

    previewMemberInvite: (accountId, email, documentId) =>
      withMembers(documentId, async (account, id) => ({
        ok: true,
        ...(await previewCollaboratorInvite(account, id, accountId, email)),
      })),

    addDocumentMember: (invite, documentId) =>
      changeMembers(documentId, (account, id) => addDocumentCollaborator(account, id, invite)),

    setDocumentMemberRole: (accountId, role, documentId) =>
      changeMembers(documentId, (account, id) =>
        updateDocumentCollaboratorRole(account, id, accountId, role),
      ),

    removeDocumentMember: (accountId, documentId) =>
      changeMembers(documentId, (account, id) =>
        removeDocumentCollaborator(account, id, accountId),
      ),
  };
}
