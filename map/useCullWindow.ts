import type { CullWindow } from "@velmora/geometry";
import { startTransition, useRef, useState } from "react";
import type { DocumentViewInputs } from "./documentViewInputs";
import type { ViewSize } from "./useViewSize";
import { covers, joined, overlap, visiblePart } from "./viewport/cullWindow";

/** While a title is typed the camera follows it, and what comes near waits until the keys have gone ahead. */
const TYPING_DELAY_MS = 100;

/**
 * The viewport's window, and the part of it whose topics are drawn. A window is several screens
 * large, so after a move of the camera beyond it what is on screen is painted first and the rest follows.
 */
export function useCullWindow({ viewportRef, editing }: DocumentViewInputs, size: ViewSize | null) {
  const [cullWindow, setCullWindow] = useState<CullWindow | null>(null);
  const [topicWindow, setTopicWindow] = useState(cullWindow);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);

  const onCullWindowChange = (next: CullWindow) => {
    const pose = viewportRef.current?.getViewport();
    const onScreen = pose && size && visiblePart(next, pose, size);
    const isDrawn = topicWindow && onScreen && covers(topicWindow, onScreen);
    if (timer.current) clearTimeout(timer.current);
    setCullWindow(next);
    if (!onScreen || (isDrawn && !editing)) return setTopicWindow(next);

    // A topic added at the edge of the map is a short way beyond: those around it stay.
    const isNear = topicWindow && overlap(topicWindow, onScreen);
    if (!isDrawn) setTopicWindow(isNear ? joined(topicWindow, onScreen) : onScreen);
    const drawAll = () => startTransition(() => setTopicWindow(next));
    if (editing) timer.current = setTimeout(drawAll, TYPING_DELAY_MS);
    else drawAll();
  };
  return { cullWindow, topicWindow, onCullWindowChange };
}
