const { AndroidConfig, withAndroidManifest } = require("expo/config-plugins");

const FLAGS = {
  // The user may name a service or a file by an http:// address, which a release build would refuse.
  "android:usesCleartextTraffic": "true",
  // A backup or an imported file passes through Java as one text, of which several copies are made.
  "android:largeHeap": "true",
};

// The permission alone would make stores hide the application from devices without a camera.
const OPTIONAL_FEATURES = ["android.hardware.camera", "android.hardware.camera.autofocus"];

/** Some keyboards bring keys to navigate with, and Android would start the activity anew for them. */
function stayForNavigationKeys({ $: activity }) {
  const changes = new Set(activity["android:configChanges"]?.split("|"));
  activity["android:configChanges"] = [...changes.add("navigation")].join("|");
}

module.exports = (config) =>
  withAndroidManifest(config, (mod) => {
    Object.assign(AndroidConfig.Manifest.getMainApplicationOrThrow(mod.modResults).$, FLAGS);
    stayForNavigationKeys(AndroidConfig.Manifest.getMainActivityOrThrow(mod.modResults));
    const { manifest } = mod.modResults;
    const others = (manifest["uses-feature"] ?? []).filter(
      ({ $ }) => !OPTIONAL_FEATURES.includes($["android:name"]),
    );
    manifest["uses-feature"] = [
      ...others,
      ...OPTIONAL_FEATURES.map((name) => ({
        $: { "android:name": name, "android:required": "false" },
      })),
    ];
    return mod;
  });
