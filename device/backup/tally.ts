/** What became of the things in one backup. */
export function emptyTally() {
  return {
    restoredDocuments: 0,
    olderDocuments: 0,
    /** They are in the device's trash, and stay there. */
    trashedDocuments: 0,
    documentsOverCapacity: 0,
    /** The engine cannot carry them beside what it has. */
    documentsWithoutRoom: 0,
    failedDocuments: 0,
    restoredAssets: 0,
    failedAssets: 0,
    restoredDrafts: 0,
    joinedDrafts: 0,
    olderDrafts: 0,
    failedDrafts: 0,
  };
}

export type Tally = ReturnType<typeof emptyTally>;

const PHRASES = {
  restoredAssets: (n) => `恢复 ${n} 个图片素材`,
  restoredDrafts: (n) => `恢复 ${n} 份演说稿`,
  joinedDrafts: (n) => `${n} 份演说稿与本机的不同，两个版本已并列为演说路线`,
  olderDocuments: (n) => `跳过 ${n} 份较旧脑图（保留本机较新版本）`,
  documentsOverCapacity: (n) => `${n} 份超出 120 上限未导入（既有文档未受影响）`,
  documentsWithoutRoom: (n) => `${n} 份因本机空间不足未导入，删除并彻底清除其他脑图后可再次恢复`,
  trashedDocuments: (n) => `${n} 份脑图在回收站中，可从那里恢复`,
  olderDrafts: (n) => `跳过 ${n} 份较旧演说稿`,
  failedDocuments: (n) => `${n} 份脑图恢复失败`,
  failedAssets: (n) => `${n} 个素材写入失败`,
  failedDrafts: (n) => `${n} 份演说稿写入失败`,
} satisfies Partial<Record<keyof Tally, (count: number) => string>>;

/** What the backup has and the library does not show. */
export const SHORTFALLS = [
  "trashedDocuments",
  "documentsWithoutRoom",
  "failedDocuments",
  "failedAssets",
  "failedDrafts",
] as const;

/** A phrase for each of the counts that is not zero. */
export function phrasesOf(tally: Tally, counts: readonly (keyof typeof PHRASES)[]): string[] {
  return counts.filter((name) => tally[name] > 0).map((name) => PHRASES[name](tally[name]));
}

export function localOnlyRemark(phrases: readonly string[]): string {
  return `（默认设为仅本机，不自动上传${phrases.length > 0 ? `；${phrases.join("，")}` : ""}）`;
}

/** A sentence to follow a message that has no room for the shortfalls; empty without any. */
export function shortfallSentence(tally: Tally): string {
  const phrases = phrasesOf(tally, SHORTFALLS);
  return phrases.length > 0 ? `${phrases.join("，")}。` : "";
}
