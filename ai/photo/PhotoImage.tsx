import { buildAssetDataUri } from "@velmora/format";
import type { StagedPhoto } from "@velmora/model";
import { Picture, type PictureProps } from "@velmora/platform/Picture";
import { useMemo } from "react";

interface PhotoImageProps extends Pick<PictureProps, "fit" | "style"> {
  photo: Pick<StagedPhoto, "name" | "mimeType" | "base64">;
}

export function PhotoImage({ photo: { name, mimeType, base64 }, ...look }: PhotoImageProps) {
  // The address is as large as the photo, and the screen is drawn again for every typed key.
  const uri = useMemo(() => buildAssetDataUri(mimeType, base64), [mimeType, base64]);
  return <Picture {...look} label={name} uri={uri} />;
}
