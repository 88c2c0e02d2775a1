import { utf8Bytes } from "@velmora/format";

// File systems allow 255 bytes, and receivers add to a name, as in "计划 (1).pdf".
const MAX_NAME_BYTES = 200;

const ENDING = /\.[\w-]{1,20}$/;

/** Names are made from titles, which may hold anything: this gives one harmless path segment. */
export function safeFileName(name: string): string {
  const cleaned = name.replace(/[\p{Cc}\p{Cs}\u202A-\u202E\u2066-\u2069/\\:*?"<>|]/gu, "").trim();
  const ending = ENDING.exec(cleaned)?.[0] ?? "";
  const stem = cleaned.slice(0, cleaned.length - ending.length).replace(/^[.\s]+/, "");
  const characters = [...stem].slice(0, MAX_NAME_BYTES);
  while (utf8Bytes(characters.join("") + ending).length > MAX_NAME_BYTES) characters.pop();
  return (characters.join("") || "未命名") + ending;
}

export function withEnding(name: string, ending: string): string {
  return name.replace(ENDING, "") + ending;
}

function decoded(text: string): string | undefined {
  try {
    return decodeURIComponent(text);
  } catch {
    return undefined;
  }
}

/**
 * Document providers put a whole path into the last segment: ".../primary%3ADownload%2Fa.mm".
 * Others put a row number there, which is no name.
 */
export function fileNameOfAddress(address: string): string | undefined {
  const name = decoded(address.replace(/[?#].*$/, ""))
    ?.split(/[/:]/)
    .pop();
  return name && !/^\d+$/.test(name) ? name : undefined;
}

/**
 * Any application can hand us an address, and we read it with our own rights. So it must lead to
 * shared storage or to another application's provider, never to our own files.
 */
export function isForeignFileAddress(address: string, applicationId: string): boolean {
  const [, scheme, authority = "", path = ""] =
    /^(file|content):\/\/([^/]*)(\/.*)$/.exec(decoded(address)?.toLowerCase() ?? "") ?? [];
  const own = applicationId.toLowerCase();
  if (scheme === "content") {
    return !authority.split("@").some((part) => `${part}.`.startsWith(`${own}.`));
  }
  const segments = path.split(/[/\\?#]/);
  return (
    scheme === "file" &&
    authority === "" &&
    /^\/(?:storage|sdcard|mnt\/sdcard)\//.test(path) &&
    !/\p{Cc}/u.test(path) &&
    !segments.some((segment) => segment === ".." || segment === own)
  );
}
