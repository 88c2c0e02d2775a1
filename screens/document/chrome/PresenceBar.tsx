/*
 * Shows who else is in the document as a small pill with a few avatars and the full count. The
 * people come from now.model, and pressing the pill sets presenceSheetOpen on the editor. The
 * avatar is exported for use outside the pill, so its size and border come from the caller.
 */
import { collaboratorColor, collaboratorInitials, type PresenceRecord } from "@velmora/model";
import { isDarkColors } from "@velmora/tokens";
import { CENTERED, circle, font, type PresentationFrame, ROW, Tappable } from "@velmora/ui";
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from "react-native";
import type { EditorProps } from "../editorProps";

/**
 * Limits the circles but not the count: with five people, three avatars stand beside the number 5.
 */
const MAX_AVATARS = 3;

interface AvatarProps {
  frame: PresentationFrame;
  collaborator: PresenceRecord;
  style: StyleProp<ViewStyle>;
}

/**
 * One dark flag picks both background and ink, so the two change together. The background comes
 * last in the style list and wins over one in the caller's style.
 */
export function CollaboratorAvatar({ frame, collaborator, style }: AvatarProps) {
  const dark = isDarkColors(frame.colors);
  const backgroundColor = collaboratorColor(collaborator.colorIndex, dark);
  return (
    <View style={[CENTERED, style, { backgroundColor }]}>
      <Text style={[styles.initials, { color: dark ? "#172114" : "#FAF7EE" }]}>
        {collaboratorInitials(collaborator.displayName)}
      </Text>
    </View>
  );
}

export function PresenceBar({ editor, now, layout, frame }: EditorProps) {
  // The default covers an undefined list, which then counts as empty and draws nothing.
  const { collaborators = [] } = now.model;
  if (collaborators.length === 0) return null;
  return (
    <Tappable
      frame={frame}
      testID="jor-collab-presence-bar"
      label={`${collaborators.length} 位协作者在线`}
      hitSlop={5}
      onPress={() => editor.set({ presenceSheetOpen: true })}
      onLayout={(event) => layout.measure("presenceBar", event)}
      style={[frame.styles.headerIsland, styles.bar]}
    >
      <View style={styles.avatars}>
        {collaborators.slice(0, MAX_AVATARS).map((collaborator) => (
          <CollaboratorAvatar
            key={collaborator.sessionId}
            frame={frame}
            collaborator={collaborator}
            style={[styles.avatar, { borderColor: frame.colors.surface }]}
          />
        ))}
      </View>
      <Text style={frame.styles.caption}>{collaborators.length} 人在线</Text>
    </Tappable>
  );
}

/**
 * The margin of -6 makes the avatars overlap, and the row's padding of 6 makes up for it at the
 * first one.
 */
const styles = StyleSheet.create({
  bar: { alignSelf: "flex-end", minHeight: 36, paddingRight: 12, gap: 6 },
  avatars: { ...ROW, paddingLeft: 6 },
  avatar: { ...circle(26), borderWidth: 1.5, marginLeft: -6 },
  initials: font(11, 14, "600"),
});
