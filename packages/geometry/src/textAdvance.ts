const ASCII_ADVANCE = 0.62;

/** Printable ASCII is narrow, everything else square. The second half of a pair takes no room. */
export function advanceOf(charCode: number, fontSize: number): number {
  if (charCode >= 0x20 && charCode <= 0x7e) return ASCII_ADVANCE * fontSize;
  return charCode >= 0xdc00 && charCode <= 0xdfff ? 0 : fontSize;
}

/** The estimated width of one line of text. */
export function textAdvance(text: string, fontSize: number): number {
  let width = 0;
  for (let at = 0; at < text.length; at++) width += advanceOf(text.charCodeAt(at), fontSize);
  return width;
}
