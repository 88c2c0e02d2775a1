import type { CullWindow } from "@velmora/geometry";
import { startTransition, useRef, useState } from "react";
import type { DocumentViewInputs } from "./documentViewInputs";
import type { ViewSize } from "./useViewSize";
import { covers, visiblePart } from "./viewport/cullWindow";

/** While a title is typed the camera follows it, and what comes near waits until the keys have gone ahead. */
const TYPING_DELAY_MS = 100;

/**
 * The viewport's window, and the part of it whose topics are drawn. A window is several screens
 * large, so after a jump of the camera what is on screen is painted first and the rest follows.
 */
export function useCullWindow({ viewportRef, editing }: DocumentViewInputs, size: ViewSize | null) {
  const [cullWindow, setCullWindow] = useState<CullWindow | null>(null);
  const [topicWindow, setTopicWindow] = useState(cullWindow);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);

  const onCullWindowChange = (next: CullWindow) => {
    const pose = viewportRef.current?.getViewport();
    const onScreen = pose && size && visiblePart(next, pose, size);
    const drawAll = () => startTransition(() => setTopicWindow(next));
    if (timer.current) clearTimeout(timer.current);
    setCullWindow(next);
    if (onScreen && !(topicWindow && covers(topicWindow, onScreen))) {
      setTopicWindow(onScreen);
      drawAll();
    } else if (editing) timer.current = setTimeout(drawAll, TYPING_DELAY_MS);
    else setTopicWindow(next);
  };
  return { cullWindow, topicWindow, onCullWindowChange };
}
