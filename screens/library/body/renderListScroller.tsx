import { ScrollView, type ScrollViewProps } from "react-native";

/**
 * A browser reports once more when a scroll has ended. If the editor hides the list by then, that
 * report says "at the top", and the list would come back with its first rows drawn, out of sight.
 */
export function renderListScroller({ onScroll, ...props }: ScrollViewProps) {
  return (
    <ScrollView
      {...props}
      onScroll={(event) => {
        if (event.nativeEvent.layoutMeasurement.height > 0) onScroll?.(event);
      }}
    />
  );
}
