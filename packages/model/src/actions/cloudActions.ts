/*
 * Types what a screen can ask of the cloud: accounts, documents, sharing and presence. Apart from
 * presence, each call returns an `Outcome`, whose success carries the named fields beside `ok`.
 * Check `ok` before reading them, since a failure has only its message.
 */
import type { ImportReport } from "@velmora/format";
import type { Outcome } from "../actionResult";
import type {
  AccountClosureRequest,
  AccountClosureStatus,
  CloudDeviceSession,
  CloudPasswordResetForm,
  CloudRegistrationForm,
} from "../cloudAccount";
import type { CloudRole, DocumentAcl, MemberInvite } from "../cloudDocuments";

export interface AccountActions {
  setCloudApiBase(base: string): Outcome;
  loginCloud(email: string, password: string): Outcome;
  /**
   * The waiting time comes only with a success; after a failure there is no `retryAfterSeconds` to
   * count down from.
   */
  requestRegistrationCode(
    email: string,
  ): Outcome<{ registrationId: string; retryAfterSeconds: number }>;
  registerCloud(form: CloudRegistrationForm): Outcome;
  requestPasswordResetCode(email: string): Outcome<{ resetId: string; retryAfterSeconds: number }>;
  resetCloudPassword(form: CloudPasswordResetForm): Outcome;
  changeCloudPassword(currentPassword: string, newPassword: string): Outcome;
  /**
   * Read `supported` as well as the list, since an empty `sessions` does not say by itself whether
   * listing is possible.
   */
  listCloudSessions(): Outcome<{ supported: boolean; sessions: CloudDeviceSession[] }>;
  revokeCloudSession(sessionId: string): Outcome;
  revokeOtherCloudSessions(): Outcome;
  logoutCloud(options?: { clearSyncedLocalCopies?: boolean }): Outcome;
  inspectAccountClosure(): Outcome<{ status: AccountClosureStatus }>;
  /**
   * Gives the same status type as the inspection, so one piece of code can show either.
   */
  closeCloudAccount(form: AccountClosureRequest): Outcome<{ status: AccountClosureStatus }>;
}

/** Here and below, a missing document id means the open document. */
export interface CloudDocumentActions {
  refreshCloudCatalog(): Outcome;
  /**
   * Among the calls here that take a document id, only this one lets it be left out.
   */
  syncDocumentToCloud(documentId?: string): Outcome;
  pullCloudDocument(documentId: string, openAfter?: boolean): Outcome;
  removeLocalCloudCopy(documentId: string): Outcome;
  /** The report says what the link did not bring. */
  openSharedLink(linkOrToken: string): Outcome<{ report?: ImportReport }>;
  /**
   * Takes the wanted state and does not toggle, so the caller needs no knowledge of the present
   * one.
   */
  setDocumentLocalOnly(documentId: string, localOnly: boolean): Outcome;
  trashCloudDocument(documentId: string): Outcome;
  restoreCloudDocument(documentId: string): Outcome;
  purgeCloudDocument(documentId: string): Outcome;
}

export interface SharingActions {
  refreshShareLinks(documentId?: string): Outcome;
  /** This and revoking succeed with a `message` when the links could not be listed again. */
  createShareLink(documentId?: string): Outcome<{ url: string }>;
  revokeShareLink(linkId: string, documentId?: string): Outcome;
  /**
   * The fields of `DocumentAcl` lie directly in the success, not under a key of their own.
   */
  listDocumentMembers(documentId?: string): Outcome<DocumentAcl>;
  previewMemberInvite(
    accountId: string,
    email: string,
    documentId?: string,
  ): Outcome<{ accountId: string; email: string }>;
  addDocumentMember(invite: MemberInvite, documentId?: string): Outcome;
  setDocumentMemberRole(accountId: string, role: CloudRole, documentId?: string): Outcome;
  removeDocumentMember(accountId: string, documentId?: string): Outcome;
}

/**
 * Null stands for no topic. The call returns nothing, so the caller cannot wait for it or see a
 * failure.
 */
export interface PresenceActions {
  /** Tells the collaborators which topic the user is on. */
  reportActiveNode(nodeId: string | null): void;
}
