import { TessunError } from "@velmora/format";

/** The refusal of a file from outside, with a sentence for the user. */
export function unreadable(message: string): TessunError {
  return new TessunError("FORMAT_INVALID", message);
}
