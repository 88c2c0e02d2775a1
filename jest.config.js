// The Markdown parser and its helpers come only as ES modules.
const MARKDOWN_MODULES =
  "micromark|mdast|unist|character-|decode-named|devlop|get-east-asian|longest-streak|markdown-table|zwitch|ccount";

// Jest runs only the Android flavour; all other tests run on Vitest and Playwright.
module.exports = {
  preset: "jest-expo/android",
  roots: ["<rootDir>/tests/android"],
  testMatch: ["**/*.test.tsx"],
  testTimeout: 120_000,
  // A worker that holds all of React Native needs more than the usual half second to end.
  workerGracefulExitTimeout: 10_000,
  resolver: "react-native-reanimated/jest/resolver",
  setupFiles: ["react-native-gesture-handler/jestSetup"],
  setupFilesAfterEnv: [
    "<rootDir>/tests/android/support/nativeModules.ts",
    "<rootDir>/tests/android/support/everyTest.ts",
  ],
  moduleNameMapper: {
    "^@/(.*)$": "<rootDir>/$1",
    "^lucide-react-native/icons/(.*)$":
      "<rootDir>/node_modules/lucide-react-native/dist/cjs/icons/$1.js",
    "^react-native-worklets$": "react-native-worklets/lib/module/mock",
  },
  transformIgnorePatterns: [
    `/node_modules/(?!(.*react-native|expo|@expo|@react-navigation|@noble|${MARKDOWN_MODULES}))`,
  ],
};
