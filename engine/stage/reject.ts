import { refuse } from "../documents/refuse";

/** Refuses a step that the presentation cannot take, with a sentence for the user. */
export function reject(sentence: string): never {
  refuse("COMMAND_REJECTED", sentence);
}
