import { Platform } from "react-native";

/** By this the account's list of devices knows a phone. The HTTP client would only name itself. */
export function requestAgent(): Record<string, string> {
  if (Platform.OS !== "android") return {};
  return { "user-agent": `Velmora (Linux; Android ${Platform.constants.Release})` };
}
