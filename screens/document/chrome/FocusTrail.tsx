/*
 * Shows the path to the focused branch as a row of crumbs that scrolls sideways. The first crumb
 * leaves focus mode, the ones between move the focus up to an ancestor, and the last title is
 * plain text because it is the branch already shown. For a trail of 计划 and 发布上线, index 0 is below
 * 1 and becomes a button, while index 1 becomes text.
 */
import { stripInlineMarkdownText } from "@velmora/markdown";
import {
  CENTERED,
  PILL,
  type PresentationFrame,
  ROW,
  Tappable,
  UiIcon,
  useLatched,
} from "@velmora/ui";
import { Fragment } from "react";
import { ScrollView, StyleSheet, Text, View } from "react-native";
import { exitFocus, focusAncestor, focusTrail } from "../commands/focus";
import type { EditorProps } from "../editorProps";

interface CrumbProps {
  frame: PresentationFrame;
  title: string;
  testID: string;
  disabled: boolean;
  onPress: () => void;
}

/**
 * The title is taken out of the props and handed on as the label, so a title cut to one line is
 * still passed in full to the control.
 */
function Crumb({ title, ...control }: CrumbProps) {
  const { frame } = control;
  return (
    <Tappable {...control} label={title} style={styles.crumb}>
      <Text
        numberOfLines={1}
        style={[frame.styles.focusBranchTitle, { color: frame.colors.brand }]}
      >
        {title}
      </Text>
    </Tappable>
  );
}

/** The way from the whole sheet down to the focused branch. */
export function FocusTrail({ editor, now, layout, frame }: EditorProps) {
  // Outside focus mode the latch is given null, and an empty list stands in when it has no trail
  // to return.
  const trail = useLatched(now.focusMode ? focusTrail(now) : null) ?? [];
  // The trail can still be mounted while it slides out, so leaving focus mode disables the crumbs
  // as well as busy does.
  const crumb = { frame, disabled: now.busy || !now.focusMode };
  return (
    <View
      testID="jor-focus-trail"
      onLayout={(event) => layout.measure("focusTrail", event)}
      style={[frame.styles.focusBanner, styles.banner]}
    >
      <ScrollView
        horizontal
        showsHorizontalScrollIndicator={false}
        contentContainerStyle={styles.row}
      >
        <Crumb
          {...crumb}
          title="全部分支"
          testID="jor-exit-focus"
          onPress={() => exitFocus(editor)}
        />
        {trail.map(({ id, title }, index) => (
          <Fragment key={id}>
            <UiIcon name="chevron-right" size={14} color={frame.colors.textSecondary} />
            {index < trail.length - 1 ? (
              <Crumb
                {...crumb}
                title={stripInlineMarkdownText(title)}
                testID={`jor-focus-crumb-${id}`}
                onPress={() => focusAncestor(editor, id)}
              />
            ) : (
              <Text numberOfLines={1} style={[frame.styles.focusBranchTitle, styles.current]}>
                {stripInlineMarkdownText(title)}
              </Text>
            )}
          </Fragment>
        ))}
      </ScrollView>
    </View>
  );
}

const styles = StyleSheet.create({
  banner: { alignSelf: "flex-start" },
  row: ROW,
  crumb: { ...CENTERED, ...PILL, minHeight: 36, maxWidth: 180, paddingHorizontal: 10 },
  current: { maxWidth: 220, marginLeft: 8 },
});
