// Jest runs only the Android flavour; all other tests run on Vitest and Playwright.
module.exports = {
  preset: "jest-expo/android",
  roots: ["<rootDir>/tests/android"],
  testMatch: ["**/*.test.tsx"],
  testTimeout: 120_000,
  resolver: "react-native-reanimated/jest/resolver",
  setupFiles: ["react-native-gesture-handler/jestSetup"],
  moduleNameMapper: {
    "^@/(.*)$": "<rootDir>/$1",
    "^react-native-worklets$": "react-native-worklets/lib/module/mock",
  },
  transformIgnorePatterns: [
    "/node_modules/(?!(.*react-native|expo|@expo|@react-navigation|@noble))",
  ],
};
