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

/** What a pasted share link or bare token points at. */
export function parseShareInput(pasted: string, fallbackBase: string) {
  const text = pasted.trim();
  if (SHARE_TOKEN.test(text)) return { token: text, apiBase: normalizeApiBase(fallbackBase) };

  const link = splitLink(text);
  if (!link) throw new Error("请输入完整的分享链接或分享令牌。");
  const values = new Map([...link.query, ...link.fragment]);
  const token = values.get("share") ?? (link.origin ? undefined : values.get("token")) ?? "";
  if (!SHARE_TOKEN.test(token)) throw new Error("未在链接中识别到有效的分享令牌。");
  return { token, apiBase: normalizeApiBase(values.get("server") || fallbackBase) };
}
