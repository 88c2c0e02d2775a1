/*
 * Holds the collaborators of a document, the invite form's values and the operations that change
 * either. `useMemberList` reads the list while the share side is open and the user is signed in,
 * and retries until it succeeds. Changes go through `change`, which runs the operation and then
 * reads the list again, so what is shown comes from the service and not from a local guess. The
 * list and the invite fields are separate forms, keyed by account.
 */
import {
  type CloudRole,
  type CollaboratorMember,
  canReachCloud,
  needsSignIn,
  type Outcome,
} from "@velmora/model";
import { useForm, useOperationRunner } from "@velmora/ui";
import { useEffect } from "react";
import { accountKey } from "@/cloud/account/sheetContext";
import { tryParseInviteContactCard } from "@/cloud/inviteContactCard";
import { Timer } from "@/cloud/timer";
import { type ExportAndShareDialog, isInCloud, listedRole } from "./dialogContext";

interface InviteFields {
  accountId: string;
  email: string;
  cardText: string;
  role: CloudRole;
}

interface MemberList {
  /** Absent until they have been read. */
  members?: CollaboratorMember[];
  removingId?: string;
}

/**
 * Each failure doubles the wait: 5 s, then 10 s, then 20 s, with no upper limit as long as the
 * list is wanted.
 */
const FIRST_RETRY_MS = 5000;

const EMPTY_INVITE: InviteFields = { accountId: "", email: "", cardText: "", role: "editor" };

function useMemberList(dialog: ExportAndShareDialog) {
  const { model, documentId } = dialog;
  const { listDocumentMembers } = dialog.actions;
  // The key joins account and document, because a list read for one pair says nothing about
  // another.
  const list = useForm<MemberList>({}, `${accountKey(model)} ${documentId}`);
  const { set } = list;
  const signedIn = model.cloudAccount !== null && !needsSignIn(model);
  const wanted = dialog.visible && dialog.mode === "share" && signedIn;
  const inCloud = isInCloud(dialog);

  // Also when the map reaches the cloud: only then does it have members.
  useEffect(() => {
    if (!wanted) return;
    // Cleanup clears this flag as well as the timer: the timer stops a waiting retry, the flag a
    // request already under way.
    let current = true;
    const retry = new Timer();
    async function load(patienceMs: number) {
      const result = await listDocumentMembers(documentId);
      if (!current) return;
      if (result.ok) set({ members: result.members });
      // The service refuses a map that it does not hold: nobody else has that one.
      else if (!inCloud) set({ members: [] });
      // The card says that they are being read.
      else retry.arm(patienceMs, () => load(2 * patienceMs));
    }
    void load(FIRST_RETRY_MS);
    return () => {
      current = false;
      retry.clear();
    };
  }, [wanted, inCloud, documentId, listDocumentMembers, set]);

  return list;
}

/** Who may open the document in the cloud, and the owner's ways to change that. */
export function useMembers(dialog: ExportAndShareDialog) {
  const { visible, model, actions, messages, documentId } = dialog;
  // A runner of its own, apart from `dialog.runner`, so `busy` here tells only of member changes.
  // Both can report to the same messages.
  const runner = useOperationRunner(messages);
  const { values: list, set: setList } = useMemberList(dialog);
  const self = list.members?.find(({ isSelf }) => isSelf);
  const invite = useForm(EMPTY_INVITE, accountKey(model));
  const { set: setInvite } = invite;

  // Every opening or change of visibility to shown starts without a half-confirmed removal or an
  // old pasted card. Account ID, email and role are left as they were.
  useEffect(() => {
    if (!visible) return;
    setList({ removingId: undefined });
    setInvite({ cardText: "" });
  }, [visible, setList, setInvite]);

  // A refused operation returns at once and leaves the list alone. If only the second reading
  // fails, the old list stays and the change still counts as done.
  const change = (operation: () => Outcome) =>
    runner.runOp(async () => {
      const result = await operation();
      if (!result.ok) return result;
      const listing = await actions.listDocumentMembers(documentId);
      if (listing.ok) setList({ members: listing.members });
      return result;
    });

  // A card that cannot be parsed leaves the fields untouched. On success the card text is emptied,
  // which also hides the button that applied it; the chosen role is kept.
  function fillFromCard(): void {
    messages.clear();
    const parsed = tryParseInviteContactCard(invite.values.cardText, model.cloudAccount?.apiBase);
    if (!parsed.ok) {
      messages.setError(parsed.message);
      return;
    }
    setInvite({ accountId: parsed.card.accountId, email: parsed.card.email, cardText: "" });
    messages.setNotice("已从邀请卡片填入账户信息。");
  }

  // The service is asked about the account first, and a refusal there stops the invitation before
  // anything is added. Its answers take precedence over the typed values, which serve where an
  // answer is empty.
  async function sendInvite(): Outcome {
    const accountId = invite.values.accountId.trim();
    const email = invite.values.email.trim();
    const confirmed = await actions.previewMemberInvite(accountId, email, documentId);
    if (!confirmed.ok) return confirmed;
    const member = {
      accountId: confirmed.accountId || accountId,
      expectedEmail: confirmed.email || email,
      role: invite.values.role,
    };
    const result = await actions.addDocumentMember(member, documentId);
    if (result.ok) {
      setInvite({ accountId: "", email: "" });
      messages.setNotice("已添加协作成员。");
    }
    return result;
  }

  // The role in the member list decides about managing. Until that list is read, the directory's
  // role stands in.
  return {
    ...list,
    reachable: canReachCloud(model),
    invite,
    busy: runner.busy,
    mayManage: (self?.role ?? listedRole(dialog)) === "owner",
    fillFromCard,
    add: () => change(sendInvite),
    updateMemberRole: (accountId: string, role: CloudRole) =>
      change(() => actions.setDocumentMemberRole(accountId, role, documentId)),
    askToRemove: (removingId: string | undefined) => setList({ removingId }),
    // The question is withdrawn after the attempt without looking at its outcome, so a refused
    // removal has to be started again from the first tap.
    async remove(accountId: string): Promise<void> {
      await change(() => actions.removeDocumentMember(accountId, documentId));
      setList({ removingId: undefined });
    },
  };
}

export type Members = ReturnType<typeof useMembers>;
