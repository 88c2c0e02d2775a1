import type { CullWindow } from "@velmora/geometry";
import { startTransition, useState } from "react";
import type { DocumentViewInputs } from "./documentViewInputs";
import type { ViewSize } from "./useViewSize";
import { covers, visiblePart } from "./viewport/cullWindow";

/**
 * The viewport's window, and the part of it whose topics are drawn. A window is several screens
 * large, so after a jump of the camera what is on screen is painted first and the rest follows.
 */
export function useCullWindow({ viewportRef }: DocumentViewInputs, size: ViewSize | null) {
  const [cullWindow, setCullWindow] = useState<CullWindow | null>(null);
  const [topicWindow, setTopicWindow] = useState(cullWindow);

  const onCullWindowChange = (next: CullWindow) => {
    const pose = viewportRef.current?.getViewport();
    const onScreen = pose && size && visiblePart(next, pose, size);
    setCullWindow(next);
    if (!onScreen || (cullWindow && covers(cullWindow, onScreen))) return setTopicWindow(next);
    setTopicWindow(onScreen);
    startTransition(() => setTopicWindow(next));
  };
  return { cullWindow, topicWindow, onCullWindowChange };
}
