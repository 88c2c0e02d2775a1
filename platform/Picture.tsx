import { Image as VectorImage } from "expo-image";
import { Image, type ImageStyle, type StyleProp } from "react-native";

export interface PictureProps {
  uri: string;
  fit: "contain" | "cover";
  /** Without one, screen readers pass over the picture. */
  label?: string;
  style: StyleProp<ImageStyle>;
  onError?: () => void;
}

const SVG_ADDRESS = /^data:image\/svg\+xml|^https?:[^?#]*\.svg(?:[?#]|$)/i;

/** Twice the pixels of its box keep a picture sharp on an enlarged map or slide. */
const DETAIL = 2;

/** A picture of any type that a document may hold. */
export function Picture({ uri, fit, label, style, onError }: PictureProps) {
  const shared = { source: { uri }, accessible: Boolean(label), accessibilityLabel: label, style };
  // React Native's own view cannot decode SVG.
  if (SVG_ADDRESS.test(uri)) {
    return <VectorImage {...shared} contentFit={fit} cachePolicy="memory" onError={onError} />;
  }
  // Unless told to resize, it decodes inline data at full size: many megabytes for each thumbnail.
  return (
    <Image
      {...shared}
      resizeMode={fit}
      resizeMethod="resize"
      resizeMultiplier={DETAIL}
      onError={onError}
    />
  );
}
