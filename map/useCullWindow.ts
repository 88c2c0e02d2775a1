import type { CullWindow } from "@velmora/geometry";
import { startTransition, useState } from "react";
import type { DocumentViewInputs } from "./documentViewInputs";
import type { ViewSize } from "./useViewSize";
import { covers, visiblePart } from "./viewport/cullWindow";

/**
 * The viewport's window, and the part of it whose topics are drawn. A window is several screens
 * large, so after a jump of the camera what is on screen is painted first and the rest follows. While
 * a title is typed the camera follows it, and the keys go first.
 */
export function useCullWindow({ viewportRef, editing }: DocumentViewInputs, size: ViewSize | null) {
  const [cullWindow, setCullWindow] = useState<CullWindow | null>(null);
  const [topicWindow, setTopicWindow] = useState(cullWindow);

  const onCullWindowChange = (next: CullWindow) => {
    const pose = viewportRef.current?.getViewport();
    const onScreen = pose && size && visiblePart(next, pose, size);
    const jumped = onScreen && !(cullWindow && covers(cullWindow, onScreen));
    setCullWindow(next);
    if (jumped) setTopicWindow(onScreen);
    if (jumped || editing) startTransition(() => setTopicWindow(next));
    else setTopicWindow(next);
  };
  return { cullWindow, topicWindow, onCullWindowChange };
}
