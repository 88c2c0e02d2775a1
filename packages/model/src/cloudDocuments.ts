export const CLOUD_ROLES = ["owner", "editor", "viewer"] as const;

export type CloudRole = (typeof CLOUD_ROLES)[number];

/** One row of the account's cloud directory or cloud trash. */
export interface CloudDocumentRow {
  id: string;
  title: string;
  /** The service's ISO date-time of the last change. Only ever compared for equality. */
  updatedAt: string;
  deletedAt: string | null;
  ownerId: string;
  role?: CloudRole;
  /** "empty" while the service holds no content for the document yet. */
  contentStatus?: "empty" | "available";
  /** Set on the rows of the model, never by the service. */
  hasLocalCopy?: boolean;
}

/** The cloud directory or the cloud trash, as the service listed it. */
export interface CloudListing {
  rows: CloudDocumentRow[];
  /** False when a row could not be read: a document missing from `rows` may then still exist. */
  complete: boolean;
}

/** A read-only public link. Only one that was just created has its token and address. */
export interface ShareLink {
  id: string;
  expiresAt: string;
  revokedAt: string | null;
  token?: string;
  url?: string;
}

export interface CollaboratorMember {
  accountId: string;
  role: CloudRole;
  isSelf: boolean;
  /** The service's hint of the member's e-mail address. Only owners get it. */
  emailHint?: string;
}

export interface DocumentAcl {
  aclVersion: number;
  members: CollaboratorMember[];
}

export interface MemberInvite {
  accountId: string;
  role: CloudRole;
  /** The address that the inviter expects the account to have. */
  expectedEmail: string;
}
