function decodeAs(encoding: string, bytes: Uint8Array, fatal = false): string | undefined {
  try {
    return new TextDecoder(encoding, { fatal }).decode(bytes);
  } catch {
    return undefined;
  }
}

/** By the byte-order mark, or the zero byte in the first letter or line end of a file that lacks one. */
function byteOrderEncoding(bytes: Uint8Array): string | undefined {
  const [first, second] = bytes;
  if ((first === 0xff && second === 0xfe) || (first && second === 0)) return "utf-16le";
  if ((first === 0xfe && second === 0xff) || (first === 0 && second)) return "utf-16be";
  const hasLines = (encoding: string) => decodeAs(encoding, bytes, true)?.includes("\n");
  return bytes.includes(0) ? ["utf-16le", "utf-16be"].find(hasLines) : undefined;
}

/** A few stray bytes do not make a UTF-8 file another encoding. */
function isMostlyDecoded(text: string): boolean {
  const beyondAscii = text.replace(/[\0-\x7f]+/g, "");
  return beyondAscii.replaceAll("\ufffd", "").length * 2 > beyondAscii.length;
}

/** Files often lie about their encoding, so valid UTF-8 is believed before any declaration. */
export function decodeText(bytes: Uint8Array): string {
  const marked = byteOrderEncoding(bytes);
  const exact = marked ? decodeAs(marked, bytes) : decodeAs("utf-8", bytes, true);
  if (exact !== undefined) return exact;

  const tolerant = new TextDecoder().decode(bytes);
  const declared = /<\?xml[^>]*encoding\s*=\s*["']([\w-]+)/.exec(tolerant.slice(0, 200))?.[1];
  // UTF-8 was tried above, and in UTF-16 the declaration itself would not have been found.
  if (declared && !/^utf/i.test(declared)) return decodeAs(declared, bytes) ?? tolerant;
  // Text saved on a Chinese Windows declares nothing.
  return isMostlyDecoded(tolerant) ? tolerant : (decodeAs("gb18030", bytes, true) ?? tolerant);
}

/** Line feeds for every kind of line end; no other control characters, and no half characters. */
export function cleanText(text: string): string {
  return text.replace(/\r\n?/g, "\n").replace(/(?![\n\t])[\p{Cc}\p{Cs}\ufffe\uffff]/gu, "");
}
