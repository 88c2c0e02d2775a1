const { withAppBuildGradle } = require("expo/config-plugins");

const CONFIGS = "    signingConfigs {\n";
const DEBUG_KEY_FOR_RELEASE =
  /(\n {8}release \{\n)(?: *\/\/.*\n)* *signingConfig signingConfigs\.debug\n/;

const OWN_KEY = `${CONFIGS}        if (findProperty('VELMORA_STORE_FILE')) {
            release {
                storeFile file(findProperty('VELMORA_STORE_FILE'))
                storePassword findProperty('VELMORA_STORE_PASSWORD')
                keyAlias findProperty('VELMORA_KEY_ALIAS')
                keyPassword findProperty('VELMORA_KEY_PASSWORD')
            }
        }
`;

/**
 * The template signs releases with a debug key that everybody has, so anybody could publish an update.
 * A release is signed with the key that Gradle's properties name, or not at all.
 */
module.exports = (config) =>
  withAppBuildGradle(config, (mod) => {
    const { contents } = mod.modResults;
    if (contents.includes(OWN_KEY)) return mod;
    if (!contents.includes(CONFIGS) || !DEBUG_KEY_FOR_RELEASE.test(contents)) {
      throw new Error("build.gradle is not the one that this plugin knows.");
    }
    mod.modResults.contents = contents
      .replace(
        DEBUG_KEY_FOR_RELEASE,
        "$1            signingConfig = signingConfigs.findByName('release')\n",
      )
      .replace(CONFIGS, OWN_KEY);
    return mod;
  });
