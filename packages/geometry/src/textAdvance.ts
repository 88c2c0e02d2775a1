const ASCII_ADVANCE = 0.62;

/** The estimated width of one line of text: printable ASCII is narrow, everything else square. */
export function textAdvance(text: string, fontSize: number): number {
  let width = 0;
  for (const character of text) {
    width += character >= " " && character <= "~" ? ASCII_ADVANCE * fontSize : fontSize;
  }
  return width;
}
