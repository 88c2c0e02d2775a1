const { withMainActivity } = require("expo/config-plugins");
const { name } = require("../app/application.json");

/** Expo's activity starts the component "main"; ours is registered under its own name. */
module.exports = (config) =>
  withMainActivity(config, (mod) => {
    const { contents } = mod.modResults;
    const renamed = contents.replace(/(getMainComponentName\(\): String = )"\w+"/, `$1"${name}"`);
    if (!renamed.includes(`"${name}"`)) throw new Error("MainActivity names no root component.");
    mod.modResults.contents = renamed;
    return mod;
  });
