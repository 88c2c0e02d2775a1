/*
 * Holds the drafts that belong to the panel itself: route settings, chapter name and import mode.
 * The first two fall back to the saved values when those values or the id they belong to change;
 * the import mode has no such source and stays as chosen.
 */
import type { StageImportMode, StageRoute } from "@velmora/format";
import { useState } from "react";
import type { StudioPanelProps } from "./panelProps";

/** State that starts again from `initial` whenever what it was read from changes. */
function useStateFrom<Value>(source: unknown[], initial: Value): [Value, (value: Value) => void] {
  // Compared as text, because the source array is a new object on every render.
  const key = JSON.stringify(source);
  const [held, setHeld] = useState({ key, value: initial });
  // Setting state during render makes React render again before it shows the stale draft. The new
  // key then matches, which ends the loop.
  if (held.key !== key) setHeld({ key, value: initial });
  return [held.value, (value) => setHeld({ key, value })];
}

/**
 * Gives text fields a string in every case; a target of 0 minutes shows as empty, like an unset
 * one.
 */
function settingsOf(route?: StageRoute) {
  return {
    open: false,
    name: route?.name ?? "",
    audience: route?.audience ?? "",
    minutes: String(route?.targetMinutes || ""),
  };
}

/** What the panel holds itself. It outlasts a change of tab. */
export function usePanelState({ activeRoute, currentScene }: StudioPanelProps) {
  const saved = settingsOf(activeRoute);
  const savedChapter = currentScene?.chapter ?? "";
  // The id is part of the source, so switching between two routes with equal settings still
  // discards the draft.
  const [settings, setSettings] = useStateFrom([activeRoute?.id, saved], saved);
  const [chapter, setChapter] = useStateFrom([currentScene?.id, savedChapter], savedChapter);
  const [pptxMode, setPptxMode] = useState<StageImportMode>("route");
  return { settings, setSettings, chapter, setChapter, pptxMode, setPptxMode };
}

export interface TabProps {
  panel: StudioPanelProps;
  local: ReturnType<typeof usePanelState>;
}
