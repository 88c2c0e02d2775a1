const { withMainApplication } = require("expo/config-plugins");

const LOAD = "loadReactNative(this)";
const FLAGS = "com.facebook.react.internal.featureflags";

/** React Native hands hardware keys to views, and lets a view take the focus, only behind flags. */
const OVERRIDE = `
    ${FLAGS}.ReactNativeFeatureFlags.dangerouslyForceOverride(
      object : ${FLAGS}.ReactNativeNewArchitectureFeatureFlagsDefaults() {
        override fun enableKeyEvents(): Boolean = true
        override fun enableImperativeFocus(): Boolean = true
      }
    )`;

module.exports = (config) =>
  withMainApplication(config, (mod) => {
    const { contents } = mod.modResults;
    if (!contents.includes(LOAD)) throw new Error("MainApplication does not load React Native.");
    if (!contents.includes(OVERRIDE))
      mod.modResults.contents = contents.replace(LOAD, LOAD + OVERRIDE);
    return mod;
  });
