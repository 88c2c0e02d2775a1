const { version } = require("./package.json");

/** @type {import("expo/config").ExpoConfig} */
module.exports = {
  name: "澜栖脑图",
  slug: "velmora",
  version,
  platforms: ["android", "web"],
  userInterfaceStyle: "automatic",
  android: {
    package: process.env.EXPO_PUBLIC_APPLICATION_ID || "example.velmora.app",
    versionCode: 1,
  },
  web: { output: "single" },
  plugins: ["./scripts/withRootName.js"],
};
