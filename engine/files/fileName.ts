const MAX_CHARACTERS = 60;

/** A title as a file name that every system accepts. */
export function fileNameFor(title: string, extension: string): string {
  const plain = title.replace(/[\s\p{Cc}\\/:*?"<>|]+/gu, " ").replace(/^[ .]+/, "");
  return `${[...plain].slice(0, MAX_CHARACTERS).join("").trim() || "未命名脑图"}.${extension}`;
}
