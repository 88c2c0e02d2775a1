/**
 * Cleans version names and orders them by their first three numbers, then by the text after the
 * first hyphen.
 */
export function normalizeVersionName(name: string): string {
  return name.trim().replace(/^v/i, "");
}

function parseVersion(name: string) {
  const [core = "", ...rest] = normalizeVersionName(name).split("-");
  const parts = core.split(".");
  return {
    numbers: [0, 1, 2].map((index) => Number(/^\d+/.exec(parts[index]?.trim() ?? "")?.[0] ?? 0)),
    prerelease: rest.join("-").trim(),
  };
}

/** 1 when the first is newer, -1 when it is older. A release is newer than its prereleases. */
export function compareSemver(first: string, second: string): number {
  const [a, b] = [parseVersion(first), parseVersion(second)];
  const difference = a.numbers.map((number, i) => number - (b.numbers[i] ?? 0)).find(Boolean);
  if (difference) return Math.sign(difference);
  if (a.prerelease === b.prerelease) return 0;
  if (!a.prerelease || !b.prerelease) return a.prerelease ? -1 : 1;
  // Compared as plain text, which puts "rc.10" before "rc.9".
  return a.prerelease > b.prerelease ? 1 : -1;
}
