/*
 * Validates the update manifest and decides whether it offers something newer than the installed
 * app. The schema is built from the expected app and the allowed hosts, and it tidies values while
 * checking them, so the rest of the code works with normalized names, digests and numbers. The
 * parsed manifest then goes to the comparison, which prefers version codes to names.
 */
import { FiniteNumber, orAbsent, readAs, readEach, TrimmedText } from "@velmora/format";
import { BUILD_SETTINGS } from "@velmora/platform/buildSettings";
import * as v from "valibot";
import { compareSemver, normalizeVersionName } from "./versions";

const ANDROID_APP_ID = BUILD_SETTINGS.applicationId;
const DEFAULT_ALLOWED_UPDATE_HOSTS = [...BUILD_SETTINGS.updateHosts, BUILD_SETTINGS.siteHost];

/** Leaves no room for a user name or anything else that would disguise the host. */
const HTTPS_URL = /^https:\/\/([a-z0-9.-]+)(?::\d+)?(?:\/\S*)?$/i;

/**
 * Whole numbers from 1 up. The stored dismissal and the installed code are held to the same rule,
 * so the values can be compared directly.
 */
export const VersionCode = v.pipe(v.number(), v.integer(), v.minValue(1));
const Digest = v.pipe(v.string(), v.regex(/^[0-9a-f]{64}$/i), v.toLowerCase());

/**
 * Entries that aren't usable text are skipped, and a list with none left counts as broken.
 */
const Abis = v.pipe(
  v.unknown(),
  v.transform((list) => readEach(TrimmedText, list)),
  v.nonEmpty(),
);

/**
 * At least one of the two must survive, or an empty signing object would remain.
 */
const Signing = v.pipe(
  v.object({ mode: orAbsent(TrimmedText), certSha256: orAbsent(Digest) }),
  v.check(({ mode, certSha256 }) => Boolean(mode ?? certSha256)),
);

interface ManifestRules {
  expectedAppId?: string;
  allowedHosts?: readonly string[];
}

function manifestSchema({
  expectedAppId = ANDROID_APP_ID,
  allowedHosts = DEFAULT_ALLOWED_UPDATE_HOSTS,
}: ManifestRules) {
  const hosts = allowedHosts.map((host) => host.toLowerCase());
  // Compares the whole host name without regard to case, so neither a subdomain nor a longer name
  // passes for an allowed host. The port isn't part of the comparison.
  const TrustedHttpsUrl = v.pipe(
    TrimmedText,
    v.check((url) => hosts.some((host) => host === HTTPS_URL.exec(url)?.[1]?.toLowerCase())),
  );
  return v.object({
    schemaVersion: v.literal(1),
    platform: v.literal("android"),
    applicationId: v.optional(v.pipe(TrimmedText, v.value(expectedAppId)), expectedAppId),
    versionName: v.pipe(v.string(), v.transform(normalizeVersionName), v.nonEmpty()),
    versionCode: VersionCode,
    apkUrl: TrustedHttpsUrl,
    channel: orAbsent(TrimmedText),
    minSupportedVersionCode: orAbsent(VersionCode),
    minSdkVersion: orAbsent(VersionCode),
    abis: orAbsent(Abis),
    pubDate: orAbsent(TrimmedText),
    notes: orAbsent(TrimmedText),
    apkFileName: orAbsent(TrimmedText),
    checksumsUrl: orAbsent(TrustedHttpsUrl),
    sha256: orAbsent(Digest),
    sizeBytes: orAbsent(v.pipe(FiniteNumber, v.gtValue(0), v.transform(Math.round))),
    releasePageUrl: orAbsent(TrustedHttpsUrl),
    signing: orAbsent(Signing),
  });
}

export type AndroidUpdateManifest = v.InferOutput<ReturnType<typeof manifestSchema>>;

/** A broken required field rejects the manifest; a broken optional one is dropped. */
export function parseAndroidUpdateManifest(value: unknown, rules: ManifestRules = {}) {
  return readAs(manifestSchema(rules), value) ?? null;
}

/** Version codes decide. Names are compared only when the installed code is unknown. */
export function isAndroidUpdateAvailable(
  installedName: string,
  installedCode: number | null,
  { versionName, versionCode, minSupportedVersionCode = 0 }: AndroidUpdateManifest,
) {
  // Without a usable code the minimum can't be applied, so an upgrade is never recommended here.
  if (!v.is(VersionCode, installedCode)) {
    return { available: compareSemver(versionName, installedName) > 0, recommendedUpgrade: false };
  }
  // With 119 installed, 121 offered and a minimum of 120 both results are true; with 120 installed
  // only the first is. A missing minimum counts as 0, which no valid code is below.
  const available = versionCode > installedCode;
  return { available, recommendedUpgrade: available && installedCode < minSupportedVersionCode };
}
