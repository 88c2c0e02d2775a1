/*
 * Draws an image as a picture, or hands it to the inline renderer when its source is not accepted
 * or has failed to load.
 */
import { Picture } from "@velmora/platform/Picture";
import { useState } from "react";
import { StyleSheet } from "react-native";
import { type BlockContext, BlockText } from "./BlockText";

/** A shared note must not be able to show this device's files: no "file:" or "content:". */
const LOADABLE_SOURCE = /^(?:https?:\/\/|data:image\/(?:png|jpe?g|gif|webp|avif|bmp);base64,)/i;

export function NoteImage({
  src,
  alt,
  context,
}: {
  src: string;
  alt: string;
  context: BlockContext;
}) {
  // Holds the source that failed instead of a flag, so a different `src` is tried without any
  // reset.
  const [failedSource, setFailedSource] = useState<string>();
  if (!LOADABLE_SOURCE.test(src) || failedSource === src) {
    return <BlockText nodes={[{ type: "image", src, alt }]} context={context} />;
  }
  return (
    <Picture
      uri={src}
      fit="contain"
      label={alt || "图片"}
      onError={() => setFailedSource(src)}
      style={[styles.image, { backgroundColor: context.raised }]}
    />
  );
}

const styles = StyleSheet.create({ image: { width: "100%", height: 160, borderRadius: 8 } });
