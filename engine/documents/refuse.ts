import { type EngineErrorCode, TessunError } from "@velmora/format";

/** Ends the action. The engine takes back whatever it had changed and answers with the sentence. */
export function refuse(code: EngineErrorCode, sentence: string): never {
  throw new TessunError(code, sentence);
}
