/*
 * Draws a sync state as one coloured icon. The state props go to resolveSyncStatusVisual, and the
 * label it returns sits on the wrapping View, which assistive technology meets as a single image.
 */
import { View } from "react-native";
import { UiIcon } from "../icons/UiIcon";
import type { PresentationFrame } from "../theme/frame";
import { CENTERED } from "../theme/parts";
import { resolveSyncStatusVisual, type SyncState } from "./syncStatus";

interface SyncStatusIconProps extends SyncState {
  frame: PresentationFrame;
  size?: number;
  testID?: string;
}

export function SyncStatusIcon({ size = 13.5, testID, ...state }: SyncStatusIconProps) {
  const { icon, color, accessibilityLabel } = resolveSyncStatusVisual(state);
  return (
    <View accessible role="img" aria-label={accessibilityLabel} testID={testID} style={CENTERED}>
      <UiIcon name={icon} color={color} size={size} />
    </View>
  );
}
