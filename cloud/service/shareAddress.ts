import { normalizeApiBase, parseHttpUrl, webAppOriginFromApiBase } from "@velmora/storage";

const SHARE_TOKEN = /^[A-Za-z0-9_-]{16,512}$/;
const APP_LINK = /^tessun:\/\/[^?#\s]*(\?[^#\s]*)?(#\S*)?$/i;

/** The token travels in the fragment, which a browser never sends to a server. */
export function buildPublicShareUrl(token: string, apiBase: string): string {
  const base = normalizeApiBase(apiBase);
  const fragment = `share=${encodeURIComponent(token)}&server=${encodeURIComponent(base)}`;
  return `${webAppOriginFromApiBase(base)}/#${fragment}`;
}

/** The names and values of a query or fragment. A piece that does not decode is skipped. */
export function parseQueryMap(text: string): Map<string, string> {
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

function splitLink(text: string) {
  const appLink = APP_LINK.exec(text);
  if (appLink) return { search: appLink[1] ?? "", hash: appLink[2] ?? "", isAppLink: true };
  const webLink = parseHttpUrl(text);
  if (!webLink) throw new Error("请输入完整的分享链接或分享令牌。");
  return { ...webLink, isAppLink: false };
}

/** What a pasted share link or bare token points at. */
export function parseShareInput(pasted: string, fallbackBase: string) {
  const text = pasted.trim();
  if (SHARE_TOKEN.test(text)) return { token: text, apiBase: normalizeApiBase(fallbackBase) };

  const { search, hash, isAppLink } = splitLink(text);
  const values = new Map([...parseQueryMap(search), ...parseQueryMap(hash)]);
  const token = values.get("share") ?? (isAppLink ? values.get("token") : undefined) ?? "";
  if (!SHARE_TOKEN.test(token)) throw new Error("未在链接中识别到有效的分享令牌。");
  return { token, apiBase: normalizeApiBase(values.get("server") || fallbackBase) };
}
