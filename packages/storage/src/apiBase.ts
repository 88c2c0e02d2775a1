import { BUILD_SETTINGS } from "@velmora/platform/buildSettings";

export const DEFAULT_CLOUD_API_BASE: string = BUILD_SETTINGS.cloudApiBase;

/** Former addresses of the hosted service, which count as the default. */
export const LEGACY_HOSTED_API_BASES: readonly string[] = BUILD_SETTINGS.legacyApiBases;

export interface ParsedHttpUrl {
  href: string;
  protocol: string;
  origin: string;
  pathname: string;
  search: string;
  hash: string;
}

// React Native's URL class is incomplete. The host admits no "@", so an address cannot pose as
// another through user information.
const HTTP_URL = /^(https?:)\/\/([^/?#@\s]+)(\/[^?#\s]*)?(\?[^#\s]*)?(#\S*)?$/i;

export function parseHttpUrl(text: string): ParsedHttpUrl | null {
  const match = HTTP_URL.exec(text.trim());
  if (!match) return null;
  const [, scheme = "", host, pathname = "/", search = "", hash = ""] = match;
  const protocol = scheme.toLowerCase();
  const origin = `${protocol}//${host}`;
  return { href: origin + pathname + search + hash, protocol, origin, pathname, search, hash };
}

/** The text without surrounding blanks and trailing slashes. */
export function trimApiBase(text: string): string {
  return text.trim().replace(/\/+$/, "");
}

/** The form in which bases are compared and stored. */
export function canonicalizeHostedApiBase(base: string): string {
  const trimmed = trimApiBase(base);
  const lowerCased = trimmed.toLowerCase();
  const isLegacy = LEGACY_HOSTED_API_BASES.some((legacy) => legacy.toLowerCase() === lowerCased);
  return isLegacy ? DEFAULT_CLOUD_API_BASE : trimmed;
}

/** The service base in a typed or stored text. Throws a message for the user when it holds none. */
export function normalizeApiBase(text: string): string {
  const trimmed = trimApiBase(text);
  if (!trimmed) return DEFAULT_CLOUD_API_BASE;

  const url = parseHttpUrl(trimmed);
  if (!url) {
    throw new Error(
      "请输入以 https:// 或 http:// 开头的有效服务地址（不含账号、查询参数或锚点）。",
    );
  }
  if (url.search || url.hash) throw new Error("服务地址不能包含查询参数或锚点。");
  return canonicalizeHostedApiBase(url.origin + url.pathname);
}

export function tryNormalizeApiBase(text: string): string | null {
  try {
    return normalizeApiBase(text);
  } catch {
    return null;
  }
}

/** The origin of the web application that serves a base's public links. */
export function webAppOriginFromApiBase(base: string): string {
  return (parseHttpUrl(base) ?? parseHttpUrl(DEFAULT_CLOUD_API_BASE))?.origin ?? "";
}
