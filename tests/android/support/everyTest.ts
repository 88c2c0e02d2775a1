import { format } from "node:util";
import { afterEach, beforeEach, expect, jest } from "@jest/globals";
import { AppState, DeviceEventEmitter, Linking } from "react-native";
import { phone } from "./phone";

// React Native only warns of much that is wrong: a bad colour, a list inside a scroller, a lost key.
const complaints: string[] = [];

beforeEach(() => {
  phone.reset();
  // React Native's own fakes are never in the foreground, and hear no link.
  Object.assign(AppState, { currentState: "active" });
  Object.assign(Linking, {
    addEventListener: DeviceEventEmitter.addListener.bind(DeviceEventEmitter),
  });
  for (const level of ["warn", "error"] as const) {
    jest.spyOn(console, level).mockImplementation((...parts) => {
      complaints.push(format(...parts));
    });
  }
});

afterEach(() => expect(complaints.splice(0)).toEqual([]));
