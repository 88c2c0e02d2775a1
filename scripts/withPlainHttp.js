const { AndroidConfig, withAndroidManifest } = require("expo/config-plugins");

/** The user may name a service of their own by an http:// address, which a release build would refuse. */
module.exports = (config) =>
  withAndroidManifest(config, (mod) => {
    const application = AndroidConfig.Manifest.getMainApplicationOrThrow(mod.modResults);
    application.$["android:usesCleartextTraffic"] = "true";
    return mod;
  });
