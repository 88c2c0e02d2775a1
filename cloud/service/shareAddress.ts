import { normalizeApiBase, parseHttpUrl, webAppOriginFromApiBase } from "@velmora/storage";

export const SHARE_TOKEN = /^[A-Za-z0-9_-]{16,512}$/;
const APP_LINK = /^tessun:\/\/([^?#\s]*)(\?[^#\s]*)?(#\S*)?$/i;

/** The token travels in the fragment, which a browser never sends to a server. */
export function buildPublicShareUrl(token: string, apiBase: string): string {
  const base = normalizeApiBase(apiBase);
  const fragment = `share=${encodeURIComponent(token)}&server=${encodeURIComponent(base)}`;
  return `${webAppOriginFromApiBase(base)}/#${fragment}`;
}

/** The names and values of a query or fragment. A piece that does not decode is skipped. */
function parseQueryMap(text: string): Map<string, string> {
  const decode = (encoded: string) => decodeURIComponent(encoded.replaceAll("+", " "));
  const pairs = text
    .replace(/^[?#]/, "")
    .split("&")
    .flatMap((piece): [string, string][] => {
      const [name = "", ...value] = piece.split("=");
      try {
        return name ? [[decode(name), decode(value.join("="))]] : [];
      } catch {
        return [];
      }
    });
  return new Map(pairs);
}

/** The parts of a web link, or of one in the application's own scheme, which has no origin. */
export function splitLink(text: string) {
  const appLink = APP_LINK.exec(text);
  const [, pathname = "", search = "", hash = ""] = appLink ?? [];
  const link = appLink ? { origin: undefined, pathname, search, hash } : parseHttpUrl(text);
  return (
    link && {
      origin: link.origin,
      path: link.pathname.replace(/^\/+/, "").toLowerCase(),
      query: parseQueryMap(link.search),
      fragment: parseQueryMap(link.hash),
    }
  );
}

// Past the host, our links are plain ASCII, so that a Chinese word or mark ends them.
const ADDRESS = /(?:https?|tessun):\/\/[\p{L}\p{N}.-]*[!#-;=?-~]*/giu;
const PUNCTUATION_BEHIND = /[.,;:!?'*)\]}]+$/;

/**
 * What may be a link in a text that somebody passes on: each address in it, then the text itself.
 * We share a link with words before it, and messengers add more on either side.
 */
export function linksIn(text: string): string[] {
  const addresses = text.match(ADDRESS) ?? [];
  return [...addresses.map((address) => address.replace(PUNCTUATION_BEHIND, "")), text];
}

/** What a pasted share link, the message around one, or a bare token points at. */
export function parseShareInput(pasted: string, fallbackBase: string) {
  const text = pasted.trim();
  if (SHARE_TOKEN.test(text)) return { token: text, apiBase: normalizeApiBase(fallbackBase) };

  const links = linksIn(text).flatMap((address) => splitLink(address) ?? []);
  if (links.length === 0) throw new Error("请输入完整的分享链接或分享令牌。");
  for (const { origin, query, fragment } of links) {
    const values = new Map([...query, ...fragment]);
    const token = values.get("share") ?? (origin ? undefined : values.get("token")) ?? "";
    if (SHARE_TOKEN.test(token))
      return { token, apiBase: normalizeApiBase(values.get("server") || fallbackBase) };
  }
  throw new Error("未在链接中识别到有效的分享令牌。");
}
