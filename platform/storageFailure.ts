import { messageOf } from "@velmora/format";

export const DISK_FULL = "本机存储空间不足。";

/** Native modules pass on SQLite's or the system's words, and no code. */
export function isDiskFull(failure: unknown): boolean {
  return /disk is full|SQLITE_FULL|ENOSPC|No space left/i.test(messageOf(failure));
}

export function storageFailure(isFull: boolean, cause: unknown): Error {
  return new Error(isFull ? DISK_FULL : "本机存储暂时不可用。", { cause });
}
