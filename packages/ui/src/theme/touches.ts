import { StyleSheet } from "react-native";

/** Who takes touches, by `pointerEvents` value. In browsers "box-none" needs a registered style. */
export const touches = StyleSheet.create({
  auto: { pointerEvents: "auto" },
  none: { pointerEvents: "none" },
  "box-none": { pointerEvents: "box-none" },
});
