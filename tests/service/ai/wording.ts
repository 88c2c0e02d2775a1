import type { QuoteRequest } from "./state";

const BREADTHS = { concise: 2, standard: 3, detailed: 4 };

/** How many siblings a draft offers at the level of detail that was asked for. */
export const breadthOf = ({ parameters }: QuoteRequest) => BREADTHS[parameters.detail];

export function clausesOf(text: string): string[] {
  return text
    .split(/[，。；：！？、;\n]/)
    .map((clause) => clause.trim())
    .filter(Boolean);
}

/** A line of a source without its heading or list mark. */
export const withoutMark = (line: string) => line.replace(/^(?:#+|[-*+]|\d+[.)])\s+/, "");

export function shortened(text: string, length = 24): string {
  const characters = [...text];
  return characters.length > length ? `${characters.slice(0, length).join("")}…` : text;
}
