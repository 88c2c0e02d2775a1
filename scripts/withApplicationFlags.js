const { AndroidConfig, withAndroidManifest } = require("expo/config-plugins");

const FLAGS = {
  // The user may name a service or a file by an http:// address, which a release build would refuse.
  "android:usesCleartextTraffic": "true",
  // A backup or an imported file passes through Java as one text, of which several copies are made.
  "android:largeHeap": "true",
};

module.exports = (config) =>
  withAndroidManifest(config, (mod) => {
    Object.assign(AndroidConfig.Manifest.getMainApplicationOrThrow(mod.modResults).$, FLAGS);
    return mod;
  });
