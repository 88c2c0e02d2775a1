import { useKeyboardInset } from "@velmora/ui";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { gutterOf } from "../chrome/gutter";
import type { Library } from "../state/useLibrary";

/** What the scrollers of the library share. Their end stays clear of the dock and the keyboard. */
export function useListFrame({ metrics }: Library) {
  const { bottom } = useSafeAreaInsets();
  const listBottomPadding = metrics.isWideScreen
    ? Math.max(24, bottom + 20)
    : Math.max(96, bottom + 88);
  const paddingBottom = Math.max(listBottomPadding, useKeyboardInset() + 12);
  return {
    style: { marginTop: 4 },
    keyboardShouldPersistTaps: "handled",
    keyboardDismissMode: "on-drag",
    contentContainerStyle: { ...gutterOf(metrics), flexGrow: 1, paddingTop: 4, paddingBottom },
  } as const;
}
