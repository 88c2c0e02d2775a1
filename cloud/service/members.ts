/*
 * Reads and changes who may work on a cloud document. Listing, adding, changing a role and
 * removing all end in parseAcl, so callers get a member list taken from the service's answer
 * instead of one edited locally. Email hints come from a second request that only the listing
 * makes; the lists returned by changes lack them. The invite preview stands apart and returns just
 * the id and address.
 */
import { readEach } from "@velmora/format";
import {
  CLOUD_ROLES,
  type CloudAccount,
  type CloudRole,
  type DocumentAcl,
  type MemberInvite,
} from "@velmora/model";
import * as v from "valibot";
import { expectAnswer, memberOf } from "./answers";
import { authedJson, path } from "./transport";

const MemberSchema = v.object({ accountId: v.string(), role: v.picklist(CLOUD_ROLES) });
const IdentitySchema = v.object({ accountId: v.string(), hint: v.string() });

/**
 * The version is required, and its absence throws the given complaint. A member that MemberSchema
 * refuses is left out silently, so a shortened list raises no error.
 */
function parseAcl(account: CloudAccount, answer: unknown, complaint: string): DocumentAcl {
  return {
    aclVersion: expectAnswer(v.number(), memberOf(answer, "aclVersion"), complaint),
    members: readEach(MemberSchema, memberOf(answer, "members")).map((member) => ({
      ...member,
      isSelf: member.accountId === account.accountId,
    })),
  };
}

/** Hints are a nicety: without them the members show by id. */
async function fetchEmailHints(account: CloudAccount, documentId: string) {
  const endpoint = path`/v0/documents/${documentId}/members/identities`;
  // Any failure, even a refused sign-in, ends as an empty map here, so the list that was already
  // read still reaches the caller.
  const answer = await authedJson(account, "GET", endpoint).catch(() => undefined);
  const identities = readEach(IdentitySchema, memberOf(answer, "identities"));
  return new Map(identities.map(({ accountId, hint }) => [accountId, hint]));
}

export async function listDocumentCollaborators(
  account: CloudAccount,
  documentId: string,
): Promise<DocumentAcl> {
  const answer = await authedJson(account, "GET", path`/v0/documents/${documentId}/acl`);
  const acl = parseAcl(account, answer, "无法读取协作成员列表。");
  // The identities are requested only if the caller's own row says owner. For other roles, or when
  // that row is missing, the list goes out as it is.
  if (!acl.members.some(({ isSelf, role }) => isSelf && role === "owner")) return acl;

  const hints = await fetchEmailHints(account, documentId);
  const members = acl.members.map((member) => {
    // An empty hint counts as none, so an emailHint added here has at least one character.
    const emailHint = hints.get(member.accountId);
    return emailHint ? { ...member, emailHint } : member;
  });
  return { ...acl, members };
}

/** Has the service confirm that the id and the address name one account. */
export async function previewCollaboratorInvite(
  account: CloudAccount,
  documentId: string,
  accountId: string,
  email: string,
) {
  const body = { accountId: accountId.trim(), email: email.trim() };
  return expectAnswer(
    v.object({ accountId: v.string(), email: v.string() }),
    await authedJson(account, "POST", path`/v0/documents/${documentId}/members/preview`, body),
    "邀请对象核对失败。",
  );
}

export async function addDocumentCollaborator(
  account: CloudAccount,
  documentId: string,
  { accountId, role, expectedEmail }: MemberInvite,
): Promise<DocumentAcl> {
  // Trimmed just as in previewCollaboratorInvite, so that the pair sent here matches the pair that
  // was checked there.
  const body = { accountId: accountId.trim(), role, expectedEmail: expectedEmail.trim() };
  const answer = await authedJson(account, "POST", path`/v0/documents/${documentId}/members`, body);
  return parseAcl(account, answer, "添加协作成员失败。");
}

export async function updateDocumentCollaboratorRole(
  account: CloudAccount,
  documentId: string,
  accountId: string,
  role: CloudRole,
): Promise<DocumentAcl> {
  const endpoint = path`/v0/documents/${documentId}/acl`;
  const answer = await authedJson(account, "PUT", endpoint, { accountId, role });
  return parseAcl(account, answer, "调整协作成员权限失败。");
}

export async function removeDocumentCollaborator(
  account: CloudAccount,
  documentId: string,
  accountId: string,
): Promise<DocumentAcl> {
  const endpoint = path`/v0/documents/${documentId}/members/${accountId}`;
  return parseAcl(account, await authedJson(account, "DELETE", endpoint), "移除协作成员失败。");
}
