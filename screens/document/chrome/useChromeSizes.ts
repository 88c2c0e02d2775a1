/*
 * Collects the measured sizes of the chrome's elements, which resolveChromeLayout uses to widen
 * its reserved room.
 */
import { useCallback, useState } from "react";
import type { LayoutChangeEvent } from "react-native";
import type { ChromeElement, ChromeSizes } from "./layout";

/** What the floating elements turned out to measure, also while they are hidden again. */
export function useChromeSizes() {
  const [sizes, setSizes] = useState<ChromeSizes>({});
  const measure = useCallback((element: ChromeElement, { nativeEvent }: LayoutChangeEvent) => {
    const { width, height } = nativeEvent.layout;
    setSizes((held) => {
      const last = held[element];
      // A change below 1 in both directions, such as 44 to 44.4, returns the held object, so React
      // has no new state to render.
      const isKnown =
        last && Math.max(Math.abs(last.width - width), Math.abs(last.height - height)) < 1;
      return height === 0 || isKnown ? held : { ...held, [element]: { width, height } };
    });
  }, []);
  return { sizes, measure };
}
