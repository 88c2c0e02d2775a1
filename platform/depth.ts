import type { ViewStyle } from "react-native";

/** The shadow of a surface that floats at this elevation. */
export function depth(elevation: number): ViewStyle {
  return { elevation };
}
