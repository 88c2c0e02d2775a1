import type { ComponentRef } from "react";
import type { Role, View, ViewStyle } from "react-native";
import type { WheelListener } from "./wheelListener";

/** Whether worklets run on a thread of their own. */
export const hasUIThread: boolean = true;

/** Clips a view's content and keeps it from being scrolled. */
export const clippedView: ViewStyle = { overflow: "hidden" };

/** On Android the map is moved by fingers alone. */
export function subscribeWheel(_view: ComponentRef<typeof View> | null, _listener: WheelListener) {
  return () => {};
}

/** The role of a button that holds other controls. */
export const holderRole: Role = "button";
