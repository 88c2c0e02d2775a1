/*
 * Checks the pure parts of the update feature: manifest parsing, version comparison, the decision
 * whether to offer a release, and the texts for date and size. Most cases alter single fields of
 * one valid sample manifest.
 */
import { expect, test } from "vitest";
import { RELEASE } from "@/tests/support/updateManifest";
import { formatUpdatePubDate, formatUpdateSize } from "./formatters";
import { isAndroidUpdateAvailable, parseAndroidUpdateManifest } from "./manifest";
import { compareSemver } from "./versions";

// The last three addresses begin with an allowed host name but go on with something other than a
// port, a slash or the end. A null applicationId fails too, since only a missing one gets the
// default.
test.each([
  { schemaVersion: 2 },
  { platform: "ios" },
  { applicationId: "com.other.app" },
  { applicationId: null },
  { versionName: " v " },
  { versionCode: 1.5 },
  { apkUrl: "https://evil.example/a.apk" },
  { apkUrl: "http://download.velmora.example/a.apk" },
  { apkUrl: "https://download.velmora.example@evil.example/a.apk" },
  { apkUrl: "https://download.velmora.example.evil.example/a.apk" },
  { apkUrl: "https://download.velmora.example?x=1" },
])("a manifest with %j is rejected", (fields) => {
  expect(parseAndroidUpdateManifest({ ...RELEASE, ...fields })).toBeNull();
});

// The digest of 63 characters is dropped, which leaves signing with neither field, so signing
// disappears as a whole.
test("optional fields are tidied, or dropped without harm to the rest", () => {
  const manifest = parseAndroidUpdateManifest({
    ...RELEASE,
    versionName: " V1.2.0 ",
    abis: [" arm64-v8a ", 1, ""],
    sha256: "A".repeat(64),
    sizeBytes: 10.6,
    notes: " ",
    releasePageUrl: "https://evil.example/",
    signing: { certSha256: "a".repeat(63) },
  });
  expect(manifest).toEqual({
    ...RELEASE,
    applicationId: "example.velmora.app",
    abis: ["arm64-v8a"],
    sha256: "a".repeat(64),
    sizeBytes: 11,
  });
});

test.each([
  ["1.10.0", "1.9.9", 1],
  ["v1.2", "1.2.0.7", 0],
  ["1.2.0-beta", "1.2.0", -1],
  ["1.2.0-rc.10", "1.2.0-rc.9", -1],
  ["2x.0", "1.9", 1],
])("%s against %s is %i", (a, b, order) => {
  // Swapping the arguments must flip the sign; `|| 0` turns -0 into 0, which toEqual tells apart.
  expect([compareSemver(a, b), compareSemver(b, a)]).toEqual([order, -order || 0]);
});

// The offered code is 121 and the minimum 120, so code 119 gets the recommendation and 120 just
// the offer. The name 9.0.0 has no say while a code is known.
test.each([
  ["9.0.0", 119, true, true],
  ["9.0.0", 120, true, false],
  ["1.0.0", 121, false, false],
  ["1.1.9", null, true, false],
  ["1.2", null, false, false],
])("installed %s with code %s", (name, code, available, recommendedUpgrade) => {
  const manifest = parseAndroidUpdateManifest({ ...RELEASE, minSupportedVersionCode: 120 });
  expect(manifest && isAndroidUpdateAvailable(name, code, manifest)).toEqual({
    available,
    recommendedUpgrade,
  });
});

test("dates and sizes are written for the sheet", () => {
  expect([0, 1, 1048575, 1048576].map(formatUpdateSize)).toEqual([
    null,
    "1 KB",
    "1024 KB",
    "1.0 MB",
  ]);
  // 23:00 at five hours behind UTC is 04:00 on the next day, hence 2 March.
  expect([" ", "2026-03-01T23:00:00-05:00", " 下周 "].map(formatUpdatePubDate)).toEqual([
    null,
    "2026-03-02",
    "下周",
  ]);
});
