import "expo";
import type { ComponentType } from "react";
import { AppRegistry } from "react-native";

/** The initial properties that the system hands to the root component. Tests set these. */
export interface LaunchProperties {
  qaFailNextWrite?: unknown;
  qaGestureProbe?: unknown;
}

export function registerRoot(name: string, Root: ComponentType<LaunchProperties>): void {
  AppRegistry.registerComponent(name, () => Root);
}
