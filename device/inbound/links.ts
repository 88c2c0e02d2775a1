import { canonicalizeHostedApiBase, tryNormalizeApiBase } from "@velmora/storage";
import { SHARE_TOKEN, splitLink } from "@/cloud/service/shareAddress";

export const PUBLICATION_ID = /^[\w-]{4,128}$/;

/** Without an `apiBase`, the user's own service is meant. */
export type StageLink = { publicationId: string; apiBase?: string } & (
  | { kind: "stage-audience" }
  | { kind: "stage-remote"; remoteToken: string }
);

export type InboundLink =
  | { kind: "ignored" }
  | { kind: "file"; uri: string; fileNameHint?: string }
  | { kind: "share"; url: string }
  | StageLink;

type Link = NonNullable<ReturnType<typeof splitLink>>;

export function safeDecodeFileNameHint(address: string): string | undefined {
  const path = address.replace(/[?#].*/s, "");
  const segment = path.slice(path.lastIndexOf("/") + 1);
  try {
    return decodeURIComponent(segment) || undefined;
  } catch {
    return segment;
  }
}

// Throughout, a parameter that is present hides the later ones even when it is empty.
function serviceOf({ origin, query, fragment }: Link): string | undefined {
  const named =
    query.get("api") ?? query.get("server") ?? fragment.get("api") ?? fragment.get("server");
  if (named) return tryNormalizeApiBase(named) ?? undefined;
  return origin && canonicalizeHostedApiBase(`${origin}/api`);
}

function readStageLink(link: Link): StageLink | undefined {
  const { path, query, fragment } = link;
  const mode = query.get("stage") ?? /^stage\/(remote|audience)/.exec(path)?.[1];
  const publicationId = (query.get("publication") ?? fragment.get("publication") ?? "").trim();
  if (!PUBLICATION_ID.test(publicationId)) return undefined;

  const apiBase = serviceOf(link);
  const target = { publicationId, ...(apiBase && { apiBase }) };
  if (mode === "audience") return { kind: "stage-audience", ...target };
  const remoteToken = (fragment.get("token") ?? query.get("token"))?.trim();
  return mode === "remote" && remoteToken
    ? { kind: "stage-remote", remoteToken, ...target }
    : undefined;
}

function carriesShareToken({ path, query, fragment }: Link): boolean {
  const byPath = path.startsWith("share") ? (fragment.get("token") ?? query.get("token")) : "";
  return SHARE_TOKEN.test(fragment.get("share") ?? query.get("share") ?? byPath ?? "");
}

/** What a text handed over by the system or another application asks for. */
export function classifyInboundUrl(value: unknown): InboundLink {
  const text = typeof value === "string" ? value.trim() : "";
  if (/^(?:file|content):\/\//i.test(text)) {
    const fileNameHint = safeDecodeFileNameHint(text);
    return { kind: "file", uri: text, ...(fileNameHint && { fileNameHint }) };
  }
  const link = splitLink(text);
  if (!link) return { kind: "ignored" };
  return (
    readStageLink(link) ??
    (carriesShareToken(link) ? { kind: "share", url: text } : { kind: "ignored" })
  );
}
