/**
 * The Expo configuration for Android and web is put together here, with both version fields read
 * from package.json so that they are stated once. The list of MIME types serves the "open with"
 * filter and, with text/plain added, the share target. The canvas colours go to the launch colour
 * plugin, and the light one also backs the adaptive icon. An unset or empty
 * EXPO_PUBLIC_APPLICATION_ID gives the example package name.
 */
const { version, versionCode } = require("./package.json");

// Mind-map files have no registered types, so senders label them as one of the general ones.
const HANDED_FILE_TYPES = [
  "application/octet-stream",
  "application/zip",
  "application/json",
  "application/xml",
  "application/vnd.xmind.workbook",
  "application/x-xmind",
  "application/x-freemind",
  "text/xml",
  "text/x-opml",
  "text/markdown",
  "text/x-markdown",
];
/**
 * These catch files whose type is not in the list above. Each ending becomes a pathPattern, beside
 * a wildcard host because Android ignores paths in a filter without a host.
 */
const HANDED_FILE_ENDINGS = ["tessun", "velmora-backup", "xmind", "mm", "opml", "md"];

/** The canvas colours of the two palettes. */
const CANVAS = { light: "#FAF7EE", dark: "#172114" };

/** "Open with" for the files that match. */
const opens = (matches) => ({
  action: "VIEW",
  category: ["DEFAULT"],
  data: [{ scheme: "content" }, { scheme: "file" }, ...matches],
});

/** @type {import("expo/config").ExpoConfig} */
module.exports = {
  name: "澜栖脑图",
  slug: "velmora",
  version,
  scheme: "tessun",
  icon: "./assets/icon.png",
  platforms: ["android", "web"],
  userInterfaceStyle: "automatic",
  android: {
    adaptiveIcon: {
      foregroundImage: "./assets/icon-foreground.png",
      backgroundColor: CANVAS.light,
    },
    package: process.env.EXPO_PUBLIC_APPLICATION_ID || "example.velmora.app",
    versionCode,
    // Only the development menu draws over other applications.
    blockedPermissions: ["android.permission.SYSTEM_ALERT_WINDOW"],
    intentFilters: [
      opens(HANDED_FILE_TYPES.map((mimeType) => ({ mimeType }))),
      opens([
        { host: "*", mimeType: "*/*" },
        ...HANDED_FILE_ENDINGS.map((ending) => ({ pathPattern: `.*\\\\.${ending}` })),
      ]),
    ],
  },
  web: { output: "single" },
  plugins: [
    ["expo-secure-store", { configureAndroidBackup: false }],
    ["expo-image-picker", { microphonePermission: false }],
    [
      "expo-sharing",
      { android: { enabled: true, singleShareMimeTypes: [...HANDED_FILE_TYPES, "text/plain"] } },
    ],
    "./scripts/withRootName.js",
    "./scripts/withKeyEvents.js",
    "./scripts/withApplicationFlags.js",
    "./scripts/withTransferRules.js",
    "./scripts/withHandedIntents.js",
    "./scripts/withReleaseSigning.js",
    ["./scripts/withLaunchColors.js", CANVAS],
  ],
};
