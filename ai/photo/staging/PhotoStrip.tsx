/*
 * Shows the staged photos as a row of cards and lets the user reorder or remove them. The strip
 * keeps no copy of the list: each button works out a complete new list from the flow's and hands
 * it to one action, and the cards follow when the session changes. Outside the staging stage the
 * same cards remain, dimmed and without buttons.
 */
import type { StagedPhoto } from "@velmora/model";
import { font, IconButton, padding, perPalette, ROW, surfaces } from "@velmora/ui";
import { ScrollView, StyleSheet, Text, View } from "react-native";
import type { FlowProps } from "../flowProps";
import { PhotoImage } from "../PhotoImage";

const stylesOf = perPalette((colors) =>
  StyleSheet.create({
    strip: { flexGrow: 0 },
    waiting: { opacity: 0.55 },
    cards: { gap: 10 },
    card: { ...surfaces(colors).card, width: 148, borderRadius: 12, overflow: "hidden" },
    thumbnail: { height: 132, backgroundColor: colors.surfaceRaised },
    texts: padding(10, 6),
    caption: { ...font(13, 19, "600"), color: colors.textPrimary },
    buttons: { ...ROW, justifyContent: "space-between", paddingHorizontal: 6, paddingBottom: 4 },
  }),
);

/**
 * The pixels are left out unless both sides are known. The weight is rounded to whole KB but never
 * shown as zero: 200 bytes read as 1 KB, 1536 as 2 KB.
 */
function sizeOf({ width, height, byteLength }: StagedPhoto): string {
  const pixels = width && height ? `${width}×${height} · ` : "";
  return `${pixels}${Math.max(1, Math.round(byteLength / 1024))} KB`;
}

interface StripProps extends FlowProps {
  /** A pick is on its way, and will be added to the photos as they are now. */
  picking: boolean;
}

function CardButtons(props: StripProps & { photo: StagedPhoto; index: number }) {
  const { flow, actions, frame, photo, index } = props;
  // Compares by identity, so photo must be the very object from flow.stagedPhotos. A copy would
  // match nothing and end up in the list twice after a move.
  const others = flow.stagedPhotos.filter((other) => other !== photo);
  // The place counts in the list without the photo, which equals its final index. For B in [A, B,
  // C] the others are [A, C]: place 0 gives [B, A, C], place 2 gives [A, C, B].
  const moveTo = (place: number) =>
    actions.setPhotoMindmapStagedPhotos([...others.slice(0, place), photo, ...others.slice(place)]);
  // All three buttons share the waiting flag during a pick, since each of them replaces the list
  // that the pick is going to be added to.
  const button = { frame, compact: true, size: 18, waiting: props.picking };
  // The others are one fewer than the photos, so their count is the last photo's index, and the
  // button for moving back in the row is disabled there.
  return (
    <View style={stylesOf(frame.colors).buttons}>
      <IconButton
        {...button}
        name="back"
        label={`第 ${index + 1} 张前移`}
        testID={`photo-move-left-${index}`}
        disabled={index === 0}
        onPress={() => moveTo(index - 1)}
      />
      <IconButton
        {...button}
        name="chevron-right"
        label={`第 ${index + 1} 张后移`}
        testID={`photo-move-right-${index}`}
        disabled={index === others.length}
        onPress={() => moveTo(index + 1)}
      />
      <IconButton
        {...button}
        name="delete"
        emphasis="danger"
        label={`移除第 ${index + 1} 张`}
        testID={`photo-remove-${index}`}
        onPress={() => actions.setPhotoMindmapStagedPhotos(others)}
      />
    </View>
  );
}

export function PhotoStrip(props: StripProps) {
  const { flow, frame } = props;
  const styles = stylesOf(frame.colors);
  // The buttons depend on this too, so the order cannot be changed from here once the photos are
  // being worked on.
  const staging = flow.stage === "staging";
  // Cards are keyed by localId and thus keep their identity through a move, while the number in
  // the caption and the test ids follow the position.
  return (
    <ScrollView
      horizontal
      keyboardShouldPersistTaps="handled"
      style={[styles.strip, !staging && styles.waiting]}
      contentContainerStyle={styles.cards}
    >
      {flow.stagedPhotos.map((photo, index) => (
        <View key={photo.localId} testID={`photo-staged-card-${index}`} style={styles.card}>
          <PhotoImage photo={photo} fit="cover" style={styles.thumbnail} />
          <View style={styles.texts}>
            <Text numberOfLines={1} style={styles.caption}>
              图 {index + 1} · {photo.name}
            </Text>
            <Text numberOfLines={1} style={frame.styles.caption}>
              {sizeOf(photo)}
            </Text>
          </View>
          {staging && <CardButtons {...props} photo={photo} index={index} />}
        </View>
      ))}
    </ScrollView>
  );
}
