import type { ConfirmedTextInputHandle } from "@velmora/ui";
import { useRef } from "react";

/** Reads a field together with the word that the input method is still composing. */
export function useFinalText(shown: string) {
  const ref = useRef<ConfirmedTextInputHandle>(null);
  const read = async () => (await ref.current?.endEditing().catch(() => undefined)) ?? shown;
  return { ref, read };
}
