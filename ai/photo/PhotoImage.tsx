import { buildAssetDataUri } from "@velmora/format";
import type { StagedPhoto } from "@velmora/model";
import { useMemo } from "react";
import { Image, type ImageProps } from "react-native";

interface PhotoImageProps extends Pick<ImageProps, "resizeMode" | "style"> {
  photo: Pick<StagedPhoto, "name" | "mimeType" | "base64">;
}

export function PhotoImage({ photo: { name, mimeType, base64 }, ...look }: PhotoImageProps) {
  // The address is as large as the photo, and the screen is drawn again for every typed key.
  const source = useMemo(() => ({ uri: buildAssetDataUri(mimeType, base64) }), [mimeType, base64]);
  return <Image {...look} aria-label={name} source={source} />;
}
