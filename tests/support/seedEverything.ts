import { vi } from "vitest";
import { type SeededRandom, seededRandom } from "./random";

let random: SeededRandom;

/** One for all runs: Loro keeps the source that it finds first. */
const source = {
  getRandomValues: (bytes: Uint8Array) => {
    bytes.set(bytes.map(() => random.int(0, 255)));
    return bytes;
  },
};

/** Ids, peers and positions come from the seed too, so that a failing run replays exactly. */
export function seedEverything(seed: number): SeededRandom {
  random = seededRandom(seed);
  vi.stubGlobal("crypto", source);
  return random;
}
