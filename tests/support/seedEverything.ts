import { vi } from "vitest";
import { type SeededRandom, seededRandom } from "./random";

/** Ids, peers and positions come from the seed too, so that a failing run replays exactly. */
export function seedEverything(seed: number): SeededRandom {
  const random = seededRandom(seed);
  vi.stubGlobal("crypto", {
    getRandomValues: (bytes: Uint8Array) => {
      bytes.set(bytes.map(() => random.int(0, 255)));
      return bytes;
    },
  });
  return random;
}
