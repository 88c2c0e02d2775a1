/*
 * Turns a presenter's tokens into request headers. A missing or empty token adds no header,
 * because spreading a falsy value adds nothing. authorHeaders extends stageHeaders with the
 * account's token and, if given, the source document.
 */
import type { CloudAccount } from "@velmora/model";
import type { HttpHeaders } from "../transport";

/** What a presenter shows to the service. The audience shows nothing. */
export interface StageAuthTokens {
  authorToken?: string;
  accountToken?: string;
}

export function stageHeaders({ authorToken, accountToken }: StageAuthTokens = {}): HttpHeaders {
  return {
    ...(authorToken && { authorization: `Stage ${authorToken}` }),
    ...(accountToken && { "x-tessun-token": accountToken }),
  };
}

export function authorHeaders(
  account: CloudAccount,
  authorToken: string,
  sourceDocumentId?: string,
): HttpHeaders {
  return {
    ...stageHeaders({ authorToken, accountToken: account.token }),
    ...(sourceDocumentId && { "x-tessun-source-document": sourceDocumentId }),
  };
}
