import type { ViewStyle } from "react-native";

/** Browsers know no elevation: a contact shadow and an ambient one stand in for it. */
export function depth(elevation: number): ViewStyle {
  const contact = "0 1px 2px rgba(16, 22, 12, 0.06)";
  const ambient = `0 ${elevation * 0.7}px ${elevation * 2.6}px rgba(16, 22, 12, ${0.04 + elevation * 0.008})`;
  return { boxShadow: `${contact}, ${ambient}` };
}
