import { type EngineErrorCode, TessunError } from "@velmora/format";

/** Ends the action. The engine takes back whatever it had changed and answers with the sentence. */
export function refuse(code: EngineErrorCode, sentence: string): never {
  throw new TessunError(code, sentence);
}

/** Code that calls what the web view lacks fails like this, whatever the data. */
export function isFaultOfPage(failure: unknown): boolean {
  return failure instanceof TypeError || failure instanceof ReferenceError;
}

export function refuseDamaged(failure?: unknown): never {
  if (isFaultOfPage(failure)) throw failure;
  throw new TessunError("UPDATE_INVALID", "文档数据已损坏，无法读取，本机内容已保留。", failure);
}

/** Anything but a refusal that the engine chose: an error, or one that it put down to bad data. */
export function isUnforeseen(failure: unknown): boolean {
  return !(failure instanceof TessunError) || failure.details instanceof Error;
}

/** For work on data from outside, where whatever goes wrong unforeseen is that data's fault. */
export function orDamaged<T>(work: () => T): T {
  try {
    return work();
  } catch (failure) {
    if (failure instanceof TessunError) throw failure;
    return refuseDamaged(failure);
  }
}

export function refuseGap(): never {
  return refuse("UPDATE_INVALID", "缺少更早的修改，暂时无法合并，本机内容已保留。");
}

export function refuseOtherHistory(): never {
  return refuse("VERSION_CONFLICT", "这些修改来自另一份文档历史，无法合并，本机内容已保留。");
}
