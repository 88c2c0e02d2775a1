/**
 * Gives the launch window a plain background: one colour resource gets a light and a night value,
 * and the splash theme refers to it by name, so Android picks the value that suits the system's
 * mode.
 */
const {
  AndroidConfig: { Colors, Styles },
  withAndroidColors,
  withAndroidColorsNight,
  withAndroidStyles,
} = require("expo/config-plugins");

const NAME = "launchBackground";

/**
 * Takes the value first and returns the modifier, so that one function serves both colour files.
 */
const setColor = (value) => (mod) => {
  mod.modResults = Colors.assignColorValue(mod.modResults, { name: NAME, value });
  return mod;
};

function setLaunchWindow(mod) {
  mod.modResults = Styles.assignStylesValue(mod.modResults, {
    add: true,
    parent: { name: "Theme.App.SplashScreen" },
    name: "android:windowBackground",
    value: `@color/${NAME}`,
  });
  return mod;
}

/** While the application starts, Expo's template would stretch a placeholder over the window. */
module.exports = (config, { light, dark }) =>
  withAndroidStyles(
    withAndroidColorsNight(withAndroidColors(config, setColor(light)), setColor(dark)),
    setLaunchWindow,
  );
