import { useCallback, useState } from "react";
import { PixelRatio } from "react-native";

export interface ViewSize {
  width: number;
  height: number;
}

/** A view's size, null until it is known. A change of less than a device pixel is no change. */
export function useViewSize() {
  const [size, setSize] = useState<ViewSize | null>(null);
  const report = useCallback(({ width, height }: ViewSize) => {
    if (width <= 0 || height <= 0) return;
    setSize((last) => {
      const change = last && Math.max(Math.abs(width - last.width), Math.abs(height - last.height));
      return change !== null && change < 1 / PixelRatio.get() ? last : { width, height };
    });
  }, []);
  return [size, report] as const;
}
