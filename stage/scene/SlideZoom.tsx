import { type ReactNode, useState } from "react";
import { View } from "react-native";
import { useStageWindow } from "./useStageWindow";

/** The room that a full scene needs at its natural size. */
const SLIDE = { width: 720, height: 470 };
/** What the bars and margins take of the window. */
const FRAME = { width: 96, height: 170 };
const MAX_ZOOM = 2;

/** Enlarges a scene on a large window, so that it reads as a slide from across a room. */
export function SlideZoom({ children }: { children: ReactNode }) {
  const window = useStageWindow();
  const [naturalHeight, setNaturalHeight] = useState(0);
  const room = { width: window.width - FRAME.width, height: window.height - FRAME.height };
  const zoom = Math.min(room.width / SLIDE.width, room.height / SLIDE.height, MAX_ZOOM);
  if (zoom <= 1) return children;

  return (
    <View style={{ height: naturalHeight * zoom, alignItems: "center" }}>
      <View
        onLayout={({ nativeEvent }) => setNaturalHeight(nativeEvent.layout.height)}
        style={{
          position: "absolute",
          width: SLIDE.width,
          transformOrigin: "top",
          transform: [{ scale: zoom }],
        }}
      >
        {children}
      </View>
    </View>
  );
}
