import { version } from "../package.json";

// Expo inlines these variables at build time, and only when they are spelled out in full.
declare const process: { env: Record<string, string | undefined> };

const listOf = (text: string) =>
  text
    .split(",")
    .map((item) => item.trim())
    .filter(Boolean);

/** The defaults lie under reserved domains, so that no password can reach a stranger's host. */
export const BUILD_SETTINGS = {
  cloudApiBase: process.env.EXPO_PUBLIC_CLOUD_API_BASE || "https://cloud.velmora.example/api",
  /** Earlier addresses of the hosted service, which count as the current one. */
  legacyApiBases: listOf(
    process.env.EXPO_PUBLIC_LEGACY_API_BASES ||
      "https://app.velmora.example/api,https://api.velmora.example/api,https://cloud.tessun.example/api",
  ),
  /** Set but empty, as for a store that brings the updates itself, it switches the check off. */
  updateManifestUrl:
    process.env.EXPO_PUBLIC_UPDATE_MANIFEST_URL ??
    "https://download.velmora.example/android/latest.json",
  updateHosts: listOf(process.env.EXPO_PUBLIC_UPDATE_HOSTS || "download.velmora.example"),
  /** The product site, which has the release pages. */
  siteHost: process.env.EXPO_PUBLIC_SITE_HOST || "www.velmora.example",
  versionName: version,
  applicationId: process.env.EXPO_PUBLIC_APPLICATION_ID || "example.velmora.app",
  engineBaseUrl: process.env.EXPO_PUBLIC_ENGINE_BASE_URL || "https://engine.velmora.invalid/",
} as const;
