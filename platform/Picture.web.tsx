/*
 * Draws SVG through the same view as other pictures, since browsers decode it themselves.
 */
import { Image } from "react-native";
import type { PictureProps } from "./Picture";

export function Picture({ uri, fit, label, style, onError }: PictureProps) {
  return (
    <Image source={{ uri }} resizeMode={fit} aria-label={label} style={style} onError={onError} />
  );
}
