/** The signed-in account as screens see it. */
export interface CloudAccountInfo {
  email: string;
  accountId: string;
  /** The service base that the session belongs to, in its normal form. */
  apiBase: string;
}

/** The account with its bearer token, which never enters the model or the key-value store. */
export interface CloudAccount extends CloudAccountInfo {
  token: string;
}

export interface CloudRegistrationForm {
  email: string;
  password: string;
  registrationId: string;
  verificationCode: string;
}

export interface CloudPasswordResetForm {
  email: string;
  resetId: string;
  verificationCode: string;
  newPassword: string;
}

/** One device on which the account is signed in. */
export interface CloudDeviceSession {
  id: string;
  createdAt: string | null;
  expiresAt: string;
  userAgent: string | null;
  current: boolean;
}

export interface AccountClosureRequest {
  email: string;
  currentPassword: string;
  /** The user confirmed that the account and the documents it alone owns go for good. */
  acknowledge: boolean;
}

export interface OwnedCloudDocument {
  id: string;
  title: string;
  otherOwners: number;
  trashed: boolean;
  purgePending: boolean;
}

export interface AccountClosureStatus {
  state: "ready" | "closing" | "closed";
  supported: boolean;
  requiresPassword: boolean;
  message: string;
  /** Empty unless the state is "ready". */
  ownedDocuments: OwnedCloudDocument[];
}
